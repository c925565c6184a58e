import { withPage } from "./shared/with-page.mjs";

const names = [
  "grid: load 100,000 rows",
  "grid: scroll to the end",
  "grid: reload in place",
  "grid: expand 5,000 children",
];

/** Times of the grid, compared with the grid component alone, and how smooth it stays. */
export function run() {
  return withPage("controls", async ({ runAnew }) => {
    // In turns, since other work on the machine comes and goes; the best time counts.
    const rounds = { runControl: [], runComponent: [] };
    for (let round = 0; round < 4; round++) {
      for (const [name, times] of Object.entries(rounds)) times.push(await runAnew(name));
    }
    const best = (results, index) => Math.min(...results.map((times) => times[index]));

    const frames = {
      "sash dragged beside a grid: longest frame": await runAnew("dragSash"),
      "pointer over 2,000 cut-off cells: longest frame": await runAnew("sweepCells"),
    };

    const grids = names.map((name, index) => {
      const value = best(rounds.runControl, index);
      const ratio = value / best(rounds.runComponent, index);
      return { name, value: Math.round(value), unit: "ms", ratio: Number(ratio.toFixed(2)) };
    });

    return [
      ...grids,
      ...Object.entries(frames).map(([name, value]) => ({
        name,
        value: Math.round(value),
        unit: "ms",
      })),
    ];
  });
}
