import type { ReactNode } from "react";
import { CheckState } from "../../base";
import { Button, Checkbox, Dropdown, DropdownItem, Input } from "../../controls";
import {
  type BackupScheduleDraft,
  cleanNumber,
  frequencies,
  maxScheduleInterval,
} from "./schedules";

const weekDayNames = ["Sun", "Mon", "Tue", "Wed", "Thu", "Fri", "Sat"];

interface ScheduleTimeInputProperties {
  caption: string;
  schedule: BackupScheduleDraft;
  onChange(part: Partial<BackupScheduleDraft>): void;
}

/** A schedule as a sentence to fill in. */
export function ScheduleTimeInput(properties: ScheduleTimeInputProperties): ReactNode {
  const { caption, onChange, schedule } = properties;
  const { enabled, frequency, monthDays, weekDays } = schedule;
  const number = (field: "interval" | "hour" | "minute", least: number, most: number) => (
    <Input
      className="scheduleNumber"
      aria-label={`${caption}: ${field}`}
      data-tooltip={`Accepted values for ${field}: ${least}–${most}`}
      spellCheck={false}
      disabled={!enabled}
      value={schedule[field]}
      onChange={(_event, { value = "" }) =>
        onChange({ [field]: cleanNumber(value, least, most, true) })
      }
      onBlur={() => onChange({ [field]: cleanNumber(schedule[field], least, most) })}
    />
  );
  const time = (
    <>
      at {number("hour", 0, 23)} : {number("minute", 0, 59)}
    </>
  );
  return (
    <fieldset className="scheduleInput">
      <Checkbox
        caption={caption}
        checkState={enabled ? CheckState.Checked : CheckState.Unchecked}
        onChange={(state) => onChange({ enabled: state === CheckState.Checked })}
      />
      <div className="sentence">
        every {number("interval", 1, maxScheduleInterval(frequency))}
        <Dropdown
          aria-label={`${caption}: frequency`}
          selection={frequency}
          disabled={!enabled}
          onSelect={(_final, [chosen]) => chosen && onChange({ frequency: chosen })}
        >
          {Object.entries(frequencies).map(([id, name]) => (
            <DropdownItem key={id} id={id} caption={name} />
          ))}
        </Dropdown>
        {frequency === "0" && <>at minute {number("minute", 0, 59)}</>}
        {frequency === "1" && time}
        {frequency === "2" && (
          <>
            on
            <div className="weekDays">
              {weekDayNames.map((name, index) => (
                <Checkbox
                  key={name}
                  caption={name}
                  disabled={!enabled}
                  checkState={weekDays[index] ? CheckState.Checked : CheckState.Unchecked}
                  onChange={(state) =>
                    onChange({
                      weekDays: weekDayNames.map((_, day) =>
                        day === index ? state === CheckState.Checked : weekDays[day] === true,
                      ),
                    })
                  }
                />
              ))}
            </div>
            {time}
          </>
        )}
        {frequency === "3" && (
          <>
            on days
            <MonthDayPicker
              selectedDays={monthDays}
              disabled={!enabled}
              onChange={(days) => onChange({ monthDays: days })}
            />
            {time}
          </>
        )}
      </div>
    </fieldset>
  );
}

interface MonthDayPickerProperties {
  selectedDays: readonly number[];
  disabled: boolean;
  onChange(days: number[]): void;
}

function MonthDayPicker(properties: MonthDayPickerProperties): ReactNode {
  const { disabled, onChange, selectedDays } = properties;
  const toggle = (day: number) => {
    const days = selectedDays.includes(day)
      ? selectedDays.filter((other) => other !== day)
      : [...selectedDays, day];
    const isDay = (each: number) => Number.isInteger(each) && each >= 1 && each <= 31;
    onChange([...new Set(days.filter(isDay))].sort((a, b) => a - b));
  };
  return (
    <div className="monthDays" role="group" aria-label="Days of month">
      {Array.from({ length: 31 }, (_, index) => index + 1).map((day) => (
        <Button
          key={day}
          appearance="flat"
          caption={String(day)}
          aria-label={`Day ${day}`}
          toggled={selectedDays.includes(day)}
          disabled={disabled}
          onClick={() => toggle(day)}
        />
      ))}
    </div>
  );
}
