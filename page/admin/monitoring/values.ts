/** The server counts time in picoseconds, which soon leaves the range of exact numbers. */
export function toNumber(value: unknown): number {
  const number = Number(value ?? 0);
  return Number.isFinite(number) ? number : 0;
}

/** What the server has left empty shows as "-". */
export function cellText(value: unknown): string {
  return String(value ?? "") || "-";
}

const grouped = (digits: number) =>
  new Intl.NumberFormat("en", { maximumFractionDigits: digits }).format;
const whole = grouped(0);
const oneDigit = grouped(1);
const twoDigits = grouped(2);

export const countText = (count: number): string => whole(count);
export const percentText = (percent: number): string => oneDigit(percent);

const microsecond = 1e6;
const millisecond = 1e9;
export const second = 1e12;

/** Three digits tell enough. */
function latencyText(value: number): string {
  if (value >= 100) return whole(value);
  return value >= 10 ? oneDigit(value) : twoDigits(value);
}

export function durationText(picoseconds: number): string {
  if (picoseconds < millisecond) return `${whole(picoseconds / microsecond)} µs`;
  if (picoseconds < second) return `${latencyText(picoseconds / millisecond)} ms`;
  return `${latencyText(picoseconds / second)} s`;
}

export function longDurationText(picoseconds: number): string {
  const seconds = picoseconds / second;
  if (seconds < 60) return `${whole(seconds)} s`;
  if (seconds < 3600) return `${whole(seconds / 60)} m`;
  return seconds < 86_400 ? `${whole(seconds / 3600)} h` : `${whole(seconds / 86_400)} d`;
}
