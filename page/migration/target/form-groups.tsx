/*
 * Renders the rows of a form: a caption, a control and the errors of one setting. The rows keep no
 * value of their own. They show what formGroupValues holds for the setting, and a change goes to
 * the assistant's setFormGroupValues, unless a dropdown or number row was given a handler that
 * takes its place. The state that comes back with the next render is what the control then shows.
 */
import { type ReactNode, useLayoutEffect, useState } from "react";
import { clampValue } from "../../base";
import { Dropdown, DropdownItem, Input, Label, UpDown } from "../../controls";
import type { MigrationAssistant } from "../assistant";
import { SettingErrors } from "../plan/setting-errors";
import { isOn } from "../plan/settings";
import type { MigrationState } from "../state";
import { Markup } from "../window/markup";
import { Spinner } from "../window/step-status";
import type { Option } from "./shapes-helper";

export interface FormGroupProperties {
  assistant: MigrationAssistant;
  state: MigrationState;
  /**
   * One string does several jobs: it is the key in formGroupValues, a CSS class of the row and,
   * unless a dropdown gets its own id, the id of the control.
   */
  setting: string;
  caption: string;
  tooltip?: string;
}

/** A setting with its caption above, and what is wrong with it below. */
export function FormGroup({
  caption,
  children,
  setting,
  state,
}: Pick<FormGroupProperties, "caption" | "setting" | "state"> & {
  children: ReactNode;
}): ReactNode {
  const path = pathBelow(setting, state);
  return (
    <div className={`form-group ${setting}`}>
      <Label caption={caption} />
      {children}
      {path && <Markup className="form-element-detail" text={path} />}
      <SettingErrors setting={setting} state={state} />
    </div>
  );
}

/**
 * Only the two compartment settings have a path. For others the result is undefined, and FormGroup
 * leaves the line out, as it does for an empty path.
 */
function pathBelow(setting: string, { planStepData }: MigrationState): string | undefined {
  if (setting === "hosting.compartmentId") return planStepData.compartmentPath;
  if (setting === "hosting.networkCompartmentId") return planStepData.networkCompartmentPath;
  return undefined;
}

interface DropdownGroupProperties extends FormGroupProperties {
  id?: string;
  options: readonly Option[];
  loading?: boolean;
  disabled?: boolean;
  optional?: boolean;
  /** Stands for the setting's own value. */
  selection?: string;
  /** Stands for storing the choice. Gets an empty text when the choice was cleared. */
  onSelect?(id: string): void;
}

export function FormGroupDropdown(props: DropdownGroupProperties): ReactNode {
  const { assistant, disabled, loading, optional, options, setting, state, tooltip } = props;
  // The spinner replaces the caption, the control and the errors alike, so nothing can be picked
  // before the options are there.
  if (loading) {
    return (
      <div className={`form-group ${setting}`}>
        <Spinner size={48} />
      </div>
    );
  }

  const store = (value: string) => void assistant.setFormGroupValues({ [setting]: value });
  // A given onSelect replaces store altogether, so it has to save the choice itself. The shape
  // rows use this to write several settings at once.
  const { id = setting, onSelect = store } = props;
  return (
    <FormGroup {...props}>
      <Dropdown
        id={id}
        aria-label={props.caption}
        selection={props.selection ?? state.formGroupValues[setting]}
        optional={optional}
        disabled={disabled}
        data-tooltip={tooltip}
        onSelect={(_final, _selection, payload) => onSelect((payload as string) ?? "")}
      >
        {options.map((option) => (
          <DropdownItem key={option.id} id={option.id} payload={option.id} caption={option.label} />
        ))}
      </Dropdown>
    </FormGroup>
  );
}

/** For settings that are on or off: "1" and "0" are the ids of its options. */
export function BooleanDropdown(props: DropdownGroupProperties): ReactNode {
  // The selection is set after the spread and so wins over one that a caller passes.
  const value = props.state.formGroupValues[props.setting];
  return <FormGroupDropdown {...props} selection={isOn(value) ? "1" : "0"} />;
}

interface UpDownGroupProperties extends FormGroupProperties {
  min: number;
  max: number;
  step: number;
  placeholder: number;
  disabled?: boolean;
  onChange?(value: string): void;
}

/** A number. What goes beyond the limits becomes what the field shows: a step at once, a text once it is typed. */
export function UpDownGroup(props: UpDownGroupProperties): ReactNode {
  const { assistant, disabled, max, min, placeholder, setting, state, step, tooltip } = props;
  const store = (value: string) => void assistant.setFormGroupValues({ [setting]: value });
  const { onChange = store } = props;
  useKeptFocus();
  // An unset or empty setting counts as 0, and decimals are cut off: "2.7" shows as 2.
  const value = Math.trunc(Number(state.formGroupValues[setting] || 0));
  return (
    <FormGroup {...props}>
      <UpDown
        id={setting}
        aria-label={props.caption}
        value={value}
        min={min}
        max={max}
        step={step}
        placeholder={placeholder}
        disabled={disabled}
        data-tooltip={tooltip}
        onChange={(changed) =>
          onChange(String(typeof changed === "string" ? changed : clampValue(changed, min, max)))
        }
        onBlur={() => {
          // Typed text is stored as it is, because a number may be half typed. Leaving the field
          // corrects it: with limits of 0 and 8, a stored "12" becomes "8". A value within the
          // limits is not stored again.
          const shown = clampValue(value, min, max);
          if (shown !== value) onChange(String(shown));
        }}
      />
    </FormGroup>
  );
}

/** A number field takes the focus as it appears, and with it the arrow keys of whoever wants to scroll. */
function useKeptFocus(): void {
  // The initializer runs during the first render, before the new field is in the page, so it
  // catches the element that had the focus until then.
  const [focused] = useState(() => document.activeElement);
  // Layout effects of children run before those of their parent. A focus that the field took on
  // mounting can therefore be undone here, before the browser paints.
  useLayoutEffect(() => {
    if (focused === document.activeElement) return;
    // Blurring comes first because the earlier element may be the body, which usually can't take
    // the focus. Without it the field would keep the focus in that case.
    (document.activeElement as HTMLElement).blur();
    (focused as HTMLElement).focus({ preventScroll: true });
  }, [focused]);
}

export function TextGroup(props: FormGroupProperties & { password?: boolean }): ReactNode {
  // Each change is stored at once, and one that comes without a value is stored as an empty text.
  const { assistant, password, setting, state, tooltip } = props;
  return (
    <FormGroup {...props}>
      <Input
        id={setting}
        aria-label={props.caption}
        value={state.formGroupValues[setting] ?? ""}
        password={password}
        spellCheck={false}
        data-tooltip={tooltip}
        onChange={(_event, { value = "" }) =>
          void assistant.setFormGroupValues({ [setting]: value })
        }
      />
    </FormGroup>
  );
}
