import { readdirSync } from "node:fs";
import { join } from "node:path";
import { browserPackages, setUp } from "./setup.mjs";

// npm run bench [-- words]: runs the files of bench/ whose names hold one of the words, or all.
await setUp({ chromium: browserPackages });
const { root } = await import("./targets.mjs");

const words = process.argv.slice(2);
const files = readdirSync(join(root, "bench"))
  .filter((name) => name.endsWith(".mjs"))
  .filter((name) => words.length === 0 || words.some((word) => name.includes(word)));

for (const file of files) {
  const { run } = await import(join(root, "bench", file));
  const before = yardstick();
  const figures = await run();
  const length = (before + yardstick()) / 2;
  console.log(`\n${file.replace(".mjs", "")} (one yardstick: ${format(length)} ms)`);
  for (const { name, value, unit, ratio } of figures) {
    const figure = `${format(value)} ${unit ?? ""}`.padStart(18);
    const yardsticks = unit === "ms" ? `${format(value / length)} yardsticks` : "";
    const compared = ratio === undefined ? yardsticks : `×${format(ratio)}`;
    console.log(`${figure}  ${compared}`.padEnd(38) + name);
  }
}
process.exit();

/** How long this machine takes just now for a fixed piece of work. Times alone say little elsewhere. */
function yardstick() {
  const times = Array.from({ length: 5 }, () => {
    const start = performance.now();
    const numbers = Array.from({ length: 200_000 }, (_, index) => (index * 7919) % 200_003);
    JSON.parse(JSON.stringify(numbers.sort((one, other) => one - other)));
    return performance.now() - start;
  });
  return Math.min(...times);
}

function format(value) {
  if (typeof value !== "number") return String(value);
  const digits = value < 1000 ? { maximumSignificantDigits: 3 } : { maximumFractionDigits: 0 };
  return value.toLocaleString("en", digits);
}
