/**
 * What of a connection's record nobody may see. Page and backend take it out by the same rules: the
 * backend keeps it encrypted, and no file or trace holds it.
 */

type Options = Record<string, unknown>;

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

/** A copy without secrets, however deep they lie, and the secrets by name. */
export function takeSecrets<Value>(value: Value): { clean: Value; secrets: Map<string, string> } {
  const secrets = new Map<string, string>();
  const cleanValue = (part: unknown, name: string): unknown => {
    if (Array.isArray(part)) return part.map((element) => cleanValue(element, name));
    if (typeof part === "string") return cleanAddress(part, name);
    if (typeof part !== "object" || part === null) return part;
    const kept = Object.entries(part).filter(([key, entry]) => {
      if (!isSecretName(key)) return true;
      if (entry !== null && entry !== undefined && entry !== "") secrets.set(key, String(entry));
      return false;
    });
    return Object.fromEntries(kept.map(([key, entry]) => [key, cleanValue(entry, key)]));
  };
  /** A password also stands in addresses, as in "joe:secret@jump:22". */
  const cleanAddress = (text: string, name: string): string =>
    text.replace(
      /^((?:[\w+.-]+:\/\/)?[^\s:/@]+):(?!\\)([^\s/]+)@(?=[^\s@]+$)/,
      (_, user, password) => {
        secrets.set(`${name}-password`, password);
        return `${user}@`;
      },
    );
  return { clean: cleanValue(value, "") as Value, secrets };
}
