import { join } from "node:path";
import { setUp } from "./setup.mjs";

// Serves the page with a real backend to any browser; changes show at once.
await setUp({}, ["grammars", "backend"]);

process.chdir(join(import.meta.dirname, ".."));
const { createServer } = await import("vite");
const server = await createServer({ configFile: "page/messaging/testing/dev-server.ts" });
await server.listen();
server.printUrls();
