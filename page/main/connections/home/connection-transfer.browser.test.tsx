/*
 * Runs export and import against the real connection storage of a signed-in profile, with the
 * browser's download and file chooser replaced by spies. The first test takes the exported text
 * from one profile to a fresh one; the second feeds in a file with a broken entry. Both then read
 * the stored lists back instead of trusting the model.
 */
import { afterEach, expect, it, vi } from "vitest";
import { type ConnectionDetails, DBType, setUi, type UiLayer, ui } from "../../../base";
import { requisitions, ShellInterface } from "../../../messaging";
import { ConnectionProcessor } from "../storing/connection-processor";
import { ConnectionTags } from "../tags/connection-tags";
import { signIn } from "../testing/sign-in";
import { ConnectionDataModel } from "../tree/connection-data-model";
import { exportConnections, importConnections } from "./connection-transfer";

// The spies sit on shared browser prototypes and would otherwise reach into the next test.
afterEach(() => vi.restoreAllMocks());

/** Catches what is offered as a download. */
async function download(save: () => Promise<void>): Promise<string> {
  // Spied on without a replacement, so the real function still runs and the blob can be read from
  // its first call.
  const create = vi.spyOn(URL, "createObjectURL");
  vi.spyOn(HTMLAnchorElement.prototype, "click").mockImplementation(() => {});
  await save();
  return (create.mock.calls[0][0] as Blob).text();
}

/** Chooses a file as soon as the page asks for one. */
function choose(text: string): void {
  // A plain function, because "this" has to be the input element that was clicked.
  vi.spyOn(HTMLInputElement.prototype, "click").mockImplementation(function (
    this: HTMLInputElement,
  ) {
    // A FileList has no constructor; a DataTransfer is the way to get one. It must be in place
    // before the change event tells the page to read it.
    const files = new DataTransfer();
    files.items.add(new File([text], "ostra-connections.json"));
    this.files = files.files;
    this.dispatchEvent(new Event("change"));
  });
}

async function freshModel(): Promise<ConnectionDataModel> {
  setUi({ ...ui, showInformationMessage: async () => undefined } as UiLayer);
  await signIn();
  const model = new ConnectionDataModel();
  await model.initialize();
  return model;
}

const server = (caption: string, folderPath: string): ConnectionDetails => ({
  id: 0,
  index: -1,
  dbType: DBType.Ostra,
  caption,
  description: "",
  options: { host: "db", user: "ann", "extra-options": { My_Name: "1", "api-token": "s3cret" } },
  settings: {},
  tags: ["my_Tag"],
  folderPath,
});

it("brings connections, folders and tags to another user, but no secret", async () => {
  const model = await freshModel();
  await ConnectionTags.set({ my_Tag: "#ff2d55", Test: "#32d74b" });
  for (const details of [server("One", "/A"), server("Two", "/A/B")]) {
    await ConnectionProcessor.addConnection(model.createConnectionEntry(details), model);
  }
  // With "/A" as the root, the folders are stored relative to it: "/A" arrives as "/C" and "/A/B"
  // as "/C/B".
  const text = await download(() => exportConnections(model, "/A"));
  expect(text).not.toContain("s3cret");

  const other = await freshModel();
  await ConnectionTags.set({ Test: "#0a84ff" });
  choose(text);
  await importConnections(other, "/C");
  const list = await ShellInterface.dbConnections.listDbConnections(1);
  // The first connection is there before the import, as the other test shows by expecting one.
  expect(list.slice(1)).toMatchObject([
    { caption: "One", folderPath: "/C", tags: ["my_Tag"] },
    { caption: "Two", folderPath: "/C/B", options: { "extra-options": { My_Name: "1" } } },
  ]);
  // Both sides have a colour for Test, and the one of the importing user stays.
  expect(await ShellInterface.dbConnections.listConnectionTags(1)).toEqual({
    my_Tag: "#ff2d55",
    Test: "#0a84ff",
  });
});

it("stores nothing of a bad file", async () => {
  const model = await freshModel();
  const errors: string[] = [];
  const showError = async (text: string) => errors.push(text) > 0;
  requisitions.register("showError", showError);
  const connectionTags = { New: "#ff2d55" };
  // The first entry is good and the second is empty, so storing entries one by one while checking
  // would be noticed.
  choose(JSON.stringify({ version: 1, connectionTags, connections: [server("One", "/"), {}] }));
  await importConnections(model, "/");
  requisitions.unregister("showError", showError);
  expect(errors).toEqual(["Cannot import DB connections: Invalid connection export file."]);
  expect(await ShellInterface.dbConnections.listDbConnections(1)).toHaveLength(1);
  expect(await ShellInterface.dbConnections.listConnectionTags(1)).toEqual({});
});
