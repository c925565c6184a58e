import { expect, it } from "vitest";
import { DataType, defaultCellValue } from "../../../base";
import { type ColumnKind, kindOf, kindOfValue } from "../../../controls/column-kinds";
import { copiedRows, copiedText, shownText } from "./cell-texts";
import {
  areEqualValues,
  bytesOfValue,
  editedText,
  readTyped,
  typedDate,
  typedKind,
  valueOfBytes,
  withDecimalPoint,
} from "./typed-values";
import { compareValues } from "./value-order";

/** As people write it here. */
const dayText = (month: number, day: number) =>
  new Date(2024, month - 1, day).toLocaleDateString(undefined, {
    year: "numeric",
    month: "2-digit",
    day: "2-digit",
  });

it.each<[ColumnKind, unknown, string]>([
  ["date", "2024-02-29", dayText(2, 29)],
  ["dateTime", "2024-05-01 23:30:00.5", `${dayText(5, 1)} 23:30:00.5`],
  ["date", "2024-05-01 00:00:00", dayText(5, 1)],
  // As wide as all others.
  ["date", "0940-05-01", dayText(5, 1).replace("2024", "0940")],
  // Servers know dates that no calendar has.
  ["date", "2024-02-00", dayText(2, 10).replace("10", "00")],
  ["date", "Tomorrow at ten", "Tomorrow at ten"],
  ["dateTime", "Tomorrow", "Tomorrow"],
  ["time", "-838:59:59", "-838:59:59"],
  ["year", 1970, "1970"],
  ["text", " a   b\r\n\tc ", "\u00a0a\u00a0\u00a0 b c\u00a0"],
  ["boolean", 0, "false"],
  ["boolean", 2, "true"],
  ["binary", "", ""],
  ["binary", btoa("A".repeat(33)), `0x${"41".repeat(32)}…`],
])("shows the %s %s as %s", (kind, value, text) => {
  expect(shownText(value, kind)).toBe(text);
});

it.each<[ColumnKind, unknown, string, unknown]>([
  ["text", "a\r\nb\nc\rd", "a\nb\nx\nc\rd".replace("\r", "\n"), "a\r\nb\nx\nc\rd"],
  ["text", "a\r\nb\r\nc", "a\nc", "a\r\nc"],
  ["text", "a\nb", "a\nb\n", "a\nb\n"],
  ["text", 5, "6.5", 6.5],
  ["text", "5", "6", "6"],
  ["integer", 1, "-9007199254740993", -9007199254740993n],
  ["integer", 1, "", null],
  ["integer", 1, "+2", 2],
  ["number", 1, "+2.50", 2.5],
  ["integer", "1", "2", "2"],
  ["number", "1.00", " 1.50\u00a0", "1.50"],
  ["number", 1.5, "2.50", 2.5],
  ["number", null, "2.50", 2.5],
  ["number", null, "1234567890123.450", "1234567890123.450"],
  ["binary", "QQ==", "0x41fF", "Qf8="],
  ["binary", "QQ==", "0x", ""],
  ["binary", "QQ==", "", null],
  ["boolean", 0, "true", 1],
  ["dateTime", "2024-05-01 10:00:00", "2024-05-01T10:30", "2024-05-01 10:30"],
  ["dateTime", "2024-05-01T10:00:00", "2024-05-01T10:30", "2024-05-01T10:30"],
])("reads in a %s column with %j what is typed as %j", (kind, previous, text, value) => {
  expect(readTyped(text, kind, previous)).toBe(value);
  expect(readTyped(editedText(value, kind), kind, previous)).toBe(value);
});

it.each<[ColumnKind, string, string]>([
  ["date", "2031-12-24", "2031-12-24"],
  ["date", "20311224", "2031-12-24"],
  ["date", "2031/1/5", "2031-01-05"],
  ["date", " 2031. 12. 24. ", "2031-12-24"],
  ["date", "２０３１－１２－２４", "2031-12-24"],
  ["date", new Date(2031, 3, 1).toLocaleDateString(), "2031-04-01"],
  ["date", "2031-12-24 00:00:00", "2031-12-24"],
  ["dateTime", "2031-12-24", "2031-12-24"],
  ["dateTime", "20311224 9:15", "2031-12-24 09:15"],
  ["dateTime", "2031-12-24T10:15:30.123456", "2031-12-24 10:15:30.123456"],
  ["dateTime", `${new Date(2031, 11, 24).toLocaleDateString()} 9:15 pm`, "2031-12-24 21:15"],
  ["time", "9:30", "09:30"],
  ["time", "0715", "07:15"],
  ["time", "213015", "21:30:15"],
  ["time", new Date(2031, 3, 1, 21, 30, 15).toLocaleTimeString(), "21:30:15"],
  ["time", "12:05 AM", "00:05"],
  ["time", "-838:59:59", "-838:59:59"],
])("reads a %s that is typed as %s", (kind, typed, moment) => {
  expect(readTyped(typed, kind, null)).toBe(moment);
});

