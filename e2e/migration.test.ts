import { mkdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import type { Page } from "playwright";
import { expect } from "vitest";
import { it } from "./client-test";
import type { HostApplication } from "./host-application";

const password = "Secret.123";

/** The server of the sample, as an older tool knows it. */
const olderConnections = `<connections>
  <connection type="Ostra" caption="Old Shop">
    <option name="host">127.0.0.1</option>
    <option name="user">root</option>
  </connection>
</connections>`;

async function importConnections(application: HostApplication): Promise<void> {
  const main = await application.page();
  await main.getByRole("button", { name: "Review and Import…" }).click();
  const press = (name: string) => main.locator(`#legacyConfigurationImport${name}`).click();
  await press("Next");
  await press("Start");
  await main.getByText("1 imported, 0 merged, 0 skipped").waitFor();
  await press("Close");
  await main.getByText("Configuration Import").waitFor({ state: "detached" });
}

/** From the connection's tile into the window of the assistant. */
async function openAssistant(application: HostApplication): Promise<Page> {
  const main = await application.page();
  const tile = main.getByRole("button", { name: "Old Shop" });
  await tile.hover();
  await tile.locator("#tileMigrationAssistantAction").click();
  await main.getByText("Password:").waitFor();
  // The sample's server takes its user without one.
  await main.keyboard.press("Enter");
  const assistant = await application.page("subApp=migration");
  await assistant.locator("#steps").waitFor();
  return assistant;
}

it("leads from an older tool to a copy of its server, over closing, aborting and a restart", async ({
  folder,
  start,
}) => {
  const home = join(folder, "home");
  mkdirSync(join(home, ".ostra-davenloft-8"), { recursive: true });
  writeFileSync(join(home, ".ostra-davenloft-8", "connections.xml"), olderConnections);
  const application = start({ environment: { HOME: home } });
  await importConnections(application);
  let assistant = await openAssistant(application);
  const next = () => assistant.getByRole("button", { name: "Next", exact: true }).click();
  const section = (name: string) => assistant.getByRole("button", { name, expanded: true });
  await section("Migration Type").waitFor();
  await next();
  await section("Schema Selection").waitFor();
  const closed = assistant.waitForEvent("close");
  await assistant.close({ runBeforeUnload: true });
  await closed;

  assistant = await openAssistant(application);
  await section("Schema Selection").waitFor();
  await next();
  // The checks find nothing in the sample, and are left by themselves.
  await section("Target Database").waitFor();
  await assistant.locator('[id="database.adminPassword"]').fill(password);
  await assistant.locator('[id="database.adminPasswordConfirm"]').fill(password);

  const title = () => expect.poll(() => assistant.title());
  const startButton = assistant.getByRole("button", { name: "Start Migration Process" });
  await startButton.dblclick();
  await title().toBe("Ostra Cloud Migration Assistant - Running");
  await assistant.close({ runBeforeUnload: true });
  await assistant.getByText("Stop the migration before closing this window.").waitFor();
  await assistant.keyboard.press("Enter");
  await assistant.getByRole("button", { name: "Abort" }).click();
  await title().toBe("Ostra Cloud Migration Assistant");

  await startButton.click();
  await assistant.getByText("You may now close this Migration Assistant").waitFor();
  const address = await assistant.locator(".finalize-info code").first().textContent();
  const options = { host: address, port: 3306, user: "admin", schema: "shop" };
  const connection = { db_type: "Ostra", caption: "Copy", options };
  expect(await ask(assistant, "gui.dbConnections.test_connection", { connection, password })).toBe(
    "OK",
  );
});

/** The state of the backend's last reply. */
function ask(page: Page, command: string, args: object): Promise<string> {
  return page.evaluate(
    ([command, args]) =>
      new Promise<string>((resolve) => {
        const request_id = crypto.randomUUID();
        window.backendBridge!.onMessage((line) => {
          const { request_id: id, request_state } = JSON.parse(line);
          if (id === request_id && request_state.type !== "PENDING") resolve(request_state.type);
        });
        window.backendBridge!.send(
          JSON.stringify({ request_id, request: "execute", command, args }),
        );
      }),
    [command, args] as const,
  );
}
