import type { SettingValue } from "./settings-registry";

/** Why a setting cannot have a value; nothing when it can. */
export function settingProblem(
  { id, parameters, valueType }: Pick<SettingValue, "id" | "parameters" | "valueType">,
  value: unknown,
): string | undefined {
  if (id === "editor.dbVersion") {
    return /^\d+\.\d+(\.\d+)?$/.test(String(value).trim())
      ? undefined
      : "Enter a version such as 8.0.25.";
  }
  if (valueType !== "number") return undefined;
  const [minimum, maximum] = parameters.range ?? [1, Number.MAX_SAFE_INTEGER];
  const number = Number(value);
  if (value !== "" && Number.isInteger(number) && number >= minimum && number <= maximum) {
    return undefined;
  }
  return parameters.range
    ? `Enter a whole number from ${minimum} to ${maximum}.`
    : `Enter a whole number of ${minimum} or more.`;
}
