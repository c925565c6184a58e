import { nearestWhole } from "./decimal";
import { ownZone, zoneOffset } from "./time-zone";

/** A point in time or a length of time, in the parts that people write. */
export interface Moment {
  year: number;
  month: number;
  day: number;
  hour: number;
  minute: number;
  second: number;
  micro: number;
  /** False for a bare date. */
  hasTime: boolean;
  /** The clock has gone back and shows this for the second time. */
  isAgain?: boolean;
}

const pad = (value: number, length = 2) => String(value).padStart(length, "0");

/** A time as the clocks of a zone show it, with six digits behind the second. */
export function clockText(time: Date, zone = ownZone): string {
  const offset = zoneOffset(zone, time.getTime()) ?? 0;
  const local = new Date(time.getTime() + offset * 60_000).toISOString();
  return `${local.slice(0, 10)} ${local.slice(11, 23)}000`;
}

/** The time in Greenwich without a fraction, as definitions and the sample's rows keep it. */
export function utcText(time = new Date()): string {
  return clockText(time, "Z").slice(0, 19);
}

/** The moment that `utcText` has written down. */
export const timeOf = (utc: string) => new Date(`${utc.replace(" ", "T")}Z`);

/** The same as the clocks of a zone have shown it. */
export const localText = (utc: string, zone = ownZone) => clockText(timeOf(utc), zone).slice(0, 19);

/**
 * Reads dates as the server does: any punctuation between the parts, or none at all. With
 * `incomplete` the month or the day may be 0. What names its own zone is told by the clocks of `here`.
 */
export function parseMoment(value: unknown, incomplete = false, here = ownZone): Moment | null {
  if (value === null || value === undefined || typeof value === "boolean") return null;
  const text = String(value).trim();
  const parted =
    /^(\d{1,4})[^\dT ](\d{1,2})[^\dT ](\d{1,2})(?:[T ]+(\d{1,2})(?:[^\d](\d{1,2})(?:[^\d](\d{1,2})(?:\.(\d{0,9}))?)?)?)?(Z|[+-]\d\d:\d\d)?$/.exec(
      text,
    );
  const packed = parted
    ? null
    : /^(\d{4}|\d{2})(\d{2})(\d{2})(?:(\d{2})(\d{2})(\d{2}))?(?:\.(\d+))?$/.exec(text);
  const match = parted ?? packed;
  if (!match) return null;
  const [, years, month, day, hour, minute, second, fraction, zone] = match;
  const moment: Moment = {
    year: years.length <= 2 ? Number(years) + (Number(years) < 70 ? 2000 : 1900) : Number(years),
    month: Number(month),
    day: Number(day),
    hour: Number(hour ?? 0),
    minute: Number(minute ?? 0),
    second: Number(second ?? 0),
    micro: fraction ? Number(fraction.slice(0, 6).padEnd(6, "0")) : 0,
    hasTime: hour !== undefined,
    isAgain: text[13] === again,
  };
  const isZero = moment.month === 0 && moment.day === 0 && (incomplete || moment.year === 0);
  const first = incomplete ? 0 : 1;
  const valid =
    isZero ||
    (moment.month >= first &&
      moment.month <= 12 &&
      moment.day >= first &&
      moment.day <= daysIn(moment.year, moment.month || 1));
  if (!valid || moment.hour > 23 || moment.minute > 59 || moment.second > 59) return null;
  return zone && !isZero ? inZone(moment, zone, here) : moment;
}

/** The same point in time on the clocks of another zone; null when one of them is unknown. */
export function inZone(moment: Moment, from: string, to: string): Moment | null {
  const utc = utcMicros(moment, from);
  return utc === null ? null : zoneMoment(utc, to);
}

/** What the clocks of a zone show at a number of microseconds since 1970. */
export function zoneMoment(utc: bigint, zone: string): Moment | null {
  const offsetAt = (micros: bigint) => zoneOffset(zone, Number(micros / 1000n));
  const offset = offsetAt(utc);
  if (offset === undefined) return null;
  const moment = withinYears(fromMicros(utc + BigInt(offset) * unitMicros.MINUTE, true));
  const before = offsetAt(utc - unitMicros.DAY)!;
  const isAgain =
    before > offset && offsetAt(utc - BigInt(before - offset) * unitMicros.MINUTE) === before;
  return moment && isAgain ? { ...moment, isAgain } : moment;
}

/**
 * Microseconds since 1970 when the clocks of a zone show a moment: for the first time where they go
 * back and nothing else is said, and as if they had not gone ahead where they leave it out.
 */
