/** Reading, limiting and writing numbers. */

/** The number of a text that is nothing but a whole number or "Infinity", else not-a-number. */
export function parseIntegerText(text: string | number | undefined | null): number {
  return /^[-+]?(\d+|Infinity)$/.test(String(text)) ? Number(text) : Number.NaN;
}

export function isNumericValue(value: unknown): value is number | bigint {
  return typeof value === "number" || typeof value === "bigint";
}

/**
 * Reads what a user typed as a number; whole numbers too big for the number type become big
 * integers. What is no number gives nothing when the value is nullable, else 0.
 */
export function toNumericValue(
  value: string | undefined | null,
  nullable: true,
): number | bigint | undefined;
export function toNumericValue(
  value: string | undefined | null,
  nullable?: boolean,
): number | bigint;
export function toNumericValue(
  value: string | undefined | null,
  nullable = false,
): number | bigint | undefined {
  const empty = nullable ? undefined : 0;
  if (value === undefined || value === null || value === "") return empty;
  if (/^-?\d+$/.test(value)) {
    const exact = BigInt(value);
    const number = Number(exact);
    return Number.isSafeInteger(number) ? number : exact;
  }
  const number = Number(value);
  return Number.isNaN(number) ? empty : number;
}

export function clampValue<T extends number | bigint>(value: T, min?: T, max?: T): T {
  if (min !== undefined && value < min) return min;
  if (max !== undefined && value > max) return max;
  return value;
}

export const defaultRowPacketSize = 1000;

/** The number of rows of a result page: what lies outside 1 to 100000 gives the default. */
export function clampRowPacketSize(value: unknown): number {
  const size = Number(value);
  return size >= 1 && size <= 100_000 ? size : defaultRowPacketSize;
}

/** A size for a style: a number gets the unit, a text stays as it is. */
export function convertPixelValue(
  value: number | string | undefined | null,
  unit = "px",
): string | undefined {
  if (value === undefined || value === null) return undefined;
  return typeof value === "number" ? `${value}${unit}` : value;
}

export function formatBytes(bytes: number, longUnit = false): string {
  if (bytes < 1024) return `${Math.trunc(bytes)} ${longUnit ? "bytes" : "B"}`;
  return scaled(bytes, 2, [" KB", " MB", " GB"]);
}

export function formatCount(count: number): string {
  if (count < 1024) return `${Math.trunc(count)}`;
  return scaled(count, 1, ["k", "m", "g"]);
}

function scaled(value: number, decimals: number, [first, second, third]: string[]): string {
  // 1014 kilobytes are already shown as 0.99 MB: reports are read side by side with older ones.
  const kilo = value / 1024;
  if (kilo < 1014) return kilo.toFixed(decimals) + first;
  const mega = kilo / 1024;
  if (mega < 1024) return mega.toFixed(decimals) + second;
  return (mega / 1024).toFixed(decimals) + third;
}

export function pluralize(word: string, count: number): string {
  return `${count} ${word}${Math.abs(count) === 1 ? "" : "s"}`;
}

/** "12.345ms", "2.5s", "12s", "01:15", "01:00:05", "01d 01:01:01". */
export function formatDuration(seconds: number | undefined | null): string {
  if (typeof seconds !== "number" || !Number.isFinite(seconds) || seconds < 0) {
    return "invalid time";
  }
  if (seconds === 0) return "0s";
  if (seconds < 1) return `${Math.trunc(seconds * 1_000_000) / 1000}ms`;
  if (seconds < 10) return `${seconds}s`;

  const total = Math.round(seconds);
  if (total < 60) return `${total}s`;
  const days = Math.floor(total / 86_400);
  const fields = [Math.floor(total / 3600) % 24, Math.floor(total / 60) % 60, total % 60];
  if (days === 0 && fields[0] === 0) fields.shift();
  const time = fields.map(twoDigits).join(":");
  return days > 0 ? `${twoDigits(days)}d ${time}` : time;
}

function twoDigits(value: number): string {
  return String(value).padStart(2, "0");
}

/** Compares version texts part by part; "8.0" is below "8.0.0". */
export function compareVersions(left: string, right: string): -1 | 0 | 1 {
  const a = left.split(".").map((part) => Number.parseInt(part, 10));
  const b = right.split(".").map((part) => Number.parseInt(part, 10));
  for (let i = 0; i < Math.min(a.length, b.length); i++) {
    if (a[i] !== b[i]) return a[i] < b[i] ? -1 : 1;
  }
  return Math.sign(a.length - b.length) as -1 | 0 | 1;
}

/** True for the ways in which a server writes that a switch is on. */
export function isServerFlagOn(value: unknown): boolean {
  if (typeof value === "string") return /^\s*(on|true|yes)\s*$/i.test(value) || value === "1";
  return value === true || value === 1;
}
