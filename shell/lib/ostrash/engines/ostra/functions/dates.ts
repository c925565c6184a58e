import { serverError } from "../errors";
import { isTemporal, temporalText } from "../pieces/comparisons";
import { decimalType, type Piece, quoteText, type Translation, types } from "../pieces/translation";
import { type ColumnType, familyOf, type Value } from "../types/column-type";
import { packed, readDecimal } from "../types/decimal";
import { asText } from "../types/store";
import {
  addInterval,
  clockText,
  cutClock,
  dayNumber,
  daysIn,
  formatClock,
  formatDate,
  formatDuration,
  formatMoment,
  fromMicros,
  inZone,
  longestDuration,
  type Moment,
  movedStamp,
  parseDuration,
  parseInterval,
  parseMoment,
  timeOf,
  toMicros,
  utcMicros,
  withinYears,
  zoneMoment,
} from "../types/temporal";
import type { FunctionTable, ServerFunction } from "./function-table";

const { bigint, text, date, datetime, time } = types;

/** A part of a date, or NULL when there is no date. */
const part = (read: (moment: Moment) => Value, type: ColumnType = bigint): ServerFunction => ({
  takes: "date",
  type,
  run: ([value]) => {
    const moment = parseMoment(value);
    return moment && read(moment);
  },
});

/** A number of a date, which is 0 where the date leaves it open. */
const numberOf = (read: (moment: Moment) => number): ServerFunction => ({
  takes: "date",
  type: bigint,
  run: ([value]) => {
    const moment = parseMoment(value, true);
    return moment && read(moment);
  },
});

/** The same, which SQLite itself cuts out of a column: there it always has its place. */
const placed = (
  name: string,
  from: number,
  length: number,
  known: ServerFunction,
): ServerFunction => ({
  ...known,
  sql([value], t, [{ column, type }]) {
    const isPlaced = column && isTemporal(type) && familyOf(type!) !== "time";
    if (!isPlaced) return t.call(name, value);
    const cut = `substr(${value}, ${from}, ${length})`;
    return known.type === date ? cut : `CAST(${cut} AS INTEGER)`;
  },
});

/** What only a whole date has. */
const dated = (read: (moment: Moment) => Value, type?: ColumnType): ServerFunction =>
  part((moment) => (moment.month > 0 ? read(moment) : null), type);

const clockPart = (read: (seconds: number, micros: number) => number): ServerFunction => ({
  takes: "moment",
  type: bigint,
  run: ([value]) => {
    const micros = parseDuration(value);
    if (micros === null) return null;
    const size = micros < 0n ? -micros : micros;
    return read(Number(size / 1_000_000n), Number(size % 1_000_000n));
  },
});

/** How many digits a value can have behind its second, or a number of seconds behind its point. */
function secondDigits({ type, constant, fraction }: Piece): number {
  if (constant !== undefined) return /\.(\d{1,6})\d*$/.exec(asText(constant))?.[1].length ?? 0;
  const family = type && familyOf(type);
  if (family === "decimal") return Math.min(6, fraction ?? type?.scale ?? 0);
  if (family === "float" || family === "text" || family === "json") return 6;
  return isTemporal(type) ? (type?.length ?? 0) : 0;
}

const precise = (type: ColumnType, digits: number): ColumnType => ({
  ...type,
  length: digits || undefined,
});

const mostDigits = (pieces: Piece[]) => Math.max(...pieces.map(secondDigits));

/** A time with as many digits behind the second as the arguments have, from one of them on. */
const preciseTime = (
  name: string,
  known: Omit<ServerFunction, "type" | "sql">,
  from = 0,
): ServerFunction => ({
  ...known,
  type: (pieces) => precise(time, mostDigits(pieces.slice(from))),
  sql: (args, t, pieces) => t.call(name, ...args, String(mostDigits(pieces.slice(from)))),
});

/** The statement's own time, so that it stays the same from the first row to the last. */
const clock = (from: number, type: ColumnType, utc = false): ServerFunction => ({
  count: [0, 1],
  type: ([digits]) => precise(type, Number(digits?.constant ?? 0)),
  sql: ([digits = "0"], t) => {
    if (Number(digits) > 6) throw serverError("tooPrecise", digits, "now", 6);
    if (t.isForLater) return t.call("now_at_run", utc ? "1" : "0", String(from), digits);
    return quoteText(cutNow(utc ? t.around.utcNow : t.around.now, from, Number(digits)));
  },
});

/** `now` has six digits behind the second; `from` is 0 for a date and time, 11 for the time alone. */
function cutNow(now: string, from: number, digits: number): string {
  return from < 0 ? now.slice(0, 10) : cutClock(now, digits).slice(from);
}

