import { execFileSync } from "node:child_process";
import { accessSync, chmodSync, constants, existsSync, mkdirSync, statSync } from "node:fs";
import { dirname } from "node:path";

/** Read and write for the owning user only. Takes effect when a file is created. */
const privateFileMode = 0o600;

/** What the host needs to keep its own files and folders to the user who runs it. */
export function createPrivateFiles(platform: string = process.platform) {
  return {
    privateFileMode,

    /** Creates the folder when it is missing, and closes an existing one to everybody else. */
    ensurePrivateDirectory(path: string) {
      makeFolder(path);
      if (platform === "win32") restrictWindowsAccess(path, true);
      else chmodSync(path, 0o700);
      accessSync(path, constants.W_OK);
    },

    ensurePrivateFile(path: string) {
      if (platform === "win32") restrictWindowsAccess(path, false);
      else chmodSync(path, privateFileMode);
    },
  };
}

/** Node's own way to make the folders above tries for ever where the system lets nobody make any, as in /proc. */
function makeFolder(path: string) {
  if (!existsSync(dirname(path))) makeFolder(dirname(path));
  try {
    mkdirSync(path, { mode: 0o700 });
  } catch (error) {
    if (!statSync(path, { throwIfNoEntry: false })?.isDirectory()) throw error;
  }
}

export type PrivateFiles = ReturnType<typeof createPrivateFiles>;

/**
 * Replaces the whole access list of one path: full access for the current user, the administrators
 * and the system, nothing inherited.
 */
export function restrictWindowsAccess(
  targetPath: string,
  isDirectory: boolean,
  runCommand: (program: string, args: string[]) => void = runQuietly,
) {
  // The path travels as Base64, so no character in it can change what the script does.
  const path = Buffer.from(targetPath, "utf8").toString("base64");
  const inheritance = isDirectory ? "OICI" : "";
  const kind = isDirectory ? "Directory" : "File";
  const entries = ["$user", "BA", "SY"].map((who) => `(A;${inheritance};FA;;;${who})`).join("");
  const script = [
    "$ErrorActionPreference = 'Stop'",
    `$path = [System.Text.Encoding]::UTF8.GetString([System.Convert]::FromBase64String('${path}'))`,
    "$user = [System.Security.Principal.WindowsIdentity]::GetCurrent().User.Value",
    `$descriptor = "D:P${entries}"`,
    `$security = New-Object System.Security.AccessControl.${kind}Security`,
    "$access = [System.Security.AccessControl.AccessControlSections]::Access",
    "$security.SetSecurityDescriptorSddlForm($descriptor, $access)",
    `[System.IO.${kind}]::SetAccessControl($path, $security)`,
  ].join("\n");
  const encoded = Buffer.from(script, "utf16le").toString("base64");
  runCommand("powershell.exe", [
    "-NoLogo",
    "-NoProfile",
    "-NonInteractive",
    "-EncodedCommand",
    encoded,
  ]);
}

function runQuietly(program: string, args: string[]) {
  execFileSync(program, args, { stdio: "ignore", windowsHide: true });
}