export function utcMicros(moment: Moment, zone: string): bigint | null {
  const clock = toMicros(moment);
  const offsetAt = (micros: bigint) => zoneOffset(zone, Number(micros / 1000n));
  const [before, after] = [offsetAt(clock - unitMicros.DAY), offsetAt(clock + unitMicros.DAY)];
  if (before === undefined || after === undefined) return null;
  const [first, last] = [before, after].map((offset) => clock - BigInt(offset) * unitMicros.MINUTE);
  const isLast = moment.isAgain || offsetAt(first) !== before;
  return isLast && offsetAt(last) === after ? last : first;
}

/**
 * Stands behind the hour of a TIMESTAMP that the clock shows for the second time. So it sorts behind the
 * first time, and no two moments are written alike.
 */
export const again = ";";

/** How columns of a type hold a moment. */
export const formatOf = (type: string) => (type === "timestamp" ? formatStamp : formatMoment);

function formatStamp(moment: Moment, digits?: number): string {
  const text = formatMoment(moment, digits);
  return moment.isAgain ? text.slice(0, 13) + again + text.slice(14) : text;
}

/** Leaves so many of the six digits behind the second. */
export const cutClock = (text: string, digits: number) =>
  text.slice(0, digits > 0 ? 20 + digits : 19);

/** A TIMESTAMP on the clock of another zone, with as many digits. */
export function movedStamp(text: string, from: string, to: string): string {
  const moment = from === to ? null : parseMoment(text);
  const moved = moment?.month ? inZone(moment, from, to) : null;
  return moved ? formatStamp(moved, Math.max(0, text.length - 20)) : text;
}

const monthLengths = [31, 28, 31, 30, 31, 30, 31, 31, 30, 31, 30, 31];

export function daysIn(year: number, month: number): number {
  const isLeap = year % 4 === 0 && (year % 100 !== 0 || year % 400 === 0);
  return month === 2 && isLeap ? 29 : monthLengths[month - 1];
}

export function formatDate({ year, month, day }: Moment): string {
  return `${pad(year, 4)}-${pad(month)}-${pad(day)}`;
}

function formatFraction(micro: number, digits: number): string {
  return digits > 0 ? `.${pad(micro, 6).slice(0, digits)}` : "";
}

export function formatClock({ hour, minute, second, micro }: Moment, digits: number): string {
  return `${pad(hour)}:${pad(minute)}:${pad(second)}${formatFraction(micro, digits)}`;
}

export function formatMoment(moment: Moment, digits = moment.micro ? 6 : 0): string {
  return `${formatDate(moment)} ${formatClock(moment, digits)}`;
}

/** Cuts a moment to the digits that a column keeps, rounding as the server does. */
export function roundMoment(moment: Moment, digits: number): Moment | null {
  const unit = 10 ** (6 - digits);
  const micro = Math.round(moment.micro / unit) * unit;
  return micro < 1_000_000
    ? { ...moment, micro }
    : withinYears({
        ...moment,
        ...fromMicros(toMicros(moment) + BigInt(micro - moment.micro), true),
      });
}

/** The moment, unless it lies beyond the years that dates can name. */
export const withinYears = (moment: Moment) =>
  moment.year >= 0 && moment.year <= 9999 ? moment : null;

/** Milliseconds from 1970 to the day. */
const midnightOf = ({ year, month, day }: Moment) =>
  new Date(0).setUTCFullYear(year, month - 1, day);

/** Microseconds since 1970 on the moment's own clock. */
export function toMicros(moment: Moment): bigint {
  const seconds = (moment.hour * 60 + moment.minute) * 60 + moment.second;
  return BigInt(midnightOf(moment) + seconds * 1000) * 1000n + BigInt(moment.micro);
}

export function fromMicros(micros: bigint, hasTime: boolean): Moment {
  const rest = ((micros % 1_000_000n) + 1_000_000n) % 1_000_000n;
  const date = new Date(Number((micros - rest) / 1000n));
  return {
    year: date.getUTCFullYear(),
    month: date.getUTCMonth() + 1,
    day: date.getUTCDate(),
    hour: date.getUTCHours(),
    minute: date.getUTCMinutes(),
    second: date.getUTCSeconds(),
    micro: Number(rest),
    hasTime,
  };
}

/** Days since the year 0, as TO_DAYS counts them. */
export function dayNumber(moment: Moment): number {
  // The server's year 0 has no leap day.
  const isBeforeLeapDay = moment.year === 0 && moment.month < 3;
  return midnightOf(moment) / 86_400_000 + 719_528 + (isBeforeLeapDay ? 1 : 0);
}

