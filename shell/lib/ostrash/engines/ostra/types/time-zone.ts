/** The zone of the machine's own clock. */
export const ownZone = "SYSTEM";

/** Zones by their names: to make one takes longer than all that it is asked. */
const named = new Map<string, Intl.DateTimeFormat>();

/**
 * The minutes by which the clocks of a zone are ahead of Greenwich at a moment. A zone is called
 * "SYSTEM", "+05:30", "Z" or "Asia/Tokyo"; undefined when there is none of that name.
 */
export function zoneOffset(zone: string, time: number): number | undefined {
  if (zone.toUpperCase() === ownZone) return -new Date(time).getTimezoneOffset();
  if (zone === "Z") return 0;
  const given = minutesIn(zone);
  if (given !== undefined) return given > -14 * 60 && given <= 14 * 60 ? given : undefined;
  // "1/31/2027, GMT+05:30"; centuries ago there were seconds behind it.
  const text = zoneCalled(zone)?.format(time).split("GMT")[1];
  return text === undefined ? undefined : (minutesIn(text.slice(0, 6)) ?? 0);
}

function minutesIn(offset: string): number | undefined {
  const match = /^([+-])(\d\d?):([0-5]\d)$/.exec(offset);
  return match
    ? (match[1] === "-" ? -1 : 1) * (Number(match[2]) * 60 + Number(match[3]))
    : undefined;
}

function zoneCalled(timeZone: string): Intl.DateTimeFormat | undefined {
  const known = named.get(timeZone);
  if (known) return known;
  try {
    const zone = new Intl.DateTimeFormat("en", { timeZone, timeZoneName: "longOffset" });
    named.set(timeZone, zone);
    return zone;
  } catch {
    return undefined;
  }
}
