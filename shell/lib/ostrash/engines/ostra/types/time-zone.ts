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

/** Tells by how many minutes a clock is ahead of Greenwich at a moment. */
type Clock = (time: number) => number;

/** Clocks by the names of their zones: to make one takes long. */
const clocks = new Map<string, Clock>([
  [ownZone, (time) => -new Date(time).getTimezoneOffset()],
  ["Z", () => 0],
]);

/**
 * The minutes by which the clocks of a zone are ahead of Greenwich at a moment. A zone is called
 * "SYSTEM", "+05:30", "Z" or "Asia/Tokyo"; undefined when there is none of that name.
 */
export function zoneOffset(zone: string, time: number): number | undefined {
  return zoneCalled(zone)?.(time);
}

function zoneCalled(zone: string): Clock | undefined {
  const known = clocks.get(zone);
  if (known) return known;
  const clock = zone.toUpperCase() === ownZone ? clocks.get(ownZone) : newClock(zone);
  if (clock) clocks.set(zone, clock);
  return clock;
}

function newClock(timeZone: string): Clock | undefined {
  const given = minutesIn(timeZone);
  if (given !== undefined) return given > -14 * 60 && given <= 14 * 60 ? () => given : undefined;
  try {
    const format = new Intl.DateTimeFormat("en", { timeZone, timeZoneName: "longOffset" });
    // "1/31/2027, GMT+05:30"; centuries ago there were seconds behind it.
    return byDays((time) => minutesIn(format.format(time).split("GMT")[1].slice(0, 6)) ?? 0);
  } catch {
    return undefined;
  }
}

const dayLength = 86_400_000;

/** Asks a slow clock once for a whole day, but for those on which it is changed. */
function byDays(clock: Clock): Clock {
  const days = new Map<number, number | undefined>();
  return (time) => {
    const day = Math.floor(time / dayLength);
    if (!days.has(day)) {
      if (days.size > 100_000) days.clear();
      const [start, end] = [day, day + 1].map((one) => clock(one * dayLength));
      days.set(day, start === end ? start : undefined);
    }
    return days.get(day) ?? clock(time);
  };
}

function minutesIn(offset: string): number | undefined {
  const match = /^([+-])(\d\d?):([0-5]\d)$/.exec(offset);
  return match
    ? (match[1] === "-" ? -1 : 1) * (Number(match[2]) * 60 + Number(match[3]))
    : undefined;
}
