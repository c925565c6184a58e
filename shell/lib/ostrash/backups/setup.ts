import {
  accessSync,
  constants,
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  statSync,
} from "node:fs";
import { userInfo } from "node:os";
import { join } from "node:path";
import type {
  BackupHomeValidation,
  CheckStatus,
  DataFolderOwner,
  LocalAccessResult,
} from "../../../../protocol/backup-records";
import { isInside } from "../files";
import type { BackupHome, HomeServer } from "./home";
import { failureText } from "./texts";

const ok = (message: string): CheckStatus => ({ tone: "ok", message });
const warn = (message: string): CheckStatus => ({ tone: "warn", message });

/** Whose the server's files are, and who wants to read them. */
export function ownerOf(datadir: string): DataFolderOwner {
  const { uid, gid } = statSync(datadir, { throwIfNoEntry: false }) ?? {};
  return {
    datadir,
    datadirOwner: nameIn("/etc/passwd", uid),
    datadirGroup: nameIn("/etc/group", gid),
    currentOsUser: currentUser(),
  };
}

function currentUser(): string {
  try {
    return userInfo().username;
  } catch {
    // An account without a name.
    return String(process.getuid?.() ?? "");
  }
}

/** Both files have lines like "name:x:1000:…". */
function nameIn(file: string, id: number | undefined): string {
  if (id === undefined) return "Unknown";
  const lines = existsSync(file) ? readFileSync(file, "utf8").split("\n") : [];
  return (
    lines.map((line) => line.split(":")).find((parts) => parts[2] === String(id))?.[0] ?? `${id}`
  );
}

/** Whether the user can read all of the server's files, as a backup has to. */
export function checkAccess(datadir: string): LocalAccessResult {
  const owner = ownerOf(datadir);
  const problem = readingProblem(datadir);
  return {
    ...owner,
    valid: problem === undefined,
    userStatus: ok(`Davenloft runs as ${owner.currentOsUser}.`),
    datadirStatus: problem ? warn(problem) : ok("The data directory can be read."),
  };
}

function readingProblem(datadir: string): string | undefined {
  try {
    accessSync(datadir, constants.R_OK | constants.X_OK);
    for (const name of readdirSync(datadir)) accessSync(join(datadir, name), constants.R_OK);
    return undefined;
  } catch (error) {
    return failureText(error);
  }
}

type ServerPlace = Pick<HomeServer, "uuid" | "datadir">;

/** Whether a folder can be the backup home of a server. */
export function checkHome(home: BackupHome, server: ServerPlace): BackupHomeValidation {
  const { path } = home;
  const exists = existsSync(path);
  const problem = exists ? homeProblem(home, server) : "The directory does not exist.";
  const valid = problem === undefined;
  const status = valid ? usableHome(home, server) : warn(problem);
  return { valid, exists, status, backupHomePath: path };
}

function usableHome(home: BackupHome, server: ServerPlace): CheckStatus {
  if (!home.server || home.belongsTo(server)) return ok("The directory can be used for backups.");
  return warn(
    `The directory has the backups of a server that is no longer in ${home.server.datadir}. This one goes on with them.`,
  );
}

function homeProblem(home: BackupHome, server: ServerPlace): string | undefined {
  const { path } = home;
  const { datadir } = server;
  if (isInside(path, datadir) || isInside(datadir, path)) {
    return "Backups and the data directory of the server must not lie within each other.";
  }
  try {
    const found = statSync(path);
    if (!found.isDirectory()) return "This is a file, not a directory.";
    if (process.getuid) {
      if (found.uid !== process.getuid())
        return `The directory does not belong to ${currentUser()}.`;
      // One that is empty, as a new one, is closed when the backups are set up.
      if (found.mode & 0o077 && readdirSync(path).length > 0) {
        return "Others can open the directory. Allow only its owner to: chmod 700.";
      }
    }
    accessSync(path, constants.R_OK | constants.W_OK | constants.X_OK);
    const isFree = !home.server || home.belongsTo(server) || home.isAbandoned;
    return isFree ? undefined : othersHome(home);
  } catch (error) {
    return failureText(error);
  }
}

export function othersHome({ isAbandoned, ownerFile, server }: BackupHome): string {
  const advice = isAbandoned
    ? "Set up the backups of this one there"
    : `If this one is to take its place, move "${ownerFile}" away and set up the backups again`;
  return `The directory has the backups of another server, in ${server?.datadir}. ${advice}: they stay as they are.`;
}

/** Makes the folder, open to its owner alone. */
export function createHome(home: BackupHome, server: ServerPlace): BackupHomeValidation {
  try {
    if (!isInside(home.path, server.datadir))
      mkdirSync(home.path, { recursive: true, mode: 0o700 });
  } catch (error) {
    throw new Error(failureText(error), { cause: error });
  }
  return checkHome(home, server);
}