/** 838:59:59 in seconds, as far as a TIME goes. */
const longestTime = Number(longestDuration / 1_000_000n);

const dayOfWeek = (moment: Moment) => (dayNumber(moment) + 6) % 7;

function dayOfYear(moment: Moment): number {
  return dayNumber(moment) - dayNumber({ ...moment, month: 1, day: 1 }) + 1;
}

/** The week by the server's eight ways of counting, with the year that it belongs to. */
function weekOf(moment: Moment, mode: number): { week: number; year: number } {
  const mondayFirst = (mode & 1) === 1;
  const fromOne = (mode & 2) === 2;
  const fullWeek = mondayFirst ? (mode & 4) === 4 : (mode & 4) === 0;
  const startOf = (year: number) => {
    const first = { ...moment, year, month: 1, day: 1 };
    const offset = (dayOfWeek(first) + (mondayFirst ? 6 : 0)) % 7;
    const start = dayNumber(first) - offset;
    return (fullWeek ? offset === 0 : offset <= 3) ? start : start + 7;
  };
  let year = moment.year;
  if (fromOne && dayNumber(moment) >= startOf(year + 1)) {
    year++;
  }
  if (dayNumber(moment) < startOf(year)) {
    if (!fromOne) return { week: 0, year };
    year--;
  }
  return { week: Math.floor((dayNumber(moment) - startOf(year)) / 7) + 1, year };
}

const months =
  "January February March April May June July August September October November December".split(
    " ",
  );
const weekdays = "Sunday Monday Tuesday Wednesday Thursday Friday Saturday".split(" ");
const two = (value: number) => String(value).padStart(2, "0");
const six = (value: number) => String(value).padStart(6, "0");

function ordinal(day: number): string {
  const ending =
    day % 100 >= 11 && day % 100 <= 13 ? "th" : ({ 1: "st", 2: "nd", 3: "rd" }[day % 10] ?? "th");
  return `${day}${ending}`;
}

const formats: Record<string, (moment: Moment) => string | number> = {
  a: (m) => weekdays[dayOfWeek(m)].slice(0, 3),
  b: (m) => months[m.month - 1]?.slice(0, 3) ?? "",
  c: (m) => m.month,
  D: (m) => ordinal(m.day),
  d: (m) => two(m.day),
  e: (m) => m.day,
  f: (m) => String(m.micro).padStart(6, "0"),
  H: (m) => two(m.hour),
  h: (m) => two(m.hour % 12 || 12),
  I: (m) => two(m.hour % 12 || 12),
  i: (m) => two(m.minute),
  j: (m) => String(dayOfYear(m)).padStart(3, "0"),
  k: (m) => m.hour,
  l: (m) => m.hour % 12 || 12,
  M: (m) => months[m.month - 1] ?? "",
  m: (m) => two(m.month),
  p: (m) => (m.hour < 12 ? "AM" : "PM"),
  r: (m) =>
    `${two(m.hour % 12 || 12)}:${two(m.minute)}:${two(m.second)} ${m.hour < 12 ? "AM" : "PM"}`,
  S: (m) => two(m.second),
  s: (m) => two(m.second),
  T: (m) => formatClock(m, 0),
  U: (m) => two(weekOf(m, 0).week),
  u: (m) => two(weekOf(m, 1).week),
  V: (m) => two(weekOf(m, 2).week),
  v: (m) => two(weekOf(m, 3).week),
  W: (m) => weekdays[dayOfWeek(m)],
  w: (m) => dayOfWeek(m),
  X: (m) => weekOf(m, 2).year,
  x: (m) => weekOf(m, 3).year,
  Y: (m) => String(m.year).padStart(4, "0"),
  y: (m) => two(m.year % 100),
};

function format(moment: Moment, pattern: string): string | null {
  // A date without a day has no place in the week or the year.
  if (moment.day === 0 && /%[aDjUuVvWwXx]/.test(pattern)) return null;
  return pattern.replace(/%(.)/gs, (_, letter) => String(formats[letter]?.(moment) ?? letter));
}

/** What a pattern may find beside the parts of a moment. */
interface FoundParts extends Moment {
  afternoon?: boolean;
  dayOfYear?: number;
  /** The week, and by which mode it is counted. */
  week?: number;
  weekMode?: number;
  weekday?: number;
}

