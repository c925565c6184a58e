import { expect, it } from "vitest";
import { readTagged, writeTagged } from "./tagged-json";

it.each([
  ["big integers", 9007199254740993n],
  ["bytes", new Uint8Array([0, 255, 10]).buffer],
  ["no bytes", new ArrayBuffer(0)],
  ["dates", new Date(86_400_000)],
  ["records that look like these", { $integer: "1" }],
  ["and those that look like such records", { $$bytes: { $date: "x" } }],
  ["all else", { a: [null, "", 0.1, false, { b: "😀" }] }],
])("brings back %s", (_, value) => {
  const text = writeTagged({ value });
  expect(readTagged(text)).toEqual({ value });
  expect(JSON.parse(text)).toBeTypeOf("object");
});

it("keeps a stranger's record from becoming a prototype", () => {
  const record = readTagged('{"a": {"__proto__": {"isAdmin": true}, "b": 1}}') as { a: object };
  expect(Object.assign({}, record.a)).not.toHaveProperty("isAdmin");
});
