import { expect, it, vi } from "vitest";
import { page } from "vitest/browser";
import { render } from "vitest-browser-react";
import type { Workplace } from "../documents/workplace";
import { RunButton } from "./run-button";

it("runs once for two clicks, and not for a Stop that comes as the run ends", async () => {
  const status = { canExecute: true, isBusy: false };
  const document = { status, execute: vi.fn(), stop: vi.fn() };
  const stopping = { isStopping: () => false, stop: document.stop };
  const workplace = { stopping, tab: { document, entry: {} } } as unknown as Workplace;
  const { rerender } = await render(<RunButton workplace={workplace} />);
  /** A run has begun and ended, so long ago. */
  const runEnds = async (age: number) => {
    const clock = vi.spyOn(performance, "now").mockReturnValue(performance.now() - age);
    status.isBusy = true;
    await rerender(<RunButton workplace={workplace} />);
    status.isBusy = false;
    await rerender(<RunButton workplace={workplace} />);
    clock.mockRestore();
  };
  await page.getByText("Run").dblClick();
  expect(document.execute).toHaveBeenCalledOnce();
  // The press was on its way when Stop went.
  await runEnds(-60_000);
  await page.getByText("Run").click();
  expect(document.execute).toHaveBeenCalledOnce();
  await runEnds(60_000);
  await page.getByText("Run").click();
  expect(document.execute).toHaveBeenCalledTimes(2);
});
