import { afterAll, beforeAll, expect, it } from "vitest";
import { BackendClient, openSqlite } from "../testing";

let backend: BackendClient;
beforeAll(async () => {
  backend = await BackendClient.start();
});
afterAll(() => backend.close());

it("keeps every digit of whole numbers and every byte of blobs", async () => {
  const file = await openSqlite(
    backend,
    `create table kinds (whole integer, text text, bytes blob, any);
     insert into kinds values (9223372036854775807, 'é"\n', x'00ff', 9e999)`,
  );
  await file.execute("select * from kinds");
  expect(backend.lines.at(-2)).toContain(`[[9223372036854775807,"é\\"\\n","AP8=",1e999]]`);
});
