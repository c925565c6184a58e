import { afterEach, expect, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import { render } from "vitest-browser-react";
import { appParameters } from "../base";
import { requisitions } from "../messaging";
import { FileSelector, type FileSelectorProperties } from "./file-selector";

const changes: Array<Array<{ name: string; text: string }>> = [];
const onChange = async (files: File[], { id }: FileSelectorProperties) => {
  const contents = await Promise.all(files.map((file) => file.text()));
  changes.push(files.map(({ name }, index) => ({ name: `${id}: ${name}`, text: contents[index] })));
};

afterEach(() => {
  changes.length = 0;
  appParameters.embedded = false;
});

test("in the host, each selector asks for its own files and takes only those", async () => {
  appParameters.embedded = true;
  const sent = vi.spyOn(requisitions, "executeRemote").mockReturnValue(true);
  await render(
    <>
      <FileSelector id="script" path="/tmp/a.sql" filters={{ SQL: ["sql"] }} onChange={onChange} />
      <FileSelector id="key" doRead canSelectFolders onChange={onChange} />
    </>,
  );

  await userEvent.click(document.getElementById("scriptBtn") as HTMLElement);
  await userEvent.click(document.getElementById("keyBtn") as HTMLElement);
  expect(sent.mock.calls).toMatchObject([
    ["showOpenDialog", { id: "script", default: "/tmp/a.sql", filters: { SQL: ["sql"] } }],
    ["showOpenDialogWithRead", { id: "key", canSelectFolders: true, canSelectMany: false }],
  ]);
  sent.mockRestore();

  const content = new TextEncoder().encode("secret");
  const answer = { resourceId: "key", file: [{ path: "/home/ada/key.pem", content }] };
  expect(await requisitions.execute("selectFile", answer)).toBe(true);
  await expect.poll(() => changes).toEqual([[{ name: "key: /home/ada/key.pem", text: "secret" }]]);
  expect(await requisitions.execute("selectFile", { resourceId: "other", file: [] })).toBe(false);
});

test("in a browser folders are typed, and a typed path comes as an empty file", async () => {
  const screen = await render(<FileSelector id="folder" canSelectFolders onChange={onChange} />);
  expect(document.getElementById("folderBtn")).toBeNull();

  await userEvent.type(screen.getByRole("textbox"), "/");
  await expect.poll(() => changes).toEqual([[{ name: "folder: /", text: "" }]]);
});
