import { isRecord } from "../arguments";
import { type FormatOptions, formatSql, usualFormat } from "../formatting/format-sql";
import type { CommandFamily } from "./command";

export const format: CommandFamily = {
  /** The names of the options arrive as the page writes them, in camel case. */
  reformat: (args) => {
    const given = args.optionalRecord("options") ?? {};
    if (!isFormat(given)) throw new Error("The format options are not valid.");
    return formatSql(args.text("sql"), { ...usualFormat, ...given });
  },
};

function isFormat(options: unknown): options is Partial<FormatOptions> {
  if (!isRecord(options)) return false;
  const { indentWidth = 4, maxInlineLength = 80 } = options;
  return [indentWidth, maxInlineLength].every((size) => Number.isInteger(size) && Number(size) > 0);
}
