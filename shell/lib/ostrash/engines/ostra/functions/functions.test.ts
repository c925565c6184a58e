import { afterAll, expect, it } from "vitest";
import { loadHelpTables } from "../../../../../../page/reference/help-tables";
import { TestServer } from "../testing/test-server";
import { userFunctions } from ".";

const server = new TestServer();
const client = server.connect();
afterAll(() => server.stop());

const odd = [
  "'x'",
  "''",
  "-1",
  "1e30",
  "0.5",
  "x'00ff'",
  "'2024-02-30'",
  "18446744073709551615",
  "NULL",
];
const words = {
  EXTRACT: "DAY FROM ",
  TIMESTAMPDIFF: "DAY, ",
  TIMESTAMPADD: "DAY, ",
  GET_FORMAT: "DATE, ",
};
// One would sleep for ages, the other has a grammar of its own.
const names = Object.keys(userFunctions).filter((name) => !["SLEEP", "TRIM"].includes(name));

it.each(names)("%s answers or refuses whatever it is given", (name) => {
  const [least, most = least] = userFunctions[name].count ?? [1];
  const first = words[name as keyof typeof words] ?? "";
  for (const count of new Set([least, Math.min(most, 6)])) {
    for (let shift = 0; shift < (count === 0 ? 1 : odd.length); shift++) {
      const given = Array.from({ length: count }, (_, place) => odd[(shift + place) % odd.length]);
      const sql = `SELECT ${name}(${first}${given.slice(first ? 1 : 0).join(", ")})`;
      let answer: string;
      try {
        answer = String(client.value(sql));
      } catch (error) {
        const { code, message } = error as { code: number; message: string };
        answer = `${code}: ${message}`;
      }
      expect(answer, sql).not.toMatch(/NaN|undefined|Infinity|BigInt|^1105|^1064/);
    }
  }
});

it("lets the editor complete and explain what statements can call", async () => {
  const { functions } = await loadHelpTables();
  const explained = new Set(functions.map((one) => one.name));
  // Two are other names of functions that it explains, one is an operator, and one belongs to "sys".
  const others = ["ATAN2", "FORMAT_TIME", "MEMBER_OF", "SHA1"];
  expect(
    Object.keys(userFunctions)
      .filter((name) => !explained.has(name))
      .sort(),
  ).toEqual(others);
});