/** With the separator of another language, it would be another day. */
const elsewhere = new Date().toLocaleDateString().includes(".") ? "1/4/2031" : "1.4.2031";

it.each<[ColumnKind, string]>([
  ["date", elsewhere],
  ["date", "2031-02-30"],
  ["date", "2031-12-024"],
  ["date", new Date(2031, 11, 24).toLocaleDateString().replace("2031", "31")],
  ["date", "12242031"],
  ["date", "2031122"],
  ["date", "24"],
  ["date", "2031-12/24"],
  ["dateTime", "2031-12-24 24:15"],
  ["dateTime", "2031-12-24 0915"],
  ["time", "915"],
  ["time", "0975"],
  ["time", "9:75"],
])("refuses a %s that is typed as %s, with an example", (kind, typed) => {
  expect(() => readTyped(typed, kind, "")).toThrow(/as in .*\d/);
});

it.each([
  ["a\r\nb", "a\nbc", "a\r\nbc"],
  ["a", "", ""],
  ["1.50", "", null],
  [5, "", null],
])("takes %j in a column of numbers for what it is, typed as %j", (previous, text, value) => {
  const kind = kindOfValue({ dataType: { type: DataType.Numeric } }, previous);
  expect(readTyped(text, kind, previous)).toBe(value);
});

it.each<[ColumnKind, unknown]>([
  ["text", "\ufeffa\r\n🙂\0"],
  ["json", '{"a": 1}'],
  ["number", "1.50"],
  ["integer", 9007199254740993n],
  ["binary", "AP8="],
  ["blob", Uint8Array.from([0, 255]).buffer],
])("hands a %s value as bytes to an editor and takes it back as it was", (kind, value) => {
  expect(valueOfBytes(bytesOfValue(value, kind)!, kind, value)).toEqual(value);
});

it("takes a boolean from an editor of bytes by its number or its name", () => {
  const read = (text: string) => valueOfBytes(new TextEncoder().encode(text), "boolean", 0);
  expect(["0", "1", "true", "FALSE"].map(read)).toEqual([0, 1, 1, 0]);
  expect(() => read("maybe")).toThrow();
});

it.each<[ColumnKind, unknown, string]>([
  ["binary", null, "0x4"],
  ["binary", null, "0x4g"],
  ["text", null, "\ud83d"],
  ["number", 1.5, "1,750.5"],
  ["number", null, "1,750.5"],
  ["number", "1.50", "1,750.5"],
  ["text", 1.5, "1,750.5"],
  ["integer", 1, "1 -- "],
  ["integer", null, "1.250"],
  ["integer", 1, "1,000"],
])("refuses in a %s column with %j what is typed as %j", (kind, previous, text) => {
  expect(() => readTyped(text, kind, previous)).toThrow();
});

it.each<[unknown, unknown, keyof typeof DataType, boolean]>([
  [5, "5", "Int", true],
  [5n, 5, "Int", true],
  [null, "", "Varchar", false],
  ["30.00", "30", "Decimal", true],
  ["0.50", ".5", "Decimal", true],
  ["-0.5", "0.5", "Decimal", false],
  ["100", "1", "Decimal", false],
  ["0.00", "", "Decimal", false],
  ["0.12345678901230000001", "0.1234567890123", "Decimal", false],
  ["1.10", "1.1", "Varchar", false],
  ["08:15:00", "08:15", "Time", true],
  ["08:00", "08", "Time", false],
  ["2031-04-01 08:15", "2031-04-01 08:15:00.000", "DateTime", true],
])("takes %s and %s in a column of type %s for the same value: %s", (a, b, type, isSame) => {
  const column = { dataType: { type: DataType[type] } };
  expect(areEqualValues(a, b, column)).toBe(isSame);
  // There it is a text, also among numbers.
  const isSameText = String(a) === String(b);
  expect(areEqualValues(a, b, { ...column, ofSqlite: true })).toBe(isSameText);
});

it.each<[ColumnKind, unknown[]]>([
  ["integer", [null, -5, 9, 10n, 9007199254740992n, 9007199254740993n, "12a"]],
  ["number", [null, "-10.5", "-9.5", "9.25", "10.00"]],
  ["number", ["-1234567890123456136.05", "-1234567890123456130.50", "1234567890123456130.05"]],
  ["text", [null, 7, "", "apple", "Pear", "z"]],
  ["time", [null, "-10:00:00", "-09:00:00", "99:00:00", "100:00:00"]],
  ["binary", [btoa("\0"), btoa("A"), btoa("\xff")]],
])("puts the values of a %s column in order", (kind, inOrder) => {
  const compare = (a: unknown, b: unknown) => compareValues(a, b, kind);
  expect(inOrder.toReversed().sort(compare)).toEqual(inOrder);
});

