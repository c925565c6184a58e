import { isRecord } from "../arguments";
import { formatAside } from "../formatting/format-aside";
import { type FormatOptions, formatSql, usualFormat } from "../formatting/format-sql";
import type { CommandFamily } from "./command";

/** In characters: to format more would be felt by who waits for something else. */
const longText = 50_000;

export const format = {
  /** The names of the options arrive as the page writes them, in camel case. */
  reformat: (args) => {
    const given = args.optionalRecord("options") ?? {};
    if (!isFormat(given)) throw new Error("The format options are not valid.");
    const sql = args.text("sql");
    return (sql.length > longText ? formatAside : formatSql)(sql, { ...usualFormat, ...given });
  },
} satisfies Partial<CommandFamily<"gui.sqlEditor">>;

function isFormat(options: unknown): options is Partial<FormatOptions> {
  if (!isRecord(options)) return false;
  const { indentWidth = 4, maxInlineLength = 80 } = options;
  return [indentWidth, maxInlineLength].every((size) => Number.isInteger(size) && Number(size) > 0);
}
