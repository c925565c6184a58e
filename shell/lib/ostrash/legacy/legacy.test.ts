import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
  writeFileSync,
} from "node:fs";
import { tmpdir } from "node:os";
import { dirname, join } from "node:path";
import { afterEach, beforeEach, expect, it } from "vitest";
import { BackendClient } from "../testing";

let home: string;
let backend: BackendClient;
beforeEach(async () => {
  home = mkdtempSync(join(tmpdir(), "ostrash-home-"));
  backend = await BackendClient.start({ env: { HOME: home, USERPROFILE: home } });
});
afterEach(async () => {
  await backend.close();
  rmSync(home, { recursive: true });
});

/** Files below the home, by their paths. */
function put(files: Record<string, string>): void {
  for (const [name, content] of Object.entries(files)) {
    mkdirSync(dirname(join(home, name)), { recursive: true });
    writeFileSync(join(home, name), content);
  }
}

const connection = (caption: string, host: string, more = "") =>
  `<connection type="Ostra" caption="${caption}"><option name="host">${host}</option>${more}</connection>`;
const file = (...connections: string[]) => `<connections>${connections.join("")}</connections>`;

const discover = () => backend.run("gui.legacy.discover");
const captions = async (folder_id = 1) =>
  (await backend.run("gui.dbConnections.list_all", { profile_id: 1, folder_id })).map(
    ({ caption }: { caption: string }) => caption,
  );

it("takes over connections once, without passwords, and tells of those it cannot open", async () => {
  expect(await discover()).toEqual({});
  const secret = '<option name="password">geheim</option>';
  put({
    ".ostra-davenloft-8/connections.xml": file(
      connection("Shop", "shop", secret),
      connection("Notes", "notes"),
      '<connection type="Other" caption="Old"/>',
      connection("Typo", "typo", '<option name="port">330b</option>'),
    ),
  });
  const issues = [
    { item: "Old", message: 'The connection "Old" has an unknown type: "Other".' },
    { item: "Typo", message: 'The connection "Typo" has no valid port: "330b".' },
  ];
  expect(await discover()).toEqual({
    davenloft: { connections_pending: true, connection_count: 2, issues },
  });
  const run = () =>
    backend.run("gui.legacy.import_discovered_davenloft_connections", { profile_id: 1 });
  const counts = { imported: 2, merged: 0, skipped: 2 };
  const phase = "davenloftConnections";
  expect(await run()).toEqual({ phase, ...counts, warnings: issues, failed: [] });
  expect(await captions()).toEqual(["Sample Shop", "Shop", "Notes"]);
  expect(await backend.run("gui.dbConnections.list_credentials")).not.toContain("@shop:3306");

  // What the user deletes here stays away, though the original is still there.
  const [{ id }] = (await backend.run("gui.dbConnections.list_all", { profile_id: 1 })).slice(1);
  await backend.run("gui.dbConnections.remove_db_connection", { connection_id: id });
  expect(await discover()).toEqual({});
  expect(await run()).toMatchObject({ imported: 0 });
});

it("keeps the logs of the editor extension until all its connections could be read", async () => {
  const folder = ".ostra-shell-vscode";
  put({
    [`${folder}/profiles/Home.xml`]: file(connection("Notes", "notes")),
    [`${folder}/profiles/Work.xml`]: "<connections><connection",
    [`${folder}/logs/1.log`]: "",
    [`${folder}/logs/2.log`]: "",
    [`${folder}/logs/mine.txt`]: "",
  });
  const work = join(home, folder, "profiles/Work.xml");
  expect(await discover()).toMatchObject({
    vscode: { connection_count: 1, profile_count: 1, log_file_count: 2, issues: [{ item: work }] },
  });
  const run = () => backend.run("gui.legacy.import_vs_code", { profile_id: 1 });
  expect(await run()).toMatchObject([
    { phase: "vscodeConnections", imported: 1, failed: [{ item: work }] },
    { phase: "vscodeLogCleanup", cleanup: { deleted: 0, retained: 2 } },
  ]);

  put({ [`${folder}/profiles/Work.xml`]: file(connection("Shop", "shop")) });
  expect(await run()).toMatchObject([
    { imported: 1, failed: [] },
    { cleanup: { deleted: 2, retained: 0, failed: [] } },
  ]);
  expect(readdirSync(join(home, folder, "logs"))).toEqual(["mine.txt"]);
  expect(await captions()).toEqual(["Home", "Work", "Sample Shop"]);
});

it("moves projects and keys as far as the user wants, and leaves broken ones alone", async () => {
  const source = ".ostra-davenloft-8/migration";
  const project = (name: string) => JSON.stringify({ name, address: "root@shop:3306", owner: 7 });
  put({
    [`${source}/one/project.json`]: project("One"),
    [`${source}/one/plan.json`]: '{"steps":[]}',
    [`${source}/one/dump/rows`]: "1,2,3",
    [`${source}/one/ssh/id`]: "private",
    [`${source}/one/ssh/id.pub`]: "public",
    [`${source}/two/project.json`]: project("Two"),
    [`${source}/two/plan.json`]: '{"steps":',
  });
  const broken = {
    item: "two",
    message: `The file "${join(home, source, "two/plan.json")}" is damaged.`,
  };
  expect(await discover()).toEqual({
    projects: {
      sources: [
        {
          id: "davenloft",
          label: "Ostra Davenloft 8",
          project_count: 1,
          issue_count: 1,
          copy_pending: true,
        },
      ],
      ssh_key_count: 1,
      issues: [broken],
    },
  });
  const run = async () => {
    const options = { deleteSources: true, copySshKeys: true, deleteSshKeys: false };
    const [report] = await backend.run("gui.legacy.import_migration_assistant_projects", {
      options: { sourceIds: ["davenloft"], ...options },
    });
    return report;
  };
  // Where no copy can be made, the original stays.
  const place = join(backend.folder, "plugin_data/gui_plugin/migration");
  mkdirSync(dirname(place), { recursive: true });
  writeFileSync(place, "");
  expect(await run()).toMatchObject({
    imported: 0,
    failed: [broken, { item: "one" }],
    cleanup: { deleted: 0, retained: 2 },
  });
  rmSync(place);

  const report = await run();
  expect(report).toMatchObject({
    source_id: "davenloft",
    imported: 1,
    failed: [broken],
    cleanup: { deleted: 1, retained: 1, failed: [] },
  });

  const [id, ...others] = readdirSync(place);
  expect(others).toEqual([]);
  const read = (name: string) => readFileSync(join(place, id, name), "utf8");
  expect(JSON.parse(read("project.json"))).toMatchObject({ id, name: "One", owner: 1 });
  const opened = await backend.run("gui.migration.open_project", { id });
  expect(opened).toEqual({ id, name: "One", source: "shop:3306" });
  expect([read("dump/rows"), read("ssh/id")]).toEqual(["1,2,3", "private"]);
  expect(statSync(join(place, id, "ssh/id")).mode & 0o777).toBe(0o600);
  expect(readdirSync(join(home, source, "one"))).toEqual(["ssh"]);
  expect(existsSync(join(home, source, "two/project.json"))).toBe(true);
  expect((await discover()).projects.sources).toMatchObject([{ project_count: 0, issue_count: 1 }]);
});