/** Reads a text by a pattern of DATE_FORMAT; nothing comes of letters that it cannot read. */
function readByPattern(source: string, pattern: string): string | null {
  const found: FoundParts = {
    year: 0,
    month: 0,
    day: 0,
    hour: 0,
    minute: 0,
    second: 0,
    micro: 0,
    hasTime: false,
  };
  let rest = source;
  const number = (length: number, from = 0, to = 9999) => {
    const digits = new RegExp(`^\\d{1,${length}}`).exec(rest)?.[0] ?? "";
    rest = rest.slice(digits.length);
    const value = digits === "" ? Number.NaN : Number(digits);
    return value >= from && value <= to ? value : Number.NaN;
  };
  const year = (length: number) => {
    const before = rest.length;
    const value = number(length);
    const isShort = before - rest.length <= 2;
    return isShort ? value + (value < 70 ? 2000 : 1900) : value;
  };
  const name = (names: string[], length?: number) => {
    const index = names.findIndex((one) =>
      rest.toLowerCase().startsWith(one.slice(0, length).toLowerCase()),
    );
    rest = rest.slice(names[index]?.slice(0, length).length ?? 0);
    return index < 0 ? Number.NaN : index;
  };
  const week = (mode: number) => () => {
    found.week = number(2, 0, 53);
    found.weekMode = mode;
  };
  const readers: Record<string, () => void> = {
    Y: () => (found.year = year(4)),
    y: () => (found.year = year(2)),
    X: () => (found.year = year(4)),
    x: () => (found.year = year(4)),
    m: () => (found.month = number(2, 0, 12)),
    d: () => (found.day = number(2, 0, 31)),
    D: () => {
      found.day = number(2, 0, 31);
      rest = rest.slice(2);
    },
    j: () => (found.dayOfYear = number(3, 1, 366)),
    H: () => (found.hour = number(2, 0, 23)),
    h: () => {
      found.hour = number(2, 1, 12) % 12;
      found.afternoon ??= false;
    },
    i: () => (found.minute = number(2, 0, 59)),
    s: () => (found.second = number(2, 0, 59)),
    f: () => {
      const digits = /^\d{1,6}/.exec(rest)?.[0] ?? "";
      found.micro = digits === "" ? Number.NaN : Number(digits.padEnd(6, "0"));
      rest = rest.slice(digits.length);
    },
    M: () => (found.month = name(months) + 1),
    b: () => (found.month = name(months, 3) + 1),
    p: () => {
      // Hours of a whole day are neither AM nor PM.
      const half = found.afternoon === undefined ? Number.NaN : name(["AM", "PM"]);
      if (Number.isNaN(half)) found.hour = half;
      found.afternoon = half === 1;
    },
    W: () => (found.weekday = name(weekdays)),
    a: () => (found.weekday = name(weekdays, 3)),
    w: () => (found.weekday = number(1, 0, 6)),
    U: week(0),
    u: week(1),
    V: week(2),
    v: week(3),
  };
  const synonyms: Record<string, string> = { c: "m", e: "d", k: "H", l: "h", I: "h", S: "s" };
  const letters = pattern.replace(/%T/g, "%H:%i:%s").replace(/%r/g, "%h:%i:%s %p");
  let hasDate = false;
  for (const [piece, letter] of letters.matchAll(/%(.)|\s+|[^%\s]/gs)) {
    if (letter && letter !== "%") {
      const key = synonyms[letter] ?? letter;
      rest = rest.trimStart();
      if (!readers[key]) return null;
      const isClock = "Hhisfp".includes(key);
      // A text may end early, as a date without its time does.
      if (rest || !isClock) readers[key]();
      if (isClock) {
        found.hasTime = true;
      } else {
        hasDate = true;
      }
    } else if (/^\s/.test(piece)) {
      rest = rest.trimStart();
    } else if (rest.startsWith(piece[0])) {
      rest = rest.slice(1);
    } else if (rest) {
      return null;
    }
  }
  if (Object.values(found).some(Number.isNaN)) return null;
  if (found.afternoon) {
    found.hour += 12;
  }
  if (!hasDate) return found.hasTime ? formatClock(found, found.micro ? 6 : 0) : null;
  const moment = parseMoment(formatMoment({ ...found, ...dayFound(found) }));
  return moment?.month ? shown({ ...moment, hasTime: found.hasTime }) : null;
}

/** The month and day that a number in the year or a weekday of a week leads to. */
function dayFound({ year, dayOfYear: day, week, weekMode = 0, weekday }: FoundParts) {
  const first = { ...fromMicros(0n, false), year };
  const days = (count: number) => {
    const moment = fromMicros(toMicros(first) + BigInt(count) * 86_400_000_000n, false);
    return { year: moment.year, month: moment.month, day: moment.day };
  };
  if (day !== undefined) return days(day - 1);
  if (week === undefined) return {};
  // Weeks around the new year belong to either of two.
  for (let count = -7; weekday !== undefined && count < 373; count++) {
    const one = { ...first, ...days(count) };
    const place = weekOf(one, weekMode);
    if (place.year === year && place.week === week && dayOfWeek(one) === weekday) {
      return days(count);
    }
  }
  return { month: 0, day: 0 };
}

