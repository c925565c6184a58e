import { expect, it } from "vitest";
import { settingProblem } from "./setting-problem";
import { resolveSettingCategory } from "./settings-registry";
import "./settings-table";

const setting = (path: string) => {
  const [key, { values }] = resolveSettingCategory(path);
  return values.find((value) => value.key === key)!;
};

it.each([
  ["workers.minWorkerCount", -3, "Enter a whole number of 1 or more."],
  ["editor.wordWrapColumn", 1.5, "Enter a whole number of 1 or more."],
  ["editor.wordWrapColumn", 100, undefined],
  ["editor.reformatter.indentWidth", 17, "Enter a whole number from 1 to 16."],
  ["general.autoLogoutTimeout", 0, undefined],
  ["editor.dbVersion", "banana", "Enter a version such as 8.0.25."],
  ["editor.dbVersion", "9.5.0", undefined],
  ["editor.sqlMode", "", undefined],
])("%s = %s: %s", (path, value, problem) => {
  expect(settingProblem(setting(path), value)).toBe(problem);
});
