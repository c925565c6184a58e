/** An account or role of the server, as the list of all accounts tells it. */
export interface Account {
  /** Names alone can be ambiguous: 'a@b'@'c' is not 'a'@'b@c'. */
  id: string;
  user: string;
  host: string;
  plugin: string;
  accountLocked: boolean;
  /** Shut for a while, after too many wrong passwords. */
  temporarilyLocked: boolean;
  passwordExpired: boolean;
  /** The day on which the password expires. */
  passwordExpiration?: string;
  /** Null when it may sign in without TLS. */
  sslOptions: null | {
    requiresCertificate: boolean;
    x509Issuer?: string;
    x509Subject?: string;
    sslCipher?: string;
  };
  roles: readonly string[];
  defaultRoles: readonly string[];
  isRole: boolean;
  globalPrivileges: readonly string[];
  schemaPrivileges: PrivilegesByName;
  tablePrivileges: ReadonlyArray<{
    schema: string;
    table: string;
    privileges: readonly string[];
  }>;
  routinePrivileges: ReadonlyArray<{
    schema: string;
    routine: string;
    routineType: RoutineType;
    privileges: readonly string[];
  }>;
  columnPrivileges: ReadonlyArray<{
    schema: string;
    table: string;
    column: string;
    privileges: readonly string[];
  }>;
  /** Global privileges that it does not have in single schemas. */
  partialRevokes: PrivilegesByName;
}

export type PrivilegesByName = Readonly<Record<string, readonly string[]>>;

export type RoutineType = "FUNCTION" | "PROCEDURE";

export const accountKey = (user: string, host: string) => JSON.stringify([user, host]);

/** How roles are written, too. */
export const accountIdentifier = ({ host, user }: Pick<Account, "user" | "host">) =>
  `${user}@${host}`;

const collator = new Intl.Collator(undefined, { sensitivity: "base", numeric: true });

export const compareStrings = (one = "", other = "") => collator.compare(one, other);

/** Short lists first. */
export function compareStringLists(one: readonly string[], other: readonly string[]): number {
  const text = (list: readonly string[]) => [...list].sort().join("\n");
  return one.length - other.length || compareStrings(text(one), text(other));
}

const millisecondsOfDay = 86_400_000;

/** Whole days from today until a date such as "2027-01-31"; negative when it is past. */
export function passwordExpirationDaysLeft(date = "", today = new Date()): number | undefined {
  const [, year, month, day] = /^(\d{4})-(\d\d)-(\d\d)/.exec(date) ?? [];
  if (!day) return undefined;
  // Days of the calendar: one on which the clocks change has no 24 hours.
  const now = Date.UTC(today.getFullYear(), today.getMonth(), today.getDate());
  return (Date.UTC(Number(year), Number(month) - 1, Number(day)) - now) / millisecondsOfDay;
}

export function isPasswordExpired({
  passwordExpiration,
  passwordExpired,
}: Pick<Account, "passwordExpired" | "passwordExpiration">): boolean {
  return passwordExpired || (passwordExpirationDaysLeft(passwordExpiration) ?? 0) < 0;
}