/** NULL alone has no type. In subtotals it stands for a date that they sum up over. */
const isNull = ({ constant, type }: Piece) => constant === null && !type;

/** A date stays one when whole days are added, and what could be either of two stays a text. */
function movedType(piece: Piece, unit: string, amount: Piece): ColumnType | undefined {
  const { type } = piece;
  if (isNull(piece)) return undefined;
  const family = type && familyOf(type);
  const ofAmount = /MICROSECOND'$/.test(unit)
    ? 6
    : /\bSECOND'$/.test(unit)
      ? secondDigits(amount)
      : 0;
  const length = Math.max(ofAmount, secondDigits(piece)) || undefined;
  if (family === "time") return { ...time, length };
  const isDayUnit = /\b(DAY|WEEK|MONTH|QUARTER|YEAR|YEAR_MONTH)'$/.test(
    unit.replace("SQL_TSI_", ""),
  );
  if (family === "date") return isDayUnit ? date : { ...datetime, length };
  return family === "datetime" ? { ...datetime, length } : text;
}

/** The digits behind the second of a moved value; a text shows those that it has. */
const movedDigits = (type?: ColumnType) =>
  isTemporal(type) && type?.name !== "date" ? [String(type?.length ?? 0)] : [];

/** The amount and its unit; ADDDATE also takes a bare number of days. */
const withUnit = (interval: string) =>
  /, '[A-Z_]+'$/.test(interval) ? interval : `${interval}, 'DAY'`;

/** DATE_ADD and its like: the interval comes as its amount and its unit. */
const adding = (sign: 1 | -1): ServerFunction => ({
  count: [2],
  takes: ["date", "any"],
  type: ([value, interval]) => movedType(value, withUnit(interval.sql), interval),
  sql([value, interval], t, [piece, amount]) {
    const digits = movedDigits(movedType(piece, withUnit(interval), amount));
    return t.call("add_interval", value, withUnit(interval), String(sign), ...digits);
  },
});

/** What has a time of day keeps its type, and what could be either of two stays a text. */
function movedClock(name: string, sign: bigint): ServerFunction {
  const typeOf = (pieces: Piece[]) => {
    if (isNull(pieces[0])) return undefined;
    const family = pieces[0].type && familyOf(pieces[0].type);
    if (family !== "datetime" && family !== "time") return text;
    return precise(types[family], mostDigits(pieces));
  };
  return {
    count: [2],
    type: typeOf,
    takes: "moment",
    sql: (args, t, pieces) => t.call(name, ...args, ...movedDigits(typeOf(pieces))),
    run: ([value, length, digits]) => addTime(value, length, sign, digits as number | undefined),
  };
}

const shown = (moment: Moment | null, digits?: number): string | null =>
  moment && (moment.hasTime ? formatMoment(moment, digits) : formatDate(moment));

function difference(unit: string, from: Moment, to: Moment): number {
  const monthUnits: Record<string, number> = { MONTH: 1, QUARTER: 3, YEAR: 12 };
  const micros = toMicros(to) - toMicros(from);
  if (monthUnits[unit]) {
    const [early, late] = micros < 0n ? [to, from] : [from, to];
    const rest =
      toMicros({ ...late, year: 2000, month: 1 }) - toMicros({ ...early, year: 2000, month: 1 });
    const count = (late.year - early.year) * 12 + late.month - early.month - (rest < 0n ? 1 : 0);
    return Math.trunc(count / monthUnits[unit]) * (micros < 0n ? -1 : 1);
  }
  const size = parseInterval(1, unit)!.micros;
  return Number(micros / size);
}

/** Asks for the server's own clock, not the session's. */
const ownClock = (t: Translation) => (t.lasting ? ["1"] : []);