/** Reads a length of time, "[-][days ]hours:minutes:seconds.fraction", in microseconds. */
export function parseDuration(value: unknown, here = ownZone): bigint | null {
  if (value === null || value === undefined) return null;
  const text = String(value).trim();
  const parted = /^(-)?(?:(\d+) )?(\d+):(\d{1,2})(?::(\d{1,2})(?:\.(\d*))?)?$/.exec(text);
  if (parted) {
    const [, sign, days, hours, minutes, seconds, fraction] = parted;
    return signed(
      sign,
      Number(days ?? 0) * 24 + Number(hours),
      Number(minutes),
      Number(seconds ?? 0),
      fraction,
    );
  }
  const packed = /^(-)?(\d+)(?:\.(\d*))?$/.exec(text);
  if (packed) {
    const digits = packed[2].padStart(6, "0");
    const [hours, minutes, seconds] = [digits.slice(0, -4), digits.slice(-4, -2), digits.slice(-2)];
    return signed(packed[1], Number(hours), Number(minutes), Number(seconds), packed[3]);
  }
  const moment = parseMoment(text, false, here);
  return moment && signed("", moment.hour, moment.minute, moment.second, pad(moment.micro, 6));
}

function signed(
  sign: string | undefined,
  hours: number,
  minutes: number,
  seconds: number,
  fraction = "",
): bigint | null {
  if (minutes > 59 || seconds > 59) return null;
  const whole = BigInt(hours * 3600 + minutes * 60 + seconds) * 1_000_000n;
  const micros = whole + BigInt(fraction.slice(0, 6).padEnd(6, "0"));
  return sign ? -micros : micros;
}

/** 838:59:59, as far as a TIME goes. */
export const longestDuration = 3_020_399_000_000n;

/** Longer times than a TIME can hold end where it does. */
export function formatDuration(micros: bigint, digits = micros % 1_000_000n ? 6 : 0): string {
  const given = micros < 0n ? -micros : micros;
  const size = given > longestDuration ? longestDuration : given;
  const seconds = Number(size / 1_000_000n);
  const clock = `${pad(Math.floor(seconds / 3600))}:${pad(Math.floor(seconds / 60) % 60)}:${pad(seconds % 60)}`;
  return `${micros < 0n ? "-" : ""}${clock}${formatFraction(Number(size % 1_000_000n), digits)}`;
}

const unitMicros: Record<string, bigint> = {
  MICROSECOND: 1n,
  SECOND: 1_000_000n,
  MINUTE: 60_000_000n,
  HOUR: 3_600_000_000n,
  DAY: 86_400_000_000n,
  WEEK: 604_800_000_000n,
};

export interface Interval {
  months: number;
  micros: bigint;
  /** Whether a bare date needs a time after adding it. */
  hasTime: boolean;
}

/** Reads the amount of an INTERVAL: a number, or parts such as '1:30' for MINUTE_SECOND. */
export function parseInterval(amount: unknown, unit: string): Interval | null {
  if (amount === null || amount === undefined) return null;
  const hasTime = !["DAY", "WEEK", "MONTH", "QUARTER", "YEAR", "YEAR_MONTH"].includes(unit);
  const single = Number.parseFloat(String(amount)) || 0;
  const monthsOf: Record<string, number> = { MONTH: 1, QUARTER: 3, YEAR: 12 };
  const whole = nearestWhole(single);
  if (monthsOf[unit]) return { months: Number(whole) * monthsOf[unit], micros: 0n, hasTime };
  if (unitMicros[unit]) {
    // Only seconds keep their fraction; other units are rounded.
    const micros = unit === "SECOND" ? BigInt(Math.round(single * 1e6)) : whole * unitMicros[unit];
    return { months: 0, micros, hasTime };
  }
  const text = String(amount).trim();
  const sign = text.startsWith("-") ? -1n : 1n;
  const numbers = text.match(/\d+/g) ?? [];
  if (unit === "YEAR_MONTH") {
    const [years, months] = numbers.length > 1 ? numbers : ["0", numbers[0] ?? "0"];
    return { months: Number(sign) * (Number(years) * 12 + Number(months)), micros: 0n, hasTime };
  }
  const order = ["DAY", "HOUR", "MINUTE", "SECOND", "MICROSECOND"];
  const [first, last] = unit.split("_").map((name) => order.indexOf(name));
  const units = order.slice(first, last + 1);
  const used = units.slice(Math.max(0, units.length - numbers.length));
  const micros = used.reduce((sum, name, index) => {
    const digits = name === "MICROSECOND" ? numbers[index].padEnd(6, "0") : numbers[index];
    return sum + BigInt(digits) * unitMicros[name];
  }, 0n);
  return { months: 0, micros: sign * micros, hasTime };
}

export function addInterval(
  moment: Moment,
  { months, micros, hasTime }: Interval,
  sign = 1,
): Moment | null {
  const total = moment.year * 12 + moment.month - 1 + sign * months;
  const year = Math.floor(total / 12);
  const month = (total % 12) + 1;
  if (year < 0 || year > 9999) return null;
  const moved = { ...moment, year, month, day: Math.min(moment.day, daysIn(year, month)) };
  return withinYears(
    fromMicros(toMicros(moved) + BigInt(sign) * micros, moment.hasTime || hasTime),
  );
}
