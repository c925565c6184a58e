import { afterAll, beforeAll, expect, it } from "vitest";
import { BackendClient } from "../testing";

let backend: BackendClient;
beforeAll(async () => {
  backend = await BackendClient.start();
});
afterAll(() => backend.close());

const history = (command: string, args = {}) =>
  backend.run(`gui.sqlEditor.${command}`, { connection_id: 1, ...args });

it("numbers the code that was run from the newest on", async () => {
  for (const code of ["select 1", "select 22", "set password = 'x'", "print(3)"]) {
    const language_id = code.startsWith("print") ? "javascript" : "ostra";
    await history("add_execution_history_entry", { code, language_id });
  }
  await history("remove_execution_history_entry", { index: 0 });
  expect((await history("get_execution_history_entry", { index: 0 })).code).not.toContain("x");
  await history("remove_execution_history_entry", { index: 0 });
  expect(await history("get_execution_history_entries", { truncate_code_length: 8 })).toMatchObject(
    [
      { index: 0, code: "select 2" },
      { index: 1, code: "select 1" },
    ],
  );
  expect(await history("get_execution_history_entry", { index: 0 })).toMatchObject({
    code: "select 22",
    language_id: "ostra",
  });
  await expect(history("get_execution_history_entry", { index: 2 })).rejects.toThrow("no entry 2");
});

it("lets code run for a connection that was deleted meanwhile, and keeps none of it", async () => {
  const gone = { connection_id: 99 };
  await history("add_execution_history_entry", { ...gone, code: "select 1", language_id: "ostra" });
  expect(await history("get_execution_history_entries", gone)).toEqual([]);
});

it("cuts code between two characters, never within an emoji", async () => {
  await history("add_execution_history_entry", { code: "a😀b", language_id: "javascript" });
  const cut = async (length: number) =>
    (await history("get_execution_history_entries", { truncate_code_length: length }))[0].code;
  expect([await cut(1), await cut(2)]).toEqual(["a", "a😀"]);
});

it("keeps no more of long codes than is quick to read, and always the latest", async () => {
  const add = (letter: string, length: number) =>
    history("add_execution_history_entry", { code: letter.repeat(length), language_id: "python" });
  for (const letter of "abc") await add(letter, 4_000_000);
  const codes = async () => {
    const entries = await history("get_execution_history_entries", { truncate_code_length: 1 });
    return entries.map(({ code }: { code: string }) => code);
  };
  expect(await codes()).toEqual(["c", "b"]);
  await add("d", 11_000_000);
  expect(await codes()).toEqual(["d"]);
});
