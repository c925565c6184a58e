/*
 * Holds the JSON reader and writer to their promise that no digit, key or byte is lost where plain
 * JavaScript numbers and objects would lose it. Fixed tables pin down values and error messages;
 * then a seeded generator makes random texts in two forms, and the built-in JSON functions, given
 * the form with numbers as texts, supply the expected results. The last tests cover the writer by
 * itself and the form that bytes take.
 */
import { expect, it } from "vitest";
import { bytesIn, keysOf, RawJson, readExactly, readJson, writeJson } from "./exact-json";

// Whole numbers beyond 9007199254740991 come back as bigint, but a fraction or an exponent makes a
// plain number, and 400 nines become Infinity. The row with "\'" and no-break spaces around the
// record is one that JSON.parse would refuse.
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
  expect(readJson(text)).toEqual(value);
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
  expect(() => readJson(text)).toThrow(new SyntaxError(message));
});

it("looks at each digit of a long text once", () => {
  const text = `3.${"1".repeat(1_000_000)}`;
  // Compared with === first, so that a failure does not print a million digits.
  expect(readJson(JSON.stringify(text)) === text).toBe(true);
});

it("keeps keys that mean something else to JavaScript, and the order of all keys", () => {
  const record = readJson(
    '{"b":1,"__proto__":{"c":2},"10":3,"2":12345678901234567890,"b":4}',
  ) as object;
  // Object.keys would put "2" and "10" first. A repeated key keeps its first place.
  expect(keysOf(record)).toEqual(["b", "__proto__", "10", "2"]);
  expect(Object.getPrototypeOf(record)).toBe(Object.prototype);
  // Read through the descriptor because plain access would also find a prototype that had been set
  // by mistake.
  expect(Object.getOwnPropertyDescriptor(record, "__proto__")?.value).toEqual({ c: 2 });
  expect(keysOf(readJson('{"b":1,"2":2,"a":3}') as object)).toEqual(["b", "2", "a"]);
});

/** Of the generator that all random texts come from. */
const seed = Number(process.env.SEED ?? 35);

function randomSource(start: number) {
  let state = start;
  return (limit: number) => {
    // Math.imul keeps the low 32 bits, which a plain product would round away, and the shift makes
    // the state non-negative, so results run from 0 to limit - 1. From 35 the state becomes
    // 4263307552, and a limit of 5 gives 4.
    state = (Math.imul(state, 1_103_515_245) + 12_345) >>> 0;
    return Math.floor((state / 2 ** 32) * limit);
  };
}

/** A random text, and the same with each number as a text, which any reader takes as it is. */
function randomJson(random: (limit: number) => number, depth = 0): [string, string] {
  const digits = (most: number) =>
    Array.from({ length: 1 + random(most) }, () => random(10)).join("");
  const blank = () => ["", " ", "\n", "\t "][random(4)];
  const list = <T>(make: () => T) => Array.from({ length: random(5) }, make);
  // Below depth 3 only the first three cases remain, which ends the recursion.
  switch (random(depth > 3 ? 3 : 5)) {
    case 0: {
      // JSON allows no leading zeros: "007" becomes "7", while "000" keeps its last "0".
      const whole = digits(25).replace(/^0+(?=.)/, "");
      const fraction = random(3) ? "" : `.${digits(20)}`;
      const exponent = random(4) ? "" : `e${["", "-", "+"][random(3)]}${random(30)}`;
      const number = `${random(2) ? "-" : ""}${whole}${fraction}${exponent}`;
      return [number, `"#${number}"`];
    }
    case 1: {
      const signs = ["\\", '"', "9007199254740993", "\0", "é", "😀", ":", "{", "\u2028", "/", "\n"];
      const text = JSON.stringify(list(() => signs[random(signs.length)]).join(""));
      return [text, text];
    }
    case 2: {
      const word = ["null", "true", "false"][random(3)];
      return [word, word];
    }
    case 3: {
      const items = list(() => randomJson(random, depth + 1));
      // Drawn once, outside join, so both forms get the same blanks.
      const end = blank();
      const join = (place: 0 | 1) => `[${items.map((item) => item[place]).join(`${end},`)}${end}]`;
      return [join(0), join(1)];
    }
    default: {
      const names = ["a", "1", "__proto__", "", 'x"\\', "toString"];
      const members = list(() => {
        const name = JSON.stringify(names[random(names.length)]);
        return randomJson(random, depth + 1).map((text) => `${name}${blank()}:${text}`);
      });
      const join = (place: 0 | 1) => `{${members.map((member) => member[place]).join(",")}}`;
      return [join(0), join(1)];
    }
  }
}

