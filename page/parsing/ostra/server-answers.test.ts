import { readdirSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { expect, it } from "vitest";
import { OstraParseUnit, OstraParsingServices } from ".";

const folder = join(import.meta.dirname, "../../../shell/lib/ostrash/engines/ostra/answers");

it("finds nothing wrong with what the embedded server answers", () => {
  const lines = readdirSync(folder)
    .filter((name) => name.endsWith(".txt"))
    .flatMap((name) => readFileSync(join(folder, name), "utf8").split("\n"));
  const answered = lines.filter((line) => line.includes(" → ") && !line.includes(" → !"));
  const refused = answered
    .map((line) => line.split(" → ")[0])
    .map((text) => (/^\(?(SELECT|WITH|SHOW) /.test(text) ? text : `SELECT ${text}`))
    .filter(
      (sql) => !OstraParsingServices.instance.errorCheck(sql, OstraParseUnit.Generic, 90500, ""),
    );
  // The server reads these, too, where others want the name of a column.
  expect(refused.filter((sql) => !/[')]->>?'/.test(sql))).toEqual([]);
});
