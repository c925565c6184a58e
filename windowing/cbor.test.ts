import { expect, it } from "vitest";
import { decode, encode, messageReader } from "./cbor";

it.each([
  ["numbers of every length", [0, 23, 24, 255, 256, 65535, 65536, 2 ** 31, 2 ** 40, -1, -300, 1.5]],
  ["texts of every length", ["", "a".repeat(23), "é€😀", "x".repeat(300), "y".repeat(70_000)]],
  ["nested records", { id: 7, params: { list: [{ a: null, b: true }, [], {}], text: "\0" } }],
])("reads back what it wrote: %s", (_, value) => {
  expect(decode(Buffer.concat(encode(value)))).toEqual(value);
});

it("keeps raw bytes raw and leaves out what is undefined", () => {
  const body = Buffer.from([0, 255, 128]);
  const message = Buffer.concat(encode({ body, sessionId: undefined, after: 1 }));
  expect(decode(message)).toEqual({ body, after: 1 });
});

it("reads the two-byte texts of the browser", () => {
  const text = Buffer.from("Größe", "utf16le");
  const message = Buffer.concat([Buffer.from([0x40 | text.length]), text]);
  expect(decode(message)).toBe("Größe");
});

it.each([1, 3, 7, 1000])("finds the messages in chunks of %i bytes", (size) => {
  const sent = [{ a: 1 }, { b: "x".repeat(500) }, {}, { c: [1, 2, 3] }];
  const stream = Buffer.concat(sent.flatMap((message) => encode(message)));
  const read: unknown[] = [];
  const reader = messageReader((message) => read.push(decode(message)));
  for (let at = 0; at < stream.length; at += size) reader(stream.subarray(at, at + size));
  expect(read).toEqual(sent);
});