export const dateFunctions: FunctionTable = {
  ADDDATE: adding(1),
  SUBDATE: adding(-1),
  ADDTIME: movedClock("addtime", 1n),
  SUBTIME: movedClock("subtime", -1n),
  CONVERT_TZ: {
    count: [3],
    type: datetime,
    takes: ["date", "any"],
    run: ([value, from, to]) => {
      const moment = parseMoment(value);
      const converted = moment?.month ? inZone(moment, asText(from), asText(to)) : null;
      return converted && formatMoment(converted);
    },
  },
  CURDATE: clock(-1, date),
  CURRENT_DATE: clock(-1, date),
  CURRENT_TIME: clock(11, time),
  CURRENT_TIMESTAMP: clock(0, datetime),
  CURTIME: clock(11, time),
  LOCALTIME: clock(0, datetime),
  LOCALTIMESTAMP: clock(0, datetime),
  NOW: clock(0, datetime),
  // It goes on while a statement runs.
  SYSDATE: {
    count: [0, 1],
    type: ([digits]) => precise(datetime, Number(digits?.constant ?? 0)),
    takes: "whole",
    varies: true,
    run: ([digits = 0]: number[], { zone }) => {
      if (digits > 6) throw serverError("tooPrecise", digits, "sysdate", 6);
      return cutNow(clockText(new Date(), zone()), 0, digits);
    },
  },
  UTC_DATE: clock(-1, date, true),
  UTC_TIME: clock(11, time, true),
  UTC_TIMESTAMP: clock(0, datetime, true),
  DATE: placed("date", 1, 10, part(formatDate, date)),
  DATE_ADD: adding(1),
  DATE_SUB: adding(-1),
  DATE_FORMAT: {
    count: [2],
    type: text,
    takes: ["date", "any"],
    run: ([value, pattern]) => {
      const moment = parseMoment(value, true);
      return moment && format(moment, asText(pattern));
    },
  },
  DATEDIFF: {
    count: [2],
    type: bigint,
    takes: "date",
    run: ([one, other]) => {
      const [a, b] = [parseMoment(one), parseMoment(other)];
      return a?.month && b?.month ? dayNumber(a) - dayNumber(b) : null;
    },
  },
  DAY: placed(
    "day",
    9,
    2,
    numberOf((m) => m.day),
  ),
  DAYNAME: dated((m) => weekdays[dayOfWeek(m)], text),
  DAYOFMONTH: placed(
    "dayofmonth",
    9,
    2,
    numberOf((m) => m.day),
  ),
  DAYOFWEEK: dated((m) => dayOfWeek(m) + 1),
  DAYOFYEAR: dated(dayOfYear),
  EXTRACT: {
    count: [2],
    type: bigint,
    takes: ["any", "date"],
    run: ([unit, value]) => {
      // A time alone could be read as a date as well.
      const isTime = /^\s*-?(\d+ )?\d+:/.test(asText(value));
      const moment = (isTime ? null : parseMoment(value, unit !== "WEEK")) ?? clockTime(value);
      const digits = moment && extracted[asText(unit)]?.(moment);
      if (digits === null || digits === undefined) return null;
      return isNegative(value) ? -Number(digits) : Number(digits);
    },
  },
  FROM_DAYS: {
    type: date,
    takes: "whole",
    run: ([days]: number[]) =>
      days < 366 || days > 3_652_424
        ? "0000-00-00"
        : formatDate(fromMicros(BigInt(days - 719_528) * 86_400_000_000n, false)),
  },
  FROM_UNIXTIME: {
    count: [1, 2],
    type: ([value, pattern]) => (pattern ? text : precise(datetime, secondDigits(value))),
    takes: ["number", "text", "number"],
    sql: ([value, pattern = "''"], t, [seconds]) =>
      t.call("from_unixtime", value, pattern, String(secondDigits(seconds)), ...ownClock(t)),
    run: ([value, pattern, digits, isOwn]: [number, string?, number?, number?], context) => {
      if (value < 0 || value >= 32_536_771_200) return null;
      const moment = zoneMoment(
        BigInt(Math.round(value * 1e6)),
        isOwn ? context.home() : context.zone(),
      )!;
      return pattern ? format(moment, pattern) : formatMoment(moment, digits);
    },
  },
  GET_FORMAT: {
    count: [2],
    type: text,
    run: ([kind, region]) => knownFormats[`${kind} ${asText(region).toUpperCase()}`] ?? null,
  },
  HOUR: placed(
    "hour",
    12,
    2,
    clockPart((all) => Math.floor(all / 3600)),
  ),
  LAST_DAY: dated((m) => formatDate({ ...m, day: daysIn(m.year, m.month) }), date),
  MAKEDATE: {
    count: [2],
    type: date,
    takes: "whole",
    run: ([year, day]: number[]) => {
      if (day < 1 || day > 3_652_424 || year < 0 || year > 9999) return null;
      const first = parseMoment(`${String(year).padStart(2, "0")}-01-01`)!;
      const moment = fromMicros(toMicros(first) + BigInt(day - 1) * 86_400_000_000n, false);
      return moment.year > 9999 ? null : formatDate(moment);
    },
  },
  MAKETIME: preciseTime(
    "maketime",
    {
      count: [3],
      takes: ["whole", "whole", "number"],
      run: ([hours, minutes, secs, digits]: number[]) => {
        if (Math.min(minutes, secs) < 0 || minutes > 59 || secs >= 60) return null;
        const size = Math.min(Math.abs(hours) * 3600 + minutes * 60 + secs, longestTime);
        return formatDuration(BigInt(Math.round((hours < 0 ? -size : size) * 1e6)), digits);
      },
    },
    2,
  ),
  MICROSECOND: clockPart((_, micros) => micros),
  MINUTE: placed(
    "minute",
    15,
    2,
    clockPart((all) => Math.floor(all / 60) % 60),
  ),
  MONTH: placed(
    "month",
    6,
    2,
    numberOf((m) => m.month),
  ),
  MONTHNAME: dated((m) => months[m.month - 1], text),
  PERIOD_ADD: {
    count: [2],
    type: bigint,
    takes: "whole",
    run: ([period, count]: number[]) => toPeriod(fromPeriod(period, "period_add") + count),
  },
  PERIOD_DIFF: {
    count: [2],
    type: bigint,
    takes: "whole",
    run: ([one, other]: number[]) =>
      fromPeriod(one, "period_diff") - fromPeriod(other, "period_diff"),
  },
  QUARTER: numberOf((m) => Math.ceil(m.month / 3)),
  SEC_TO_TIME: preciseTime("sec_to_time", {
    takes: "number",
    run: ([value, digits]: number[]) => {
      const seconds = Math.max(-longestTime, Math.min(longestTime, value));
      return formatDuration(BigInt(Math.round(seconds * 1e6)), digits);
    },
  }),
  SECOND: placed(
    "second",
    18,
    2,
    clockPart((all) => all % 60),
  ),
  STR_TO_DATE: {
    count: [2],
    type: ([, { constant }]) => {
      const pattern = asText(constant ?? "%Y%T%f");
      if (!/%[HhIiklfprSsT]/.test(pattern)) return date;
      const type = /%[abcDdejMmUuVvWwXxYy]/.test(pattern) ? datetime : time;
      return precise(type, pattern.includes("%f") ? 6 : 0);
    },
    sql: (args, t) => t.call("str_to_date", ...args, ...(t.isStrictChange ? ["1"] : [])),
    run: ([value, pattern, isStrict]) => {
      const moment = readByPattern(asText(value), asText(pattern));
      if (moment !== null || !isStrict) return moment;
      throw serverError("incorrectForFunction", "datetime", asText(value), "str_to_date");
    },
  },
  TIME: preciseTime("time", {
    takes: "moment",
    run: ([value, digits]) => {
      const micros = parseDuration(value);
      return micros === null ? null : formatDuration(micros, digits as number);
    },
  }),
  TIME_FORMAT: {
    count: [2],
    type: text,
    takes: "moment",
    run: ([value, pattern]) => {
      const moment = clockTime(value);
      return moment && (isNegative(value) ? "-" : "") + format(moment, asText(pattern));
    },
  },
  TIME_TO_SEC: {
    type: bigint,
    takes: "moment",
    run: ([value]) => {
      const micros = parseDuration(value);
      return micros === null ? null : Number(micros / 1_000_000n);
    },
  },
  TIMEDIFF: preciseTime("timediff", {
    count: [2],
    takes: "moment",
    run: ([one, other, digits]) => {
      const [a, b] = [parseMoment(one), parseMoment(other)];
      if (Boolean(a?.hasTime) !== Boolean(b?.hasTime)) return null;
      const [c, d] = [parseDuration(one), parseDuration(other)];
      return a?.hasTime && b?.hasTime
        ? formatDuration(toMicros(a) - toMicros(b), digits)
        : c !== null && d !== null
          ? formatDuration(c - d, digits)
          : null;
    },
  }),
  TIMESTAMP: {
    count: [1, 2],
    type: (pieces) => ({ ...datetime, length: mostDigits(pieces) || undefined }),
    sql: ([value, length = "'0'"], t, pieces) =>
      t.call("timestamp", value, length, String(mostDigits(pieces))),
    takes: ["date", "moment"],
    run: ([value, length, digits]) => {
      const moment = parseMoment(value);
      const added = parseDuration(length) ?? 0n;
      const moved = moment && withinYears(fromMicros(toMicros(moment) + added, true));
      return moved && formatMoment(moved, digits);
    },
  },
  TIMESTAMPADD: {
    count: [3],
    takes: ["any", "any", "date"],
    type: ([unit, amount, value]) => movedType(value, unit.sql, amount),
    sql([unit, amount, value], t, [, added, piece]) {
      const digits = movedDigits(movedType(piece, unit, added));
      return t.call("add_interval", value, amount, unit.replace("SQL_TSI_", ""), "1", ...digits);
    },
  },
  TIMESTAMPDIFF: {
    count: [3],
    type: bigint,
    takes: ["any", "date"],
    run: ([unit, from, to]) => {
      const [a, b] = [parseMoment(from), parseMoment(to)];
      return a && b && difference(asText(unit).replace("SQL_TSI_", ""), a, b);
    },
  },
  TO_DAYS: dated(dayNumber),
  TO_SECONDS: dated((m) => dayNumber(m) * 86_400 + m.hour * 3600 + m.minute * 60 + m.second),
  UNIX_TIMESTAMP: {
    count: [0, 1],
    takes: "date",
    type: ([value]) => {
      const digits = value ? secondDigits(value) : 0;
      return digits > 0 ? decimalType(11 + digits, digits) : bigint;
    },
    // The clock alone would not tell which of two hours it is when it has gone back.
    sql: ([value], t) =>
      value
        ? t.call("seconds_since_1970", value, ...ownClock(t))
        : t.isForLater
          ? t.call("seconds_now")
          : String(Math.floor(timeOf(t.around.utcNow).getTime() / 1000)),
  },
  WEEK: {
    count: [1, 2],
    type: bigint,
    takes: ["date", "whole"],
    run: ([value, mode]) => {
      const moment = parseMoment(value);
      return moment?.month ? weekOf(moment, Number(mode ?? 0)).week : null;
    },
  },
  WEEKDAY: dated((m) => (dayOfWeek(m) + 6) % 7),
  WEEKOFYEAR: dated((m) => weekOf(m, 3).week),
  YEAR: placed(
    "year",
    1,
    4,
    numberOf((m) => m.year),
  ),
  YEARWEEK: {
    count: [1, 2],
    type: bigint,
    takes: ["date", "whole"],
    run: ([value, mode]) => {
      const moment = parseMoment(value);
      const found = moment?.month ? weekOf(moment, Number(mode ?? 0) | 2) : null;
      return found && found.year * 100 + found.week;
    },
  },
};

