import { expect, it, vi } from "vitest";
import { page } from "vitest/browser";
import { render } from "vitest-browser-react";
import { requisitions } from "../../messaging";
import { LogBox } from "./log-box";

it("shows the end of a very long log as it grows, as plain text, and copies all of it", async () => {
  const write = vi.spyOn(requisitions, "writeToClipboard").mockResolvedValue();
  const lines = Array.from({ length: 200_000 }, (_, i) => `line ${i}`);
  const box = () => <LogBox title="Task Output" height={400} collapsedText="many" lines={lines} />;
  const { container, rerender } = await render(box());
  await page.getByText("Copy", { exact: true }).click();
  expect(write.mock.calls[0][0]).toBe(lines.join("\n"));
  await expect.element(page.getByText("many")).toBeVisible();

  await page.getByText("Task Output").click();
  await expect.element(page.getByText("line 199999")).toBeVisible();
  lines.push("  ERROR <b>x</b>");
  await rerender(box());
  await expect.element(page.getByText("<b>x</b>")).toBeVisible();
  expect(container.querySelector(".log-error")?.textContent).toBe("ERROR");
  expect(container.querySelectorAll(".log-entry").length).toBeLessThan(200);
});
