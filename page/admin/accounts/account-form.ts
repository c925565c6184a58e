/*
 * Turns an account into the values of a form, and the edited form back into a request.
 * `accountForm` fills gaps with the server's defaults, so a form alone no longer tells a default
 * from the account's own value. That is why `newAccount` and `accountChanges` also take the form
 * as it was before editing, and the account behind it. `newAccount` sends nearly everything,
 * whereas `accountChanges` collects the differences and has `onlyChange` fill the rest. Both leave
 * the TLS part to `createTlsRequirements`.
 */
import type { ServerPolicy } from "./policy-summary";

export type TlsMode = "None" | "Required" | "Require Certificate";

/** An account as the user edits it. */
export interface AccountForm {
  userName: string;
  hostName: string;
  locked: boolean;
  comment: string;
  plugin: string;
  randomPassword: boolean;
  passwordExpire: boolean;
  password: string;
  passwordConfirmation: string;
  passwordLifetime: number;
  passwordReuseHistory: number;
  passwordReuseInterval: number;
  passwordRequireCurrent: boolean;
  failedLoginAttempts: number;
  passwordLockTime: number;
  tlsMode: TlsMode;
  tlsCipher: string;
  tlsIssuer: string;
  tlsSubject: string;
  maxQuestions: number;
  maxUpdates: number;
  maxConnections: number;
  maxUserConnections: number;
}

/** An account with all its rules. Null stands where the server's default holds. */
export interface AccountDetails {
  user: string;
  host: string;
  plugin?: string | null;
  accountLocked?: boolean | null;
  comment?: string | null;
  /** JSON text of what else is noted about it. */
  attributes?: string | null;
  passwordLifetime?: number | null;
  passwordExpire?: boolean | null;
  passwordReuseHistory?: number | null;
  passwordReuseInterval?: number | null;
  passwordRequireCurrent?: boolean | null;
  failedLoginAttempts?: number | null;
  passwordLockTime?: number | null;
  sslType?: string | null;
  sslCipher?: string | null;
  x509Issuer?: string | null;
  x509Subject?: string | null;
  maxQuestions?: number | null;
  maxUpdates?: number | null;
  maxConnections?: number | null;
  maxUserConnections?: number | null;
}

/** A form for an account, or for a new one. */
export function accountForm(
  defaults: ServerPolicy,
  account: AccountDetails = {
    user: "",
    host: "%",
    maxUserConnections: defaults.maxUserConnections,
  },
): AccountForm {
  // Only null and undefined fall through to the defaults: with a reuse history of 5 on the server,
  // an account with 0 keeps 0, and one with null shows 5. The password fields start empty, which
  // later means that no new password was entered.
  return {
    userName: account.user,
    hostName: account.host,
    locked: account.accountLocked ?? false,
    comment: account.comment ?? "",
    plugin: account.plugin ?? "",
    randomPassword: false,
    passwordExpire: account.passwordExpire ?? false,
    password: "",
    passwordConfirmation: "",
    passwordLifetime: account.passwordLifetime ?? defaults.passwordLifetime ?? 0,
    passwordReuseHistory: account.passwordReuseHistory ?? defaults.passwordReuseHistory ?? 0,
    passwordReuseInterval: account.passwordReuseInterval ?? defaults.passwordReuseInterval ?? 0,
    passwordRequireCurrent:
      account.passwordRequireCurrent ?? defaults.passwordRequireCurrent ?? false,
    failedLoginAttempts: account.failedLoginAttempts ?? 0,
    passwordLockTime: account.passwordLockTime ?? 0,
    tlsMode: tlsModeOf(account),
    tlsCipher: account.sslCipher ?? "",
    tlsIssuer: account.x509Issuer ?? "",
    tlsSubject: account.x509Subject ?? "",
    maxQuestions: account.maxQuestions ?? 0,
    maxUpdates: account.maxUpdates ?? 0,
    maxConnections: account.maxConnections ?? 0,
    maxUserConnections: account.maxUserConnections ?? 0,
  };
}

