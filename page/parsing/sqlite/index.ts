/** The language service of SQLite. It runs in the language worker. */

export { SQLiteParsingServices } from "./parsing-services";
