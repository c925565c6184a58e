import { afterEach, expect, vi } from "vitest";
import { installControls } from "../install-controls";
import { findNameless } from "./nameless";

// Every test of a component runs on a page that was started like the application's own.
installControls();

// A test that ran out of time says nothing of what it waited for.
afterEach(({ task }) => {
  // biome-ignore lint/performance/useDomNodeTextContent: what is hidden was not waited for
  if (task.result?.errors) console.log(`On the screen:\n${document.body.innerText.slice(0, 2000)}`);
});

afterEach(async ({ task }) => {
  // Controls alone get their names from the page around them.
  const hasPage = !/\/page\/(controls\/|shared-styles)/.test(task.file.filepath);
  if (task.result?.errors || !hasPage) return;
  vi.useRealTimers();
  expect(await findNameless()).toEqual([]);
});
