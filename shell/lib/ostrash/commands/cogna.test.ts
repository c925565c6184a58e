import { writeFileSync } from "node:fs";
import { join } from "node:path";
import { afterAll, beforeAll, expect, it } from "vitest";
import { BackendClient, TestConnection } from "../testing";

let backend: BackendClient;
let connection: TestConnection;

beforeAll(async () => {
  backend = await BackendClient.start({ env: { OSTRASH_CLOUD_TRIAL: '{"speed":1000}' } });
  const compartment_id = await backend.run("vesk.get.current_compartment_id");
  await backend.run("vesk.list.bucket_objects", { compartment_id, bucket_name: "documents" });
  const options = { scheme: "ostra", host: "localhost", port: 3306, user: "root", schema: "shop" };
  connection = await TestConnection.open(backend, { db_type: "Ostra", options }, { password: "" });
  const load = {
    schema_name: "shop",
    table_name: "papers",
    description: "From the bucket",
    uris: [{ uri: "nimbra://documents@harbour/" }],
  };
  await connection.rows("CALL sys.vector_store_load(NULL, ?)", [JSON.stringify(load)]);
});
afterAll(() => backend.close());

it("tells of tables and tasks once, and again when they have changed", async () => {
  const ask = (args = {}) =>
    connection.run("vesk.cogna.tarnpool_status", { schema_name: "shop", ...args });
  await expect
    .poll(async () => (await ask()).task_status.tasks)
    .toMatchObject([{ status: "COMPLETED" }]);
  const { memory_status: memory, table_status: tables, task_status: tasks } = await ask();
  expect(tables.tables).toMatchObject([
    { schema_name: "shop", table_name: "papers", loaded: true, comment: "From the bucket" },
  ]);
  expect(tables.tables[0].last_change).toMatch(/^\d{4}-\d\d-\d\d \d\d:\d\d:\d\d$/);
  expect(tasks.tasks).toMatchObject([
    {
      name: "Loading papers",
      schema_name: "shop",
      items: [{ table_name: "papers", uri: "nimbra://documents@harbour/", progress: 100 }],
    },
  ]);
  expect(memory.memory_used).toBe(tables.tables[0].data_length);
  const known = { ...memory, tarnpool_tables_hash: tables.hash, tarnpool_tasks_hash: tasks.hash };
  expect(await ask(known)).toEqual({});
  expect(await ask({ ...known, schema_name: "ostra" })).toMatchObject({
    table_status: { tables: [] },
  });
});

it("answers from the documents, and keeps the conversation", async () => {
  const ask = async (prompt: string, options = {}) => {
    const replies: { data: Record<string, unknown> }[] = [];
    await connection.run(
      "vesk.cogna.chat",
      { prompt, options },
      {
        onData: (result) => replies.push(result as (typeof replies)[number]),
      },
    );
    const text = replies.map(({ data }) => data.token ?? "").join("");
    return { text, ...replies.at(-1)?.data };
  };
  const first = await ask("How long does a refund take?", {
    chat_query_id: "a",
    return_prompt: true,
  });
  expect(first).toMatchObject({
    text: expect.stringContaining("A refund takes three working days."),
    tables: [{ schema_name: "shop", table_name: "papers" }],
    documents: [{ title: "returns.txt", segment: "A refund takes three working days." }],
    chat_history: [{ chat_query_id: "a", user_message: "How long does a refund take?" }],
    prompt: expect.stringContaining("How long does a refund take?"),
  });
  const again = await ask("Is there a unicorn?", { ...first, chat_query_id: "a" });
  expect(again).toMatchObject({
    conversation_id: (first as Record<string, unknown>).conversation_id,
    documents: [],
    chat_history: [{ chat_query_id: "a", user_message: "Is there a unicorn?" }],
  });
  expect(await ask("A refund?", { lock_table_list: true, tables: [] })).toMatchObject({
    documents: [],
  });
});

it("keeps chat options in a file, and refuses other files", async () => {
  const file_path = join(backend.folder, "options.json");
  const options = { schema_name: "shop", model_options: { stop_sequences: ["a", "ü"] } };
  await backend.run("vesk.cogna.save_chat_options", { file_path, options });
  expect(await backend.run("vesk.cogna.load_chat_options", { file_path })).toEqual(options);
  writeFileSync(file_path, "[1]");
  await expect(backend.run("vesk.cogna.load_chat_options", { file_path })).rejects.toThrow(
    "holds no chat options",
  );
});
