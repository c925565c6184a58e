const dateAndTime =
  /^(?:(\d{4})(?:-(\d\d)-(\d\d))?)?[ T]?(?:(-?\d+):(\d\d)(?::(\d\d)(?:\.\d+)?)?)?/;

/** The parts that a format can name. */
const partNames = /yyyy|YYYY|MM|dd|DD|HH|mm|ss/g;

/**
 * Writes the parts of a date or time that the format names, e.g. "HH:mm:ss". Without a format, or
 * when a part is missing, the value stays as the server wrote it.
 */
export function formatDateText(value: unknown, format?: string): string {
  const text = value instanceof Date ? localText(value) : String(value ?? "");
  const [, year, month, day, hour, minute, second = minute && "00"] = dateAndTime.exec(text) ?? [];
  const parts: Record<string, string | undefined> = {
    yyyy: year,
    YYYY: year,
    MM: month,
    dd: day,
    DD: day,
    HH: hour,
    mm: minute,
    ss: second,
  };
  const names = format?.match(partNames) ?? [];
  return format && names.every((name) => parts[name] !== undefined)
    ? format.replace(partNames, (name) => parts[name]!)
    : text;
}

function localText(date: Date): string {
  const local = new Date(date.getTime() - date.getTimezoneOffset() * 60_000);
  return local.toISOString().slice(0, 19).replace("T", " ");
}
