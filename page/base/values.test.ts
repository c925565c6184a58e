import { expect, it } from "vitest";
import { classNames } from "./class-names";
import { base64ToHex, hexToBase64, uuid, uuidBinary16 } from "./ids-and-bytes";
import { convertSnakeToCamelCase, flattenObjectValues, toPascalCaseName } from "./key-case";
import { ConnectionUriPattern } from "./protocol-enums";
import { hasLongCellText } from "./result-values";
import { binarySearch, deepEqualWithMatchers, errorText } from "./values";

it("tells an error with its causes, even when they go in circles", () => {
  const first = new Error("first");
  const last = new Error("last", { cause: new Error("middle", { cause: first }) });
  expect(errorText(last)).toBe("last\nmiddle\nfirst");
  first.cause = last;
  expect(errorText(last)).toBe("last\nmiddle\nfirst");
  expect([errorText("text"), errorText(Object.create(null))]).toEqual(["text", "[object Object]"]);
});

it("finds a place in a sorted list", () => {
  const search = (wanted: number) => binarySearch([2, 4, 6], (element) => wanted - element);
  expect([4, 1, 5, 9].map(search)).toEqual([1, -1, -3, -4]);
});

const matcher = (kind: string, parameters?: never) => ({ symbol: Symbol(kind), parameters });

it.each([
  [{ a: 1, b: matcher("ignore") }, { a: 1, b: [1, 2] }, true],
  [{ a: matcher("regex", "^v\\d" as never) }, { a: "v8" }, true],
  [matcher("list", { list: [1], full: false } as never), [1, 2], true],
  [matcher("list", { list: [1], full: true } as never), [1, 2], false],
  [matcher("ignore"), matcher("ignore"), false],
  [{ a: 1 }, { a: 1, b: undefined }, false],
  [null, undefined, false],
  [Number.NaN, Number.NaN, true],
])("compares %j and %j with matchers", (a, b, equal) => {
  expect([deepEqualWithMatchers(a, b), deepEqualWithMatchers(b, a)]).toEqual([equal, equal]);
});

it("joins classes, however nested", () => {
  expect(classNames("a", ["b", [undefined, "c"]], { d: true, e: 0 }, 0, null, 2)).toBe("a b c d 2");
});

it("renames keys without touching what belongs to the user, nor the prototype", () => {
  const source = JSON.parse('{"a_b":[{"c_d":1}],"rows":{"x_y":2},"__proto__":{"e":3}}');
  const renamed = convertSnakeToCamelCase(source, { ignore: ["rows"] });
  expect(JSON.stringify(renamed)).toBe('{"aB":[{"cD":1}],"rows":{"x_y":2},"_Proto__":{"e":3}}');
  expect(toPascalCaseName("order_item id!")).toBe("OrderItemid");
  expect(flattenObjectValues({ a: [1, { b: "c" }], d: "e" })).toEqual({
    a: '[1, { "b": "c" }]',
    d: "e",
  });
});

it("writes ids and bytes", () => {
  expect(uuid()).toMatch(/^[\da-f]{8}-[\da-f]{4}-4[\da-f]{3}-[89ab][\da-f]{3}-[\da-f]{12}$/);
  expect(uuidBinary16()).toHaveLength(24);
  const base64 = hexToBase64("0xdeadbeef");
  expect([base64ToHex(base64), base64ToHex(base64, 3), base64ToHex(5), base64ToHex("!")]).toEqual([
    "0xdeadbeef",
    "0xdea…",
    "<invalid>",
    "<invalid>",
  ]);
});

it("finds connection URIs in a text", () => {
  const text = "\\connect ostrax://ann:p%40ss@db:33060 and bob@localhost";
  const found = Array.from(text.matchAll(ConnectionUriPattern), (match) => [...match].slice(4));
  expect(found).toEqual([
    ["ann", ":p%40ss", "p%40ss", "@", "db", ":33060", "33060"],
    ["bob", undefined, undefined, "@", "localhost", undefined, undefined],
  ]);
});

it.each([
  ["x".repeat(3999), false],
  ["x".repeat(4000), true],
  ["\n".repeat(18), false],
  ["\n".repeat(19), true],
  [Array.from({ length: 20 }, () => 1), true],
  [1e300, false],
])("knows long values of cells (%#)", (value, isLong) => {
  expect(hasLongCellText({ data: { rows: [{ "0": value }] } })).toBe(isLong);
});
