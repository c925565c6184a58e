import { withPage } from "./shared/with-page.mjs";

/** Frames of a large diagram, against those of one that is empty, and what closed pages leave. */
export function run() {
  return withPage("diagram", async ({ runAnew }) => {
    const empty = await runAnew("measureFrames", 0);
    const full = await runAnew("measureFrames", 300);
    const frames = (name, key) => ({
      name: `300 tables: frames a second while ${name}`,
      value: full[key],
      ratio: full[key] / empty[key],
    });
    return [
      frames("the view is zoomed", "zoom"),
      frames("one is dragged", "drag"),
      { name: "300 tables: frames drawn in 5 s of rest", value: full.rest },
      {
        name: "memory that 20 closed pages leave",
        unit: "MB",
        value: await runAnew("measureMemory", 20),
      },
    ];
  });
}
