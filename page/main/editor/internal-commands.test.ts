import { expect, it } from "vitest";
import { EditorMode } from "../../base/ui-enums";
import { internalCommand } from "./internal-commands";

const { Standard, Terminal } = EditorMode;

it.each([
  ["\\sql", "ostra", Standard, true, "switch ostra"],
  ["\\js", "javascript", Standard, true, "nothing"],
  [" \\ts ", "ostra", Standard, false, "switch typescript"],
  ["\\chat", "ostra", Standard, true, "switch text"],
  ["\\py", "ostra", Standard, true, "pass"],
  ["\\SQL", "javascript", Standard, true, "pass"],
  ["\\?", "ostra", Standard, true, "help ?"],
  ["\\?", "ostra", Terminal, true, "pass"],
  ["\\sql;", "javascript", Terminal, true, "continue ostra"],
  ["\\sql", "javascript", Terminal, false, "pass"],
])(
  "treats %j in a block of %s (mode %i, last: %s) so: %s",
  (code, language, mode, isLast, expected) => {
    const allowed = ["javascript", "typescript", "sql", "text"];
    const languages = { allowed, start: "sql", sqlDialect: "ostra" };
    const command = internalCommand(code, language, isLast, mode, languages);
    expect(Object.values(command).join(" ")).toBe(expected);
  },
);
