/*
 * Checks which searches find a sample account, and how the days until a password expires are
 * counted.
 */
import { expect, it } from "vitest";
import { type Account, accountKey, passwordExpirationDaysLeft } from "./account";
import { isFound, parseSearchTerms } from "./account-search";

const account = {
  id: accountKey("My App", "localhost"),
  user: "My App",
  host: "localhost",
  plugin: "caching_sha2_password",
  roles: ["reader@%"],
  globalPrivileges: ["SHOW DATABASES"],
  schemaPrivileges: { constructor: ["SELECT", "INSERT"] },
  tablePrivileges: [{ schema: "shop", table: "orders", privileges: ["DELETE"] }],
  columnPrivileges: [],
  routinePrivileges: [],
  partialRevokes: {},
} as unknown as Account;

// All terms have to match: "app user:local" fails because the user is "My App". "role:" without
// text sets no condition, and "superuser:" is no category but part of a plain word.
it.each([
  ["user: my app host:local", true],
  ["app LOCAL", true],
  ["app user:local", false],
  ["role:", true],
  ["privilege:constructor: insert, select", true],
  ["privilege: delete role:reader", true],
  ["superuser:app", false],
])("%s finds the account: %s", (text, found) => {
  expect(isFound(account, parseSearchTerms(text))).toBe(found);
});

// Today is noon on 28 March 2027, when clocks change in much of Europe. The time of day is
// ignored, so 23:59:59 on the 29th still counts as 1.
it.each([
  ["2027-03-28", 0],
  ["2027-03-29 23:59:59", 1],
  ["2027-03-27", -1],
  ["2027-04-27", 30],
  ["", undefined],
])("counts the days until %s, also when the clocks change", (date, days) => {
  expect(passwordExpirationDaysLeft(date, new Date(2027, 2, 28, 12))).toBe(days);
});
