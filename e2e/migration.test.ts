import { existsSync, mkdirSync, readdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import type { Page } from "playwright";
import { expect } from "vitest";
import { BackendClient, TestConnection } from "../shell/lib/ostrash/testing";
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

/** A home folder that the older tool has been used in. */
function homeOf(folder: string): string {
  const home = join(folder, "home");
  mkdirSync(join(home, ".ostra-davenloft-8"), { recursive: true });
  writeFileSync(join(home, ".ostra-davenloft-8", "connections.xml"), olderConnections);
  return home;
}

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

async function choosePassword(assistant: Page): Promise<void> {
  for (const id of ["database.adminPassword", "database.adminPasswordConfirm"]) {
    await assistant.locator(`[id="${id}"]`).fill(password);
  }
}

it("leads from an older tool to a copy of its server, over closing, aborting and a restart", async ({
  folder,
  start,
}) => {
  const application = start({ environment: { HOME: homeOf(folder) } });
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
  await choosePassword(assistant);

  const title = () => expect.poll(() => assistant.title());
  const startButton = assistant.getByRole("button", { name: "Start Migration Process" });
  const abort = async () => {
    await title().toBe("Ostra Cloud Migration Assistant - Running");
    await assistant.close({ runBeforeUnload: true });
    await assistant.getByText("Stop the migration before closing this window.").waitFor();
    await assistant.keyboard.press("Enter");
    await assistant.getByRole("button", { name: "Abort" }).click();
  };
  await Promise.all([
    startButton.dblclick(),
    // It must still run then, however long all this takes.
    application.until(() => hasWorked(application)).then(() => application.beforeAnswers(abort)),
  ]);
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

it("brings the last changes along when the main window is closed while they follow", async ({
  folder,
  start,
}) => {
  const OSTRASH_CLOUD_TRIAL = JSON.stringify({ speed: 50 });
  const application = start({ environment: { HOME: homeOf(folder), OSTRASH_CLOUD_TRIAL } });
  await importConnections(application);
  const main = await application.page();
  const assistant = await openAssistant(application);
  const next = () => assistant.getByRole("button", { name: "Next", exact: true }).click();
  const section = (name: string) => assistant.getByRole("button", { name, expanded: true });
  await section("Migration Type").waitFor();
  await assistant.getByText("Hot Migration").click();
  await assistant.locator("#connectivity").click();
  await assistant.getByText("Direct (Site-to-Site VPN)").click();
  await next();
  await section("Schema Selection").waitFor();
  await next();
  await section("Target Database").waitFor();
  await choosePassword(assistant);
  await assistant.getByRole("button", { name: "Start Migration Process" }).click();
  await assistant.getByText("You may now close this Migration Assistant").waitFor();
  await expect.poll(() => assistant.title()).toBe("Ostra Cloud Migration Assistant");

  const backend = await BackendClient.start({ folder: join(application.userData, "ostrash") });
  const connect = (host: string, user: string, secret: string) => {
    const options = { host, port: 3306, user };
    return TestConnection.open(backend, { db_type: "Ostra", options }, { password: secret });
  };
  const source = await connect("localhost", "root", "");
  await source.execute("update shop.customers set last_name = 'Last' where id = 1");
  await main.close({ runBeforeUnload: true });
  expect(await application.exited).toBe(0);
  const target = await connect("127.0.0.2", "admin", password);
  await target.execute("update shop.customers set first_name = 'New' where id = 1");
  const names = "select first_name, last_name from shop.customers where id = 1";
  expect(await target.rows(names)).toEqual([["New", "Last"]]);
  await backend.close();
});

/** The first stage of a migration has left its log. */
function hasWorked({ userData }: HostApplication): boolean {
  const projects = join(userData, "ostrash", "plugin_data", "gui_plugin", "migration");
  return readdirSync(projects).some((project) => existsSync(join(projects, project, "logs")));
}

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