/**
 * An issuer or subject is looked at besides the type, since "SPECIFIED" alone does not tell
 * whether a certificate is asked for. "SPECIFIED" with nothing but the cipher "AES" therefore
 * becomes "Required".
 */
function tlsModeOf({ sslType, x509Issuer, x509Subject }: AccountDetails): TlsMode {
  if (sslType === "X509" || x509Issuer?.trim() || x509Subject?.trim()) return "Require Certificate";
  return sslType ? "Required" : "None";
}

/** What is sent about an account. In an update, null leaves a value as it is. */
export interface UserAccountOptions {
  user: string;
  host: string;
  plugin: string | null;
  passwordLastChanged: null;
  authString: string | null;
  randomPassword: boolean | null;
  sslType: string | null;
  sslCipher: string | null;
  x509Issuer: string | null;
  x509Subject: string | null;
  maxQuestions: number | null;
  maxUpdates: number | null;
  maxConnections: number | null;
  maxUserConnections: number | null;
  passwordExpire: boolean | null;
  passwordLifetime: number | null;
  passwordReuseHistory: number | null;
  passwordReuseInterval: number | null;
  passwordRequireCurrent: boolean | null;
  failedLoginAttempts: number | null;
  passwordLockTime: number | null;
  accountLocked: boolean | null;
  comment: string | null;
  attributes: string | null;
}

/** A request that leaves the account as it is, except for what is given. */
export const onlyChange = (
  { host, user }: { user: string; host: string },
  change: Partial<UserAccountOptions>,
): UserAccountOptions => ({
  plugin: null,
  passwordLastChanged: null,
  authString: null,
  randomPassword: false,
  sslType: null,
  sslCipher: null,
  x509Issuer: null,
  x509Subject: null,
  maxQuestions: null,
  maxUpdates: null,
  maxConnections: null,
  maxUserConnections: null,
  passwordExpire: null,
  passwordLifetime: null,
  passwordReuseHistory: null,
  passwordReuseInterval: null,
  passwordRequireCurrent: null,
  failedLoginAttempts: null,
  passwordLockTime: null,
  accountLocked: null,
  comment: null,
  attributes: null,
  ...change,
  user,
  host,
});

/** A lifetime that was left alone keeps following the server's default. */
const lifetime = (form: AccountForm, before: AccountForm, account?: AccountDetails) =>
  form.passwordLifetime === before.passwordLifetime
    ? (account?.passwordLifetime ?? null)
    : form.passwordLifetime;

/** The request for a new account. `template` is the one that it was cloned from. */
export function newAccount(
  form: AccountForm,
  before: AccountForm,
  template?: AccountDetails,
): UserAccountOptions {
  // Later entries override the spread ones: an empty comment becomes null here, while `valuesOf`
  // passes it on as empty text. The reuse rules go out as the form shows them, defaults included,
  // but an untouched lifetime goes back to the template's value or null.
  const { userName, hostName, password, randomPassword } = form;
  return {
    ...valuesOf(form),
    ...createTlsRequirements(form),
    user: userName.trim(),
    host: hostName.trim(),
    plugin: form.plugin.trim(),
    passwordLastChanged: null,
    authString: randomPassword ? null : password,
    randomPassword,
    passwordExpire: form.passwordExpire,
    passwordLifetime: lifetime(form, before, template),
    comment: form.comment || null,
    attributes: template?.attributes ?? null,
  };
}

/** What goes into the request as it stands in the form. */
const valuesOf = (form: AccountForm) => ({
  maxQuestions: form.maxQuestions,
  maxUpdates: form.maxUpdates,
  maxConnections: form.maxConnections,
  maxUserConnections: form.maxUserConnections,
  passwordReuseHistory: form.passwordReuseHistory,
  passwordReuseInterval: form.passwordReuseInterval,
  passwordRequireCurrent: form.passwordRequireCurrent,
  failedLoginAttempts: form.failedLoginAttempts,
  passwordLockTime: form.passwordLockTime,
  accountLocked: form.locked,
  comment: form.comment,
});

