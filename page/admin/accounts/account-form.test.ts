/*
 * Checks the requests that are built from an edited account form. Most cases lay one edit over
 * `before`, the form made from `ann`, and hand both to `accountChanges`, so that anything else in
 * the request makes the test fail. The last case follows `newAccount`, with and without a
 * template.
 */
import { expect, it } from "vitest";
import { type AccountForm, accountChanges, accountForm, newAccount } from "./account-form";

const policy = { passwordLifetime: 90, passwordReuseHistory: 5 };
const ann = { user: "ann", host: "%", sslType: "ANY", passwordLifetime: null, comment: "hers" };
const before = accountForm(policy, ann);

/**
 * Drops the nulls, which leave a value alone in an update, but keeps false, 0 and empty text,
 * which are real changes.
 */
const unsaid = (options: object = {}) =>
  Object.fromEntries(Object.entries(options).filter(([, value]) => value !== null));

// `ann` starts with "ANY", which the form shows as "Required"; typing a cipher there turns the
// type into "SPECIFIED".
it.each<[change: Partial<AccountForm>, sent: object]>([
  [{ comment: "" }, { comment: "" }],
  [{ tlsMode: "None" }, { sslType: "NONE" }],
  [{ tlsCipher: " AES " }, { sslType: "SPECIFIED", sslCipher: "AES" }],
  [{ tlsMode: "Require Certificate" }, { sslType: "X509" }],
  [{ passwordExpire: true }, { passwordExpire: true }],
  [{ passwordLifetime: 0 }, { passwordExpire: false, passwordLifetime: 0 }],
  [{ password: "new" }, { plugin: "", randomPassword: false, authString: "new" }],
  [
    { randomPassword: true, password: "old" },
    { plugin: "", randomPassword: true },
  ],
])("sends of %o nothing but the change", (change, sent) => {
  expect(unsaid(accountChanges({ ...before, ...change }, before, ann))).toEqual({
    user: "ann",
    host: "%",
    ...sent,
  });
});

it("sends nothing when nothing has changed", () => {
  // The confirmation is not among the values compared, so it causes no request by itself.
  expect(accountChanges({ ...before, passwordConfirmation: "x" }, before, ann)).toBeUndefined();
});

it("still asks for another password when it sets one that has to be reset", () => {
  const expired = { ...ann, passwordExpire: true };
  const form = accountForm(policy, expired);
  expect(accountChanges({ ...form, password: "new" }, form, expired)).toMatchObject({
    authString: "new",
    passwordExpire: true,
  });
});

it("keeps an untouched lifetime at the server's default, and a clone's at that of its template", () => {
  const fresh = accountForm(policy);
  // The form shows the server's 90, yet the request below holds null, because nobody edited it.
  expect(fresh).toMatchObject({ hostName: "%", passwordLifetime: 90, passwordReuseHistory: 5 });
  expect(newAccount(fresh, fresh)).toMatchObject({ passwordLifetime: null, sslType: null });
  const template = { ...ann, passwordLifetime: 7, attributes: '{"floor": 1}' };
  const clone = accountForm(policy, template);
  expect(newAccount(clone, clone, template)).toMatchObject({
    passwordLifetime: 7,
    attributes: '{"floor": 1}',
  });
});
