import { setUp } from "./setup.mjs";

// The sandbox is a package of its own; without it only root can start the browser on some machines.
// The font stands in for the one that the themes ask for; what a bare Debian has is much wider.
await setUp({ chromium: "chromium chromium-sandbox fonts-liberation" });

// In this very process: another one would take its time to start.
await import("../dist/host.mjs");
