import { expect, it } from "vitest";
import { BackendClient } from "../testing";

it("imports each connection once, and completes those it knows", async () => {
  const backend = await BackendClient.start();
  const run = (...connections: string[]) =>
    backend.run("gui.dbConnections.import_davenloft_connections", {
      profile_id: 1,
      xml_content: `<?xml version="1.0"?>\n<connections>${connections.join("\n")}</connections>`,
    });
  const shop = (options: string) =>
    `<connection type="Ostra" caption="A &amp; B"><!-- mine -->
       <option name="host">example.com</option>${options}</connection>`;
  const file = `<connection type='Sqlite' caption='File'><option name='db_file'>/a</option></connection>`;
  expect(await run(shop(""), file)).toEqual({ imported: 2, merged: 0, skipped: 0 });
  const cipher = '<option name="ssl-cipher">x</option><option name="password">b</option>';
  expect(await run(shop(cipher), file)).toEqual({ imported: 0, merged: 1, skipped: 1 });
  expect(await backend.run("gui.dbConnections.list_credentials")).not.toContain(
    "@example.com:3306",
  );
  const schema = '<option name="schema">shop</option>';
  expect(await run(shop(schema), shop(schema))).toEqual({ imported: 1, merged: 0, skipped: 1 });
  const tunnel = '<option name="ssh">joe@jump</option>';
  const bastion = '<option name="ostra-db-system-id">1</option>';
  expect(await run(shop(tunnel), shop(bastion), shop(tunnel), shop(""))).toEqual({
    imported: 2,
    merged: 0,
    skipped: 2,
  });
  // A file that is not whole changes nothing.
  await expect(run(`<connection type="Ostra" caption="C"/>`, "<connection>")).rejects.toThrow();
  const all = await backend.run("gui.dbConnections.list_all", { profile_id: 1 });
  expect(all.slice(1)).toMatchObject([
    { caption: "A & B", options: { host: "example.com", "ssl-cipher": "x" } },
    { caption: "File" },
    { caption: "A & B", options: { host: "example.com", schema: "shop" } },
    { caption: "A & B", options: { host: "example.com", ssh: "joe@jump" } },
    { caption: "A & B", options: { host: "example.com", "ostra-db-system-id": "1" } },
  ]);
  await backend.close();
});
