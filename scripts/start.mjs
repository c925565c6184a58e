import { installPackages, installSystemPackages } from "./setup.mjs";

// The sandbox is a package of its own; without it only root can start the browser on some machines.
installSystemPackages({ chromium: "chromium chromium-sandbox" });
installPackages();

const { buildTargets } = await import("./targets.mjs");
await buildTargets();

// In this very process: another one would take its time to start.
await import("../dist/host.mjs");