/** What the translator itself calls. */
export const dateHelpers: FunctionTable = {
  ADD_INTERVAL: {
    count: [4],
    type: datetime,
    takes: "moment",
    run: ([value, amount, unit, sign, digits]) =>
      addedInterval(value, amount, asText(unit), Number(sign), digits && Number(digits)),
  },
  CERTAIN_MOMENT: {
    run: ([value]) => {
      const isTime = asText(value).includes(":") && parseDuration(value) !== null;
      if (isTime || parseMoment(value, true)) return value;
      throw serverError("incorrectCast", "datetime", asText(value));
    },
  },
  SECONDS_SINCE_1970: {
    type: bigint,
    takes: "moment",
    run: ([value, isOwn], { home, zone }) => {
      const moment = parseMoment(value);
      const micros = moment && utcMicros(moment, isOwn ? home() : zone());
      const seconds = moment && Math.max(0, Number(micros) / 1e6);
      return seconds === null ? null : packed(readDecimal(seconds)!);
    },
  },
  SECONDS_NOW: {
    count: [0],
    type: bigint,
    varies: true,
    run: (_, { now }) => Math.floor(timeOf(now(true)).getTime() / 1000),
  },
  STAMP_HERE: {
    count: [1],
    run: ([value], { home, zone }) => movedStamp(asText(value), home(), zone()),
  },
  STAMP_KEPT: {
    count: [1],
    run: ([value], { home, zone }) => movedStamp(asText(value), zone(), home()),
  },
  STAMP_NOW: {
    count: [1],
    varies: true,
    run: ([digits], { home, now }) => cutClock(movedStamp(now(true), "Z", home()), Number(digits)),
  },
  TEMPORAL_NUMBER: {
    type: bigint,
    run: ([value]) => {
      const digits = Number(asText(value).replace(/[- :;]/g, ""));
      return isNegative(value) ? -digits : digits;
    },
  },
  TEMPORAL_MICROS: {
    takes: "moment",
    run: ([value]) => {
      const isTime = /^-?\d+:/.test(asText(value));
      const moment = isTime ? null : parseMoment(value);
      return moment ? toMicros(moment) : parseDuration(value);
    },
  },
  /** A text that is compared with a date or time; what cannot be read as one stays as it is. */
  TEMPORAL_TEXT: {
    run: ([value, name, digits], { zone }) => {
      const type = { name: asText(name), length: Number(digits) || undefined };
      return temporalText(asText(value), type, zone()) ?? value;
    },
  },
  TIME_FROM_NUMBER: {
    count: [2],
    type: time,
    run: ([number, digits]) => formatDuration(parseDuration(number)!, Number(digits) || undefined),
  },
  NOW_AT_RUN: {
    count: [3],
    type: datetime,
    varies: true,
    run: ([utc, from, digits], { now }) => cutNow(now(Boolean(utc)), Number(from), Number(digits)),
  },
};