it.each([
  [
    "bytes in a column of texts",
    DataType.Text,
    Uint8Array.of(1).buffer,
    "0x01",
    "0x01ff",
    "0x01ff",
  ],
  ["a text in a column of bytes", DataType.Blob, "hello", "hello", "hello!", "'hello!'"],
  ["a number in a column of bytes", DataType.Blob, 5, "5", "6.5", "'6.5'"],
  ["a text in a column of numbers", DataType.Int, "n/a", "n/a", "0x01", "'0x01'"],
])("takes %s for what it is", (_, type, value, shown, typed, copied) => {
  const column = { dataType: { type }, title: "v" };
  const kind = kindOfValue(column, value);
  expect(shownText(value, kind)).toBe(shown);
  const changed = readTyped(typed, kind, value);
  expect(typeof changed).toBe(typeof value);
  expect(copiedRows([[changed]], [column], {})).toBe(`${copied}\n`);
  expect(valueOfBytes(bytesOfValue(value, kind)!, kind, value)).toEqual(value);
});

it("copies rows in all formats", () => {
  const columns = [
    { title: "id", dataType: { type: DataType.Int } },
    { title: "name", dataType: { type: DataType.Text } },
  ];
  expect(copiedRows([[7, "Ann"]], columns, { withNames: true })).toBe("# id, name\n7, 'Ann'\n");
  expect(copiedRows([[7, null]], columns, { separator: "\t" })).toBe("7\tNULL\n");
  expect(copiedRows([[7, "Ann"]], columns, { separator: ",", unquoted: true })).toBe("7,Ann\n");
  expect(copiedRows([], columns, { withNames: true })).toBe("");
  const blob = Uint8Array.from([0, 255]).buffer;
  expect(copiedText(blob, kindOf({ dataType: { type: DataType.Blob } }), true)).toBe("0x00ff");
  expect(copiedText(defaultCellValue, "text", true)).toBe("DEFAULT");
});

const ownDate = new Date(2025, 0, 3).toLocaleDateString();

it.each<[string, unknown[], string, string]>([
  ["no dates yet", [null, ""], ownDate, "2025-01-03"],
  ["dates", ["2025-01-02", "2025-01-02 10:00", "soon"], `${ownDate} 9:15`, "2025-01-03 09:15"],
  ["other forms of dates", ["2025-01-02", ownDate, ownDate], ownDate, ownDate],
  ["numbers for dates", [45000, 45001, null], ownDate, ownDate],
  ["dates", ["2025-01-02"], "2025-1-3", "2025-01-03"],
  ["dates", ["2025-01-02"], "2025-01-03T9:15", "2025-01-03T09:15"],
  ["dates", ["2025-01-02"], "2025-01-03T09:15:00Z", "2025-01-03T09:15:00Z"],
  ["dates", ["2025-01-02"], "2025-01", "2025-01"],
  ["dates", ["2025-01-02"], "later", "later"],
])("writes into a file's column with %s, %j, what is typed as %s", (_, column, typed, date) => {
  expect(typedDate(typed, column)).toBe(date);
});

it("refuses half a date in a file's column of dates", () => {
  const withoutCentury = ownDate.replace("2025", "25");
  expect(() => typedDate(withoutCentury, ["2025-01-02"])).toThrow("Type a date, as in");
});

it("takes an empty text in a column of numbers for a number that is missing", () => {
  const read = (text: string, type: DataType) =>
    readTyped(text, typedKind({ dataType: { type }, ofSqlite: true }, ""), "");
  expect(read("2.5", DataType.Numeric)).toBe(2.5);
  expect(read("", DataType.Numeric)).toBe("");
  expect(() => read("£230", DataType.Numeric)).toThrow("Type a number");
  expect(["£230", ""].map((text) => read(text, DataType.Blob))).toEqual(["£230", ""]);
});

it("takes fractions in columns of whole numbers only for SQLite, which keeps them", () => {
  const column = { dataType: { type: DataType.Bigint } };
  expect(readTyped("2.5", typedKind({ ...column, ofSqlite: true }, 1), 1)).toBe(2.5);
  expect(() => readTyped("2.5", typedKind(column, 1), 1)).toThrow("whole number");
});

it("reads a decimal comma where the user's language has one, and guesses at nothing else", () => {
  const typed = ["12,45", "-,5", "12.45", "1.234,50", "1,234,567", "12,"];
  const read = ["12.45", "-.5", ...typed.slice(2)];
  expect(typed.map((text) => withDecimalPoint(text, ","))).toEqual(read);
  expect(withDecimalPoint("1,234", ".")).toBe("1,234");
});
