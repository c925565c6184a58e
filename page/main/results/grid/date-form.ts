/**
 * How a language writes dates: "$3. $2. $1" is the day first. Only the order and the separators are its own. The
 * calendar and the digits are those of databases, so that nothing that is shown can be read as another day.
 */
export function dateFormOf(language?: string): string {
  const places: Partial<Record<string, string>> = { year: "$1", month: "$2", day: "$3" };
  const format = new Intl.DateTimeFormat(language, {
    year: "numeric",
    month: "2-digit",
    day: "2-digit",
    calendar: "gregory",
    numberingSystem: "latn",
  });
  // Some put invisible marks beside the separators, or the word for years behind.
  const separator = (text: string) => text.replace(/\p{Cf}|\s\p{L}+\./gu, "");
  const parts = format.formatToParts();
  return parts.map(({ type, value }) => places[type] ?? separator(value)).join("");
}

const ownForm = dateFormOf();

/** A text that begins with a date, with that in the form of the user's language. */
export const writeDate = (text: string, form = ownForm) =>
  text.replace(/^(\d{4})-(\d\d)-(\d\d)/, form);

/** Year first, or as dates are shown: 1.4.2031 can be a day in April. Nothing when the text says no day. */
export function readDate(text: string, form = ownForm): string | undefined {
  const withSeparators = text.replace(/^(\d{4})(\d\d)(\d\d)$/, "$1-$2-$3");
  const [, first, separator, ...others] =
    /^(\d{1,4})([-/.]) ?(\d\d?)\2 ?(\d{1,4})\.?$/.exec(withSeparators) ?? [];
  const isYearFirst = first?.length === 4;
  if (!isYearFirst && !form.includes(separator)) return undefined;
  const order = isYearFirst ? "123" : form.replace(/\D/g, "");
  const [year, month, day] = [..."123"].map((place) =>
    [first, ...others][order.indexOf(place)].padStart(2, "0"),
  );
  // The calendar begins anew after 2000 years, and takes 31 for 1931.
  const known = new Date(Date.UTC(Number(year) + 2000, Number(month) - 1, Number(day)));
  const date = `${year}-${month}-${day}`;
  // February 30th is a day in March.
  const isDay = /^\d{4}-\d\d-\d\d$/.test(date) && known.getUTCMonth() === Number(month) - 1;
  return isDay ? date : undefined;
}
