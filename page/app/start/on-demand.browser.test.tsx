import { expect, it, vi } from "vitest";
import { page } from "vitest/browser";
import { render } from "vitest-browser-react";
import { onDemand } from "./on-demand";

let state: "missing" | "broken" | "fine" = "missing";

function Report() {
  if (state === "broken") throw new Error("no rows");
  return <p>42 rows</p>;
}

it("leaves the rest of the window alone when a part fails, and tries it again", async () => {
  vi.spyOn(console, "error").mockReturnValue();
  const Part = onDemand(
    async () => {
      if (state === "missing") throw new Error("no such file");
      return Report;
    },
    { part: "The report" },
  );
  await render(
    <>
      <p>Menu</p>
      <Part />
    </>,
  );
  const again = page.getByRole("button", { name: "Try Again" });
  await expect.element(page.getByText("The report cannot be shown: no such file")).toBeVisible();
  await expect.element(page.getByText("Menu")).toBeVisible();
  state = "broken";
  await again.click();
  await expect.element(page.getByText("The report cannot be shown: no rows")).toBeVisible();
  state = "fine";
  await again.click();
  await expect.element(page.getByText("42 rows")).toBeVisible();
});