it(`reads and writes random texts without losing a digit (seed ${seed})`, () => {
  const random = randomSource(seed);
  for (let count = 0; count < 3000; count++) {
    const [text, model] = randomJson(random);
    const marked = readExactly(text, (digits) => `#${digits}`);
    const expected = JSON.parse(model, (_, value) => {
      // The length counts the "#" and a minus sign: up to 15 digits, or 14 after a minus, are
      // expected as plain numbers. Longer ones, and those with a fraction or exponent, must have
      // gone through the callback and keep their mark. No random text contains "#", so a mark
      // always means a number.
      const isShort = typeof value === "string" && /^#-?\d+$/.test(value) && value.length <= 16;
      return isShort ? Number(value.slice(1)) : value;
    });
    expect(marked, text).toEqual(expected);

    const kept = readExactly(text, (digits) => new RawJson(digits));
    // JSON.stringify puts the key "1" before the other names wherever it stood in the text, so the
    // writer is held to that order too.
    expect(writeJson(kept), text).toBe(
      JSON.stringify(JSON.parse(model)).replace(/"#(-?\d[^"]*)"/g, "$1"),
    );
    expect(readJson(writeJson(readJson(text), { indent: "\t" })), text).toEqual(readJson(text));
  }
});

it("writes what JSON.stringify writes, and what it cannot", () => {
  const plain = {
    a: [undefined, null, () => 1, Number.NaN, "\ud83d", new Date(0)],
    b: undefined,
    c: { toJSON: (name: string) => `own ${name}` },
    d: [[], {}, [[1], { e: true }]],
  };
  for (const indent of [undefined, "  "]) {
    expect(writeJson(plain, { indent })).toBe(JSON.stringify(plain, undefined, indent));
  }
  // JSON.stringify would throw on the bigint, write null for the infinities and drop the sign of
  // -0. 1e16 needs its exponent, since its bare digits would be read back as a bigint; 1e999
  // overflows to Infinity again when read.
  const others = [9007199254740993n, 1e16, Number.POSITIVE_INFINITY, Number.NEGATIVE_INFINITY, -0];
  expect(writeJson(others)).toBe("[9007199254740993,1e+16,1e999,-1e999,-0]");
  expect(readJson(writeJson(others))).toEqual(others);
  expect(writeJson({ a: [1, { b: 2 }] }, { gap: " " })).toBe('{"a": [1, {"b": 2}]}');
  const round: { self?: object } = {};
  round.self = round;
  expect(() => writeJson(round)).toThrow("circular");
});

it("gives bytes one form, and takes nothing else for them", () => {
  // Values wrap at 256, so index 37 holds 3 and all byte values occur.
  const bytes = Uint8Array.from({ length: 100_000 }, (_, index) => index * 7);
  for (const given of [bytes, bytes.buffer, Buffer.from(bytes), new DataView(bytes.buffer)]) {
    expect(Buffer.compare(bytesIn(readJson(writeJson(given)))!, bytes)).toBe(0);
  }
  // Only a record whose sole member is a "$bytes" text counts as bytes.
  for (const other of [null, "AA==", { $bytes: 1 }, { $bytes: "AA==", a: 1 }, {}])
    expect(bytesIn(other)).toBeUndefined();
});
