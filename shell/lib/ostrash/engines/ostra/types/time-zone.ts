/** The zone of the machine's own clock. */
export const ownZone = "SYSTEM";

/** The machine's zone by its name, for the setting that it was found under: asking takes long. */
let own = { setting: undefined as string | undefined, name: "" };

/** One name for all that a zone can be called: the machine's has its own, and Greenwich has many. */
export function zoneName(zone: string): string {
  const isOwn = zone.toUpperCase() === ownZone;
  if (isOwn && (own.name === "" || own.setting !== process.env.TZ)) {
    const { timeZone } = new Intl.DateTimeFormat().resolvedOptions();
    own = { setting: process.env.TZ, name: zoneCalled(timeZone) ? timeZone : "UTC" };
  }
  const name = isOwn ? own.name : zone;
  return /^(Z|[+-]0?0:00|(Etc\/)?(UTC|GMT))$/i.test(name) ? "UTC" : name;
}

interface NamedZone {
  format: Intl.DateTimeFormat;
  /** The offsets of days since 1970 that were asked for. */
  days: Map<number, number | undefined>;
}

/** Zones by their names: to make one takes long, and so does each question. */
const named = new Map<string, NamedZone>();

/**
 * The minutes by which the clocks of a zone are ahead of Greenwich at a moment. A zone is called
 * "SYSTEM", "+05:30", "Z" or "Asia/Tokyo"; undefined when there is none of that name.
 */
export function zoneOffset(zone: string, time: number): number | undefined {
  if (zone.toUpperCase() === ownZone) return -new Date(time).getTimezoneOffset();
  if (zone === "Z") return 0;
  const given = minutesIn(zone);
  if (given !== undefined) return given > -14 * 60 && given <= 14 * 60 ? given : undefined;
  const found = zoneCalled(zone);
  return found && offsetIn(found, time);
}

const dayLength = 86_400_000;

/** Whole days have one offset, but for those on which the clocks are changed. */
function offsetIn({ format, days }: NamedZone, time: number): number {
  const offsetAt = (moment: number) => {
    // "1/31/2027, GMT+05:30"; centuries ago there were seconds behind it.
    const text = format.format(moment).split("GMT")[1];
    return minutesIn(text.slice(0, 6)) ?? 0;
  };
  const day = Math.floor(time / dayLength);
  if (!days.has(day)) {
    if (days.size > 100_000) days.clear();
    const [start, end] = [day, day + 1].map((one) => offsetAt(one * dayLength));
    days.set(day, start === end ? start : undefined);
  }
  return days.get(day) ?? offsetAt(time);
}

function minutesIn(offset: string): number | undefined {
  const match = /^([+-])(\d\d?):([0-5]\d)$/.exec(offset);
  return match
    ? (match[1] === "-" ? -1 : 1) * (Number(match[2]) * 60 + Number(match[3]))
    : undefined;
}

function zoneCalled(timeZone: string): NamedZone | undefined {
  const known = named.get(timeZone);
  if (known) return known;
  try {
    const format = new Intl.DateTimeFormat("en", { timeZone, timeZoneName: "longOffset" });
    const zone = { format, days: new Map() };
    named.set(timeZone, zone);
    return zone;
  } catch {
    return undefined;
  }
}
