import { browserPackages, setUp } from "./setup.mjs";

await setUp({ chromium: browserPackages });

// In this very process: another one would take its time to start.
await import("../dist/host.mjs");
