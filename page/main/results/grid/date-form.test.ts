import { expect, it } from "vitest";
import { dateFormOf, readDate, writeDate } from "./date-form";

it.each([
  ["en-US", "04/05/2031"],
  ["en-GB", "05/04/2031"],
  ["de", "05.04.2031"],
  ["nl", "05-04-2031"],
  ["sv", "2031-04-05"],
  ["cs", "05. 04. 2031"],
  ["hr", "05. 04. 2031."],
  ["hu", "2031. 04. 05."],
  ["ko", "2031. 04. 05."],
  ["bg", "05.04.2031"],
  ["ja", "2031/04/05"],
  ["ar", "05/04/2031"],
  ["fa", "2031/04/05"],
  ["th", "05/04/2031"],
])("writes a date in %s as %s, and reads all that it writes as the same day", (language, text) => {
  const form = dateFormOf(language);
  expect(writeDate("2031-04-05", form)).toBe(text);
  const days = ["2031-04-05", "1582-10-10", "0940-01-03", "0004-02-29", "0001-12-31"];
  expect(days.map((day) => readDate(writeDate(day, form), form))).toEqual(days);
});
