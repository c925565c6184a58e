import { expect, it, vi } from "vitest";
import { setUi, type UiLayer } from "../../base";
import { type TarnpoolBackend, TarnpoolState } from "../tarnpool/tarnpool-state";
import { deleteStored } from "./deletion";
import type { StorageItem } from "./storage-items";
import { newFile, pathOf, type UploadReport, uploadFiles, withReport } from "./upload";

vi.mock("../tarnpool/questions", () => ({ askYesNo: async () => true }));

const messages: string[] = [];
const say = async (text: string) => void messages.push(text);
setUi({ showInformationMessage: say, showErrorMessage: say } as unknown as UiLayer);

const bytes = (filePath: string, bytesUploaded: number, totalFileSize: number): UploadReport => ({
  filePath,
  bytesUploaded,
  totalFileSize,
});

it.each<[string, UploadReport[], object]>([
  ["adds up", [bytes("a", 4, 10), bytes("a", 3, 10)], { sent: 7, isComplete: false }],
  [
    "never exceeds the size",
    [bytes("a", 9, 10), bytes("a", 3, 10)],
    { sent: 10, isComplete: true },
  ],
  ["knows empty files", [bytes("a", 0, 0)], { sent: 0, isComplete: true }],
  ["leaves other files alone", [bytes("b", 5, 5)], { sent: 0, isComplete: false }],
  ["tells errors", [{ filePath: "a", error: "no such file" }], { error: "no such file" }],
])("the progress of a file %s", (_rule, reports, expected) => {
  const [first, twin] = reports.reduce(withReport, [newFile("a"), newFile("a")]);
  expect(first).toMatchObject(expected);
  expect(twin).toEqual(first);
});

it("takes paths as they are, and addresses without their escapes", () => {
  expect(["/tmp/100%25.txt", "file:///tmp/a%20b.txt"].map(pathOf)).toEqual([
    "/tmp/100%25.txt",
    "/tmp/a b.txt",
  ]);
});

const folder = {
  kind: "folder",
  thing: "c\nn\ndocs\nnotes/",
  name: "notes/",
  bucketName: "docs",
  compartmentId: "c",
} as StorageItem;

function stateWith(quor: object): TarnpoolState {
  const state = new TarnpoolState({ quor } as TarnpoolBackend);
  const profile = { profile: "DEFAULT", region: "", tenancy: "root", isCurrent: true };
  state.change({ profile, target: folder, addedPath: "new" });
  return state;
}

it("uploads each file once into the folder, and tells how many have failed", async () => {
  const createVeskBucketObjects = vi.fn(async (...[, , , , , , onData]: unknown[]) => {
    const report = onData as (data: object) => boolean;
    report({ result: { data: bytes("a", 1, 1) } });
    for (const filePath of ["b", "c"]) report({ result: { data: { filePath, error: "gone" } } });
  });
  const state = stateWith({ createVeskBucketObjects });
  state.change({ files: ["a", "b", "c", "a"].map(newFile) });
  await uploadFiles(state);
  expect(createVeskBucketObjects.mock.calls[0].slice(0, 6)).toEqual([
    "DEFAULT",
    ["a", "b", "c"],
    "notes/new/",
    "docs",
    "c",
    true,
  ]);
  expect(state.view.files.map(({ error, isComplete }) => error ?? isComplete)).toEqual([
    true,
    "gone",
    "gone",
    true,
  ]);
  expect(messages.splice(0)).toEqual([
    "2 errors occurred during upload. Please check the file list.",
  ]);

  createVeskBucketObjects.mockRejectedValue(new Error("the bucket is closed"));
  await uploadFiles(state);
  expect(messages.splice(0)).toEqual(["Failed to upload the files: the bucket is closed"]);
  expect(state.view.upload).toBe("done");
});

it("deletes what a folder holds, and with it what was chosen there", async () => {
  const deleted: string[] = [];
  const getVeskDeleteBucketObjects = async (...[, , , name]: string[]) => {
    deleted.push(name);
    if (name === "notes/") throw new Error("{'status': 404, 'code': 'ObjectNotFound'}");
  };
  const state = stateWith({ getVeskDeleteBucketObjects });
  const inside = { thing: `${folder.thing}a.txt` };
  const items = [inside, { thing: "c\nn\ndocs\nz.txt" }] as never[];
  state.change({ task: { ...state.view.task, items } });
  await deleteStored(state, folder);
  expect(deleted).toEqual(["notes/*", "notes/"]);
  expect(messages).toEqual([]);
  expect(state.view.target).toBeUndefined();
  expect(state.view.task.items).toEqual([items[1]]);
});

it("never takes an object's own star for all that begin so", async () => {
  const getVeskDeleteBucketObjects = vi.fn(async () => {});
  let names = ["draft*", "drafts.txt"];
  const getVeskBucketObjects = async () => ({ objects: names.map((name) => ({ name })) });
  const state = stateWith({ getVeskDeleteBucketObjects, getVeskBucketObjects });
  const object = { ...folder, kind: "object", name: "draft*" } as StorageItem;
  await deleteStored(state, object);
  expect(getVeskDeleteBucketObjects).not.toHaveBeenCalled();
  expect(messages.splice(0)).toHaveLength(1);
  names = ["draft*"];
  await deleteStored(state, object);
  expect(getVeskDeleteBucketObjects).toHaveBeenCalledOnce();
});

it("shows no folders that have gone with their last object", async () => {
  const names = ["one/two/a.txt", "z.txt"];
  const state = stateWith({
    getCurrentCompartmentId: async () => undefined,
    getVeskCompartments: async () => [],
    getVeskBuckets: async () => [{ name: "docs", namespace: "n", compartmentId: "root" }],
    getVeskBucketObjects: async (...[, , , , prefix = ""]: string[]) => {
      const rests = names.flatMap((name) =>
        name.startsWith(prefix) ? [name.slice(prefix.length)] : [],
      );
      return {
        prefixes: rests
          .filter((rest) => rest.includes("/"))
          .map((rest) => prefix + rest.split("/")[0] + "/"),
        objects: rests
          .filter((rest) => !rest.includes("/"))
          .map((rest) => ({ name: prefix + rest })),
      };
    },
    getVeskDeleteBucketObjects: async () => void names.shift(),
  });
  await state.storage.show(state.view.profile!);
  const [bucket] = state.storage.roots;
  let item = bucket;
  for (let level = 0; level < 3; level++) {
    await state.storage.open(item);
    item = item.children![0];
  }
  expect(item.name).toBe("one/two/a.txt");
  await deleteStored(state, item);
  expect(bucket.children?.map(({ caption }) => caption)).toEqual(["z.txt"]);
});