function addedInterval(
  value: Value,
  amount: Value,
  unit: string,
  sign: number,
  digits?: number,
): string | null {
  const interval = parseInterval(amount, unit);
  const duration = /^-?\d+:\d/.test(asText(value)) ? parseDuration(value) : null;
  if (interval && duration !== null) {
    return formatDuration(duration + BigInt(sign) * interval.micros, digits);
  }
  const moment = parseMoment(value);
  return moment && interval && shown(addInterval(moment, interval, sign), digits);
}

function addTime(value: Value, length: Value, sign: bigint, digits?: number): string | null {
  const added = parseDuration(length);
  const moment = /[- ]\d+[- ]/.test(asText(value)) ? parseMoment(value) : null;
  if (added === null) return null;
  if (moment) {
    return shown(addInterval(moment, { months: 0, micros: sign * added, hasTime: true }), digits);
  }
  const duration = parseDuration(value);
  return duration === null ? null : formatDuration(duration + sign * added, digits);
}

const isNegative = (time: Value) => asText(time).trimStart().startsWith("-");

/** A time of day or a length of time, without its sign. */
function clockTime(value: Value): Moment | null {
  const duration = parseDuration(value);
  if (duration === null) return null;
  const micros = duration < 0n ? -duration : duration;
  const all = Number(micros / 1_000_000n);
  return {
    year: 0,
    month: 0,
    day: 0,
    hour: Math.floor(all / 3600),
    minute: Math.floor(all / 60) % 60,
    second: all % 60,
    micro: Number(micros % 1_000_000n),
    hasTime: true,
  };
}

