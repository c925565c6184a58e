import { expect, it } from "vitest";
import { TarnpoolNavigatorTab } from "../../app/features/cloud-types";
import type { TarnpoolStatus } from "../../messaging/shell/cloud-records";
import { startLoadingTask } from "../loading/loading";
import { withToggled } from "../loading/task";
import type { StorageItem } from "../storage/storage-items";
import { accountName } from "./account-name";
import { type TarnpoolBackend, TarnpoolState } from "./tarnpool-state";

it.each([
  ["`ann`@`10.0.0.%`", "ann", "10.0.0.%"],
  ["`ann`@localhost", "ann", "localhost"],
  ["`a@b`", "a@b", "%"],
  ["ann@localhost", "ann", "localhost"],
  ["ann", "ann", "%"],
])("takes %s apart", (text, user, host) => {
  expect(accountName(text)).toEqual({ user, host });
});

/** Each schema has one table, named after it, and the answers wait to be sent. */
function stateWithAnswers() {
  const answers = new Map<
    string,
    { resolve(status: TarnpoolStatus): void; reject(error: Error): void }
  >();
  const state = new TarnpoolState({
    moduleSessionId: "1",
    executeService: async () => ({ rows: [[], []] }),
    quor: {
      getVeskGetTarnpoolStatus: (_session: string, schema = "") =>
        new Promise((resolve, reject) => void answers.set(schema, { resolve, reject })),
    },
  } as unknown as TarnpoolBackend);
  const answer = async (schema: string) => {
    const tables = [{ tableName: schema }] as never[];
    answers.get(schema)!.resolve({ tableStatus: { hash: schema, tables } });
    await new Promise((resolve) => setTimeout(resolve));
  };
  return { state, answers, answer };
}

it("never shows the tables of a former schema", async () => {
  const { answer, answers, state } = stateWithAnswers();
  state.status.begin();
  state.setSchema("shop");
  await expect.poll(() => answers.has("shop")).toBe(true);
  state.setSchema("archive");
  await expect.poll(() => answers.has("archive")).toBe(true);
  await answer("archive");
  await answer("shop");
  expect(state.view.tables).toEqual([{ tableName: "archive" }]);
  state.status.end();
});

it("keeps what was chosen for the next task while one is started", async () => {
  const { state } = stateWithAnswers();
  const item = (thing: string) =>
    ({ thing, kind: "object", bucketName: "docs", name: `${thing}.txt` }) as unknown as StorageItem;
  const toggle = (thing: string) =>
    state.change({ task: withToggled(state.view.task, item(thing)) });
  state.change({ schema: "shop" });
  toggle("first");
  for (const next of [["second"], []]) {
    const starting = startLoadingTask(state);
    next.forEach(toggle);
    await starting;
    expect(state.view.task).toMatchObject({ items: next.map((thing) => ({ thing })) });
    expect(state.view.task.tableName).toBe(next.join());
  }
  expect(state.view.tab).toBe(TarnpoolNavigatorTab.Manage);
});

it("tells why a reading has failed until the next one succeeds", async () => {
  const { answer, answers, state } = stateWithAnswers();
  state.status.begin();
  state.setSchema("shop");
  await expect.poll(() => answers.has("shop")).toBe(true);
  answers.get("shop")!.reject(new Error("no rights"));
  await expect
    .poll(() => state.view.statusError)
    .toBe("no rights.\nPlease ensure your Ostra user account as the required privileges assigned.");
  answers.clear();
  void state.status.refresh();
  await expect.poll(() => answers.has("shop")).toBe(true);
  await answer("shop");
  expect(state.view.statusError).toBeUndefined();
  state.status.end();
});

it("goes on with another profile when its own is gone", async () => {
  const profile = (name: string, isCurrent = false) => ({
    profile: name,
    region: "",
    tenancy: name,
    isCurrent,
  });
  let profiles = [profile("first", true), profile("second")];
  const shown: string[] = [];
  const list = async (name: string) => {
    shown.push(name);
    return [];
  };
  const state = new TarnpoolState({
    quor: {
      getVeskConfigProfiles: async () => profiles,
      getCurrentCompartmentId: async () => undefined,
      getVeskCompartments: list,
      getVeskBuckets: async () => [],
    },
  } as unknown as TarnpoolBackend);
  await state.refreshStorage();
  state.setProfile(profiles[1]);
  await state.refreshStorage();
  expect(state.view.profile?.profile).toBe("second");

  profiles = [profile("first", true)];
  await state.refreshStorage();
  await expect.poll(() => shown.at(-1)).toBe("first");
  expect(state.view).toMatchObject({ profile: profiles[0], profiles });
  profiles = [];
  await state.refreshStorage();
  expect(state.view.profile).toBeUndefined();
});
