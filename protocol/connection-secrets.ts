/**
 * What of a connection's record nobody may see. Page and backend take it out by the same rules: the
 * backend keeps it encrypted, and no file or trace holds it.
 */

type Options = Record<string, unknown>;

/**
 * The options that connections have by themselves: texts that are what they are, however much they look
 * like an address; the one address that can hold a password; and what is no text.
 */
const knownOptions: Record<string, "text" | "address" | "other"> = {
  scheme: "text",
  host: "text",
  port: "other",
  socket: "text",
  user: "text",
  schema: "text",
  "ssl-mode": "text",
  "ssl-ca": "text",
  "ssl-cert": "text",
  "ssl-key": "text",
  "ssl-cipher": "text",
  compression: "text",
  "compression-algorithms": "text",
  "compression-level": "other",
  "connect-timeout": "other",
  ssh: "address",
  "ssh-identity-file": "text",
  "ssh-config-file": "text",
  "ssh-public-identity-file": "text",
  "profile-name": "text",
  "bastion-id": "text",
  "ostra-db-system-id": "text",
  "compartment-id": "text",
  "disable-vantor-check": "other",
  "sql-mode": "other",
  // As the page writes them, and as they travel.
  dbFile: "text",
  db_file: "text",
  dbName: "text",
  db_name: "text",
  otherParameters: "text",
  other_parameters: "text",
};

/** True for the name of a field whose value nobody but its receiver may see. */
export function isSecretName(name: string): boolean {
  return /passw|passphrase|pwd|secret|credential|token|auth_string|private.*key|api[-_]?key|(^|[-_])pass$/i.test(
    name,
  );
}

/** The address under which the password of a connection's account is kept. */
export function credentialUrl({ host, port, socket, user = "" }: Options): string {
  if (socket !== undefined) return `${user}@${socket || "localhost"}`;
  return `${user}@${host || "localhost"}:${port ?? 3306}`;
}

const isText = (value: unknown) => ["string", "undefined"].includes(typeof value);

/** An option that is no text though it has to be one. */
export function unusableOption(options: object): string | undefined {
  const isWrong = ([name, value]: [string, unknown]) =>
    Object.hasOwn(knownOptions, name) && knownOptions[name] !== "other" && !isText(value);
  return Object.entries(options).find(isWrong)?.[0];
}

/** A setting that the pages could not show. Both forms of a name count here, too. */
export function unusableSetting(settings: object): string | undefined {
  const isWrong = ([name, value]: [string, unknown]) => {
    if (/^(badge|default_?editor)$/i.test(name)) return !isText(value);
    return /^ravelin_?backup$/i.test(name) && !Object.values(Object(value)).every(isText);
  };
  return Object.entries(settings).find(isWrong)?.[0];
}

/** Its end is the last "@": it may hold any sign, an "@" as well. */
const passwordInAddress = /^(\s*(?:ssh:\/\/|(?!ssh:\/\/))[^:]*):(.*)@/is;

/** A copy without secrets, however deep they lie, and the secrets by name. */
export function takeSecrets<Value extends object>(
  options: Value,
): { clean: Value; secrets: Map<string, string> } {
  const secrets = new Map<string, string>();
  const take = (pattern: RegExp, text: string, name: string) =>
    text.replace(pattern, (_, user, password) => {
      secrets.set(`${name}-password`, password);
      return `${user}@`;
    });
  /** Of options that others have named, only the names tell, and addresses like "ostra://joe:secret@db". */
  const cleanValue = (part: unknown, name: string): unknown => {
    if (Array.isArray(part)) return part.map((element) => cleanValue(element, name));
    if (typeof part === "string")
      return take(/^(\s*[\w+.-]+:\/\/[^\s:/@]*):([^/?#]*)@/, part, name);
    return typeof part === "object" && part !== null ? cleanRecord(part) : part;
  };
  const cleanRecord = (record: object, known: typeof knownOptions = {}) => {
    const kept = Object.entries(record).filter(([name, value]) => {
      if (Object.hasOwn(known, name) || !isSecretName(name)) return true;
      if (value !== null && value !== undefined && value !== "") secrets.set(name, String(value));
      return false;
    });
    return Object.fromEntries(
      kept.map(([name, value]) => {
        if (!Object.hasOwn(known, name)) return [name, cleanValue(value, name)];
        const isAddress = known[name] === "address" && typeof value === "string";
        return [name, isAddress ? take(passwordInAddress, value, name) : value];
      }),
    );
  };
  return { clean: cleanRecord(options, knownOptions) as Value, secrets };
}
