/** Paths of the machine that the server runs on, as users type them. */

/** True for paths with a backslash or a drive letter. */
function isWindowsPath(path: string): boolean {
  return path.includes("\\") || /^[a-z]:/i.test(path.trim());
}

function separatorOf(path: string): string {
  return isWindowsPath(path) ? "\\" : "/";
}

function withoutTrailingSeparators(path: string): string {
  return path.trim().replace(/[\\/]+$/, "");
}

/** Windows doesn't tell upper from lower case. */
export function ignoresCase(...paths: string[]): boolean {
  return paths.some(isWindowsPath);
}

/** The same text for all ways to write a path. What leads above its beginning stays in it. */
export function normalizeBackupPath(path: string, lowerCase = false): string {
  const slashed = path.trim().replaceAll("\\", "/");
  const drive = /^[a-z]:/i.exec(slashed)?.[0].toLowerCase() ?? "";
  const rest = slashed.slice(drive.length);
  const isAbsolute = rest.startsWith("/");
  const kept: string[] = [];
  for (const part of rest.split("/")) {
    if (part === "" || part === ".") continue;
    if (part === ".." && kept.length > 0 && kept.at(-1) !== "..") kept.pop();
    else kept.push(part);
  }
  const start = drive ? `${drive}/` : isAbsolute ? "/" : "";
  const normalized = (start + kept.join("/")).replace(/\/+$/, "") || (isAbsolute ? "/" : ".");
  return lowerCase ? normalized.toLowerCase() : normalized;
}

/** What follows the home in a path; paths elsewhere stay as they are. */
export function relativeToHome(home: string, path: string): string {
  const base = withoutTrailingSeparators(home);
  const full = path.trim();
  if (!base || !full) return full;
  const comparable = ignoresCase(base, full)
    ? (text: string) => text.toLowerCase()
    : (text: string) => text;
  if (comparable(withoutTrailingSeparators(full)) === comparable(base)) return "";
  const start = base + separatorOf(base);
  return comparable(full).startsWith(comparable(start)) ? full.slice(start.length) : full;
}

/** A directory below the home, also for paths that lead elsewhere: those move there. */
export function joinUnderHome(home: string, part: string): string {
  const base = withoutTrailingSeparators(home);
  const typed = part.trim();
  if (!base || !typed) return typed;
  const rest = relativeToHome(base, typed).replace(/^([a-z]:)?[\\/]*/i, "");
  return rest ? base + separatorOf(base) + rest : base;
}

/** Where a server's installation has the backup tool. */
export function defaultOstrabackupPath(basedir: string): string {
  if (!basedir.trim()) return "";
  const separator = separatorOf(basedir);
  const program = separator === "\\" ? "ostrabackup.exe" : "ostrabackup";
  return [withoutTrailingSeparators(basedir), "bin", program].join(separator);
}
