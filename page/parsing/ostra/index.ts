/** The language service of the server's dialect. It runs in the language worker. */

export { OstraParseUnit } from "./parse-unit";
export { OstraParsingServices } from "./parsing-services";
export { isKeyword, isReservedKeyword, versionFromNumber } from "./server-versions";
export { statementIndexFromPosition } from "./statement-position";
export { OstraWordServices } from "./word-services";
