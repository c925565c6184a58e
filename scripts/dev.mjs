import { installPackages } from "./setup.mjs";

// Serves the page with a real backend to any browser; changes show at once.
installPackages();
const { buildTargets, root } = await import("./targets.mjs");
await buildTargets(["grammars", "backend"]);

process.chdir(root);
const { createServer } = await import("vite");
const server = await createServer({ configFile: "page/messaging/testing/dev-server.ts" });
await server.listen();
server.printUrls();