/** The request for the changes to an account; nothing when there are none. */
export function accountChanges(
  form: AccountForm,
  before: AccountForm,
  account: AccountDetails,
): UserAccountOptions | undefined {
  // Compares the raw text of the form, so a space added to the cipher already counts as a change.
  const isChanged = (...names: Array<keyof AccountForm>) =>
    names.some((name) => form[name] !== before[name]);
  // Both forms pass through `valuesOf`, so the names compared are already those of the request:
  // `locked` turns up as `accountLocked`. The values are plain numbers, booleans and text, for
  // which `!==` is enough.
  const old = valuesOf(before);
  const changed = Object.entries(valuesOf(form)).filter(
    ([name, value]) => value !== old[name as keyof typeof old],
  );
  // A cleared comment stays empty text here, as null would keep the old one.
  const change: Partial<UserAccountOptions> = Object.fromEntries(changed);
  const hasNewPassword = form.randomPassword || form.password !== "";
  // With a new password alone, the server would no longer ask for another one.
  const mustStayExpired = hasNewPassword && form.passwordExpire;
  // Expiry and lifetime travel together: a lifetime changed from 90 to 0 also sends the present
  // `passwordExpire`, and a changed expiry alone sends the account's own lifetime, or null if it
  // follows the default.
  if (mustStayExpired || isChanged("passwordExpire", "passwordLifetime")) {
    change.passwordExpire = form.passwordExpire;
    change.passwordLifetime = lifetime(form, before, account);
  }
  // One changed field sends all four TLS values, because the type depends on their combination:
  // clearing the cipher "AES" in mode "Required" turns "SPECIFIED" into "ANY".
  if (isChanged("tlsMode", "tlsCipher", "tlsIssuer", "tlsSubject")) {
    Object.assign(change, createTlsRequirements(form, true));
  }
  // The plugin goes out only along with a new password. With a random one, `authString` is null
  // even if text was typed as well.
  if (hasNewPassword) {
    change.plugin = form.plugin.trim();
    change.randomPassword = form.randomPassword;
    change.authString = form.randomPassword ? null : form.password;
  }
  // Has to come before `onlyChange`, whose result always holds user and host and so is never
  // empty.
  if (Object.keys(change).length === 0) return undefined;
  // `onlyChange` presets `randomPassword` to false; null replaces that when the password is left
  // alone, and stands first so that a value in `change` wins.
  return onlyChange(account, { randomPassword: null, ...change });
}

/** A new account without requirements has none; an old one has to be told. */
export function createTlsRequirements(
  { tlsCipher, tlsIssuer, tlsMode, tlsSubject }: AccountForm,
  explicitNone = false,
): Pick<UserAccountOptions, "sslType" | "sslCipher" | "x509Issuer" | "x509Subject"> {
  const none = { sslType: null, sslCipher: null, x509Issuer: null, x509Subject: null };
  // Blank text becomes null, and so does not turn the type into "SPECIFIED".
  const sslCipher = tlsCipher.trim() || null;
  const x509Issuer = tlsIssuer.trim() || null;
  const x509Subject = tlsSubject.trim() || null;
  if (tlsMode === "None") return explicitNone ? { ...none, sslType: "NONE" } : none;
  if (tlsMode === "Required")
    return { ...none, sslType: sslCipher ? "SPECIFIED" : "ANY", sslCipher };
  // An issuer or a subject is enough for "SPECIFIED"; with both blank, "X509" asks for a
  // certificate without naming whose.
  const sslType = x509Issuer || x509Subject ? "SPECIFIED" : "X509";
  return { sslType, sslCipher, x509Issuer, x509Subject };
}
