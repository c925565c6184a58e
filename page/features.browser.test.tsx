import { expect, it } from "vitest";
import { page, userEvent } from "vitest/browser";
import { render } from "vitest-browser-react";
import { PageMessages } from "./app/dialogs/page-messages";
import { RunMode, setUi } from "./base";
import { features, MainWindow } from "./features";
import { signIn } from "./main/connections/testing/sign-in";
import { DocumentModule } from "./main/frame/document-module";
import { desktopCommandRegistry, requisitions, webSession } from "./messaging";

// Texts that scripts know are loaded with a note in the status bar.
setUi(new PageMessages({ notificationCenter: () => null, passwordDialog: () => null }));

it("runs a statement of the document on the screen", async () => {
  await signIn();
  const { unmount } = await render(
    <div style={{ display: "flex", height: 700 }}>
      <DocumentModule features={features} />
    </div>,
  );
  await page.getByRole("button", { name: "Sample Shop" }).click();
  await expect.element(page.getByRole("tab", { name: "Untitled.sql" })).toBeVisible();
  await userEvent.keyboard("SELECT name FROM products WHERE id = 1;");
  // The menu bar and its keys belong to the host.
  await desktopCommandRegistry.execute("run.execute");
  await expect.element(page.getByRole("gridcell", { name: "Bread knife" })).toBeVisible();
  await unmount();
});

it("shows the traffic with the backend below the pages, where no host has a place for it", async () => {
  await signIn();
  webSession.runMode = RunMode.LocalUser;
  const { unmount } = await render(
    <div style={{ display: "flex", height: 700 }}>
      <MainWindow />
    </div>,
  );
  const toggle = { type: "application:toggleDebugger" };
  await requisitions.execute("statusBarButtonClick", toggle);
  await expect.element(page.getByRole("tab", { name: "INPUT CONSOLE" })).toBeVisible();
  await page.getByRole("button", { name: "Toggle maximized/embedded mode" }).click();
  await expect.element(page.getByText("Database Connections").first()).toBeVisible();
  await unmount();
});
