import { expect, it } from "vitest";
import { executionButtons } from "./document-toolbar";

const idle = {
  canExecute: true,
  canStop: false,
  canExecuteParts: true,
  isOstra: true,
  hasVantor: false,
};

it.each([
  ["SQL of a server", idle, 6],
  ["SQL of a file", { ...idle, isOstra: false }, 4],
  ["SQL where the other engine is", { ...idle, hasVantor: true }, 8],
  ["a script", { ...idle, canExecuteParts: false }, 1],
])("offers what suits %s, and Stop alone while it runs", (_, state, count) => {
  expect(executionButtons(state)).toHaveLength(count);
  const busy = executionButtons({ ...state, canExecute: false, canStop: true });
  const enabled = busy.filter(({ isEnabled }) => isEnabled).map(({ tooltip }) => tooltip);
  const stop = "Stop execution of the current statement/script";
  expect(enabled).toEqual(state.canExecuteParts ? [stop] : []);
});
