import { DBType } from "../../../base";

const texts = [
  "",
  " ",
  "O'Brien",
  "''",
  "'",
  "\\",
  "\\'",
  "a\\",
  "'; DROP TABLE t; -- ",
  "0 -- ",
  "%_\\%\\_",
  '`"',
  "line\nfeed\r\n\ttab",
  "NULL",
  "DEFAULT",
  "é ß 漢字",
  "👩‍👩‍👧 🙂",
  "\0",
  "a\0b'\0",
  "\b\x1a\x7f",
  "\u2028\ufeff",
  "/* */ # --",
  "?",
  ":a @b $1",
  "1.50",
  "0x41",
  "x".repeat(70_000),
];
const whole = [0, -1, 9007199254740993n, -9223372036854775808n, 9223372036854775807n];
const floats = [0, 0.1, -1.5e-300, 1.7976931348623157e308, 123456789.123, 5e-324];
const bytes = [[], [0], [0, 255], [39, 92, 59, 10], Array.from({ length: 256 }, (_, i) => i)];
const blobs = bytes.map((list) => Uint8Array.from(list).buffer);
const base64 = bytes.map((list) => btoa(String.fromCharCode(...list)));
const moments = ["2024-05-01 10:30:00.500000", "2024-12-31 23:59:59.999999"];

/** For each type of column what users may type, as the rows of a grid hold it. */
export const awkwardValues: Record<DBType, Record<string, unknown[]>> = {
  [DBType.Ostra]: {
    "VARCHAR(100)": texts.slice(0, -1),
    LONGTEXT: texts,
    BIGINT: whole,
    "BIGINT UNSIGNED": [18446744073709551615n],
    "DECIMAL(30,2)": ["0.00", "1.50", "-0.10"],
    DOUBLE: floats,
    "VARBINARY(300)": base64,
    BLOB: blobs,
    JSON: ["{}", "[]", '{"a": "\'🙂\\\\\\n"}'],
    DATE: ["2024-02-29", "1000-01-01"],
    "DATETIME(6)": moments,
    "TIME(6)": ["-838:59:59.000000", "12:30:15.250000"],
    YEAR: [1901, 2155],
    "BIT(8)": [5, 255],
    "ENUM('a','it''s')": ["a", "it's"],
    "SET('x','y')": ["", "x,y"],
  },
  [DBType.Sqlite]: {
    TEXT: texts,
    INTEGER: whole,
    REAL: floats,
    BLOB: blobs,
    "": ["5", 5, ...texts.slice(0, 8)],
    DATETIME: moments,
    JSON: ["{}", '{"a": 1.50}'],
  },
};
