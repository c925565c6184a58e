import { readdirSync } from "node:fs";
import { join } from "node:path";
import { installPackages, installSystemPackages } from "./setup.mjs";

// npm run bench [-- words]: runs the files of bench/ whose names hold one of the words, or all.
installPackages();
installSystemPackages({ chromium: "chromium" });

const { buildTargets, root } = await import("./targets.mjs");
await buildTargets();

const words = process.argv.slice(2);
const files = readdirSync(join(root, "bench"))
  .filter((name) => name.endsWith(".mjs"))
  .filter((name) => words.length === 0 || words.some((word) => name.includes(word)));

for (const file of files) {
  console.log(`\n${file.replace(".mjs", "")}`);
  const { run } = await import(join(root, "bench", file));
  for (const { name, value, unit, ratio } of await run()) {
    const figure = `${format(value)} ${unit ?? ""}`.padStart(18);
    console.log(`${figure}  ${ratio === undefined ? "" : `×${format(ratio)}`}`.padEnd(30) + name);
  }
}
process.exit();

function format(value) {
  if (typeof value !== "number") return String(value);
  const digits = value < 1000 ? { maximumSignificantDigits: 3 } : { maximumFractionDigits: 0 };
  return value.toLocaleString("en", digits);
}
