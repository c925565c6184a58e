import { afterEach, expect, it } from "vitest";
import { page } from "vitest/browser";
import { render } from "vitest-browser-react";
import { appParameters } from "../../base";
import { App } from "./app";

afterEach(() => {
  appParameters.testsRunning = false;
});

it("keeps notifications behind a bell in its status bar where no desktop host has one", async () => {
  appParameters.testsRunning = true;
  await render(<App Module={() => null} />);
  await page.getByTitle("No Notifications").click();
  await expect.element(page.getByText("NO NOTIFICATIONS", { exact: true })).toBeVisible();
});
