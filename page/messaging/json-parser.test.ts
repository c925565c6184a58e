import { expect, it } from "vitest";
import { JsonParser } from "./json-parser";

const parse = JsonParser.parseJson;

it.each([
  ["9007199254740991", 9007199254740991],
  ["9007199254740992", 9007199254740992n],
  [
    '{"id":-9007199254740993,"x":[12345678901234567890]}',
    { id: -9007199254740993n, x: [12345678901234567890n] },
  ],
  ["12345678901234567890.5", Number("12345678901234567890.5")],
  ["12345678901234567890e2", Number("12345678901234567890e2")],
  ["1e400", Number.POSITIVE_INFINITY],
  ["9".repeat(400), Number.POSITIVE_INFINITY],
  ["[0.1234567890123456789, -0.5e-3]", [Number("0.1234567890123456789"), -0.0005]],
  ['\u00a0{"a\\u00e9\\\'\\n\u00a0" :\t1 }\r\n', { "aé'\n\u00a0": 1 }],
  ['"\\ud83d\\uDE00"', "😀"],
])("reads %s exactly", (text, value) => {
  expect(parse(text)).toEqual(value);
});

it.each([
  ["", "Unexpected token."],
  ["+1", "Unexpected token."],
  ["-", "Unexpected token."],
  ["[nulls]", "Unexpected token."],
  ["01", "Extraneous content."],
  ["{1:2}", "Expected a string key."],
  ['{"a":1,2:3}', "Expected a string key."],
  ['{"a" 1}', "Expected a colon."],
  ['{"a":}', "Missing value."],
  ['{"a":1,}', "Missing next pair."],
  ['{"a":1 "b"', "Expected a comma or closing brace."],
  ["[1,]", "Unexpected closing bracket."],
  ["[01]", "Expected a comma or closing bracket."],
  ["[1.]", "Invalid number."],
  ["1e+", "Invalid number."],
  ['"\\u12g4"', "Invalid unicode escape."],
  ['"\\ud83dx"', "Invalid unicode surrogate pair."],
  ['"\\ude00"', "Invalid unicode surrogate pair."],
  ['"\\x"', "Invalid escape sequence."],
  ['"a\nb"', "Invalid control character in string."],
  ['"a\\', "Unterminated string."],
])("says of %j what is wrong", (text, message) => {
  expect(() => parse(text)).toThrow(new SyntaxError(message));
});

it("looks at each digit of a long text once", () => {
  const text = `3.${"1".repeat(1_000_000)}`;
  expect(parse(JSON.stringify(text)) === text).toBe(true);
});

it("keeps keys that mean something else to JavaScript, and the order of all keys", () => {
  const record = parse(
    '{"b":1,"__proto__":{"c":2},"10":3,"2":12345678901234567890,"b":4}',
  ) as object;
  expect(JsonParser.keysOf(record)).toEqual(["b", "__proto__", "10", "2"]);
  expect(Object.getPrototypeOf(record)).toBe(Object.prototype);
  expect(Object.getOwnPropertyDescriptor(record, "__proto__")?.value).toEqual({ c: 2 });
  expect(JsonParser.keysOf(parse('{"b":1,"2":2,"a":3}') as object)).toEqual(["b", "2", "a"]);
});