const extracted: Record<string, (m: Moment) => string | number> = {
  MICROSECOND: (m) => m.micro,
  SECOND: (m) => m.second,
  MINUTE: (m) => m.minute,
  HOUR: (m) => m.hour,
  DAY: (m) => m.day,
  WEEK: (m) => weekOf(m, 0).week,
  MONTH: (m) => m.month,
  QUARTER: (m) => Math.ceil(m.month / 3),
  YEAR: (m) => m.year,
  YEAR_MONTH: (m) => `${m.year}${two(m.month)}`,
  DAY_HOUR: (m) => `${m.day}${two(m.hour)}`,
  DAY_MINUTE: (m) => `${m.day}${two(m.hour)}${two(m.minute)}`,
  DAY_MICROSECOND: (m) => `${m.day}${two(m.hour)}${two(m.minute)}${two(m.second)}${six(m.micro)}`,
  DAY_SECOND: (m) => `${m.day}${two(m.hour)}${two(m.minute)}${two(m.second)}`,
  HOUR_MINUTE: (m) => `${m.hour}${two(m.minute)}`,
  HOUR_MICROSECOND: (m) => `${m.hour}${two(m.minute)}${two(m.second)}${six(m.micro)}`,
  HOUR_SECOND: (m) => `${m.hour}${two(m.minute)}${two(m.second)}`,
  MINUTE_MICROSECOND: (m) => `${m.minute}${two(m.second)}${six(m.micro)}`,
  SECOND_MICROSECOND: (m) => `${m.second}${six(m.micro)}`,
  MINUTE_SECOND: (m) => `${m.minute}${two(m.second)}`,
};

const knownFormats: Record<string, string | undefined> = {
  "DATE USA": "%m.%d.%Y",
  "DATE JIS": "%Y-%m-%d",
  "DATE ISO": "%Y-%m-%d",
  "DATE EUR": "%d.%m.%Y",
  "DATE INTERNAL": "%Y%m%d",
  "DATETIME ISO": "%Y-%m-%d %H:%i:%s",
  "DATETIME EUR": "%Y-%m-%d %H.%i.%s",
  "TIME ISO": "%H:%i:%s",
  "TIME USA": "%h:%i:%s %p",
};

/** The months up to a period, whose year may have two digits. */
function fromPeriod(period: number, name: string): number {
  const [year, month] = [Math.floor(period / 100), period % 100];
  if (period < 0 || month < 1 || month > 12) throw serverError("parameterCount", name);
  return (year < 70 ? year + 2000 : year < 100 ? year + 1900 : year) * 12 + month - 1;
}

const toPeriod = (count: number) => Math.floor(count / 12) * 100 + (count % 12) + 1;
