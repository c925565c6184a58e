import { type ReactNode, useRef, useState } from "react";
import { CheckState, deepEqualWithMatchers } from "../../base";
import { Checkbox, Dropdown, DropdownItem, Input, Label, UpDown } from "../../controls";
import { ThemeManager } from "../theme/theme-manager";
import { settingProblem } from "./setting-problem";
import { Settings } from "./settings";
import type { SettingParameters, SettingValue } from "./settings-registry";

/** A setting with its title, description and editor. Each change is written at once. */
export function SettingCell({ setting }: { setting: SettingValue }): ReactNode {
  const { defaultValue, id, title } = setting;
  const stored = Settings.get<unknown>(id);
  const isDefault = stored === undefined || deepEqualWithMatchers(stored, defaultValue);
  const former = useRef(stored);
  /** The beginning of what makes no sense can have made some, as 2000 on the way to 20000. */
  const undoTyping = () => {
    if (Settings.get(id) !== former.current) Settings.set(id, former.current);
  };

  return (
    <section
      id={id}
      className={`settingsListCell${isDefault ? "" : " nonDefault"}`}
      data-tooltip={isDefault ? undefined : "Modified"}
      onFocus={() => {
        former.current = Settings.get(id);
      }}
    >
      <Label className="settingTitle" wrap data-tooltip="inherit" caption={title} />
      <SettingEditor setting={setting} value={stored ?? defaultValue} undoTyping={undoTyping} />
    </section>
  );
}

function SettingEditor({
  setting,
  undoTyping,
  value,
}: {
  setting: SettingValue;
  value: unknown;
  undoTyping(): void;
}): ReactNode {
  const { description, id, parameters, title, valueType } = setting;
  // What makes no sense stays in the field, and the setting as it was.
  const [refused, setRefused] = useState<{ value: unknown; problem: string }>();
  const set = (newValue: unknown) => {
    const problem = settingProblem(setting, newValue);
    setRefused(problem ? { value: newValue, problem } : undefined);
    if (!problem) Settings.set(id, valueType === "number" ? Number(newValue) : newValue);
    // A step beyond the range comes as a number.
    else if (typeof newValue === "string") undoTyping();
  };
  const message = refused && (
    <Label className="settingProblem" role="alert" caption={refused.problem} />
  );
  const text = <Label className="settingDescription" wrap caption={description} />;

  switch (valueType) {
    case "string":
      return (
        <>
          {text}
          <Input
            aria-label={title}
            spellCheck={false}
            value={String(refused?.value ?? value)}
            onChange={(_event, { value: newText = "" }) => set(newText)}
          />
          {message}
        </>
      );
    case "boolean":
      return (
        <Checkbox
          checkState={value ? CheckState.Checked : CheckState.Unchecked}
          onChange={(state) => set(state === CheckState.Checked)}
        >
          {description}
        </Checkbox>
      );
    case "number": {
      const [min, max] = parameters.range ?? [1];
      return (
        <>
          {text}
          <UpDown aria-label={title} value={value as number} min={min} max={max} onChange={set} />
          {message}
        </>
      );
    }
    case "choice": {
      const choices = choicesOf(id, parameters);
      return (
        <>
          {text}
          <Dropdown
            aria-label={title}
            showDescription
            selection={String(value)}
            onSelect={(_final, selection) => set([...selection][0])}
          >
            {choices.map(([caption, choice, details]) => (
              <DropdownItem key={choice} id={choice} caption={caption} description={details} />
            ))}
          </Dropdown>
        </>
      );
    }
    default:
      return null;
  }
}

function choicesOf(id: string, { choices = [] }: SettingParameters) {
  if (!id.endsWith(".currentTheme")) return choices;
  const themes = ThemeManager.get.installedThemes;
  return [
    ["Auto", "Auto", "Pseudo theme to match the current system theme"],
    ...themes.map((name) => [name, name, "Built-in Theme"]),
  ];
}
