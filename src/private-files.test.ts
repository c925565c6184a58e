import { chmodSync, mkdirSync, mkdtempSync, rmSync, statSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, expect, it } from "vitest";
import { createPrivateFiles, restrictWindowsAccess } from "./private-files";

const folder = mkdtempSync(join(tmpdir(), "private-files-"));
afterAll(() => rmSync(folder, { recursive: true }));
const modeOf = (path: string) => statSync(path).mode & 0o777;

it.runIf(process.platform !== "win32")("closes new and existing folders to other users", () => {
  const { ensurePrivateDirectory } = createPrivateFiles();
  const open = join(folder, "open");
  mkdirSync(open);
  chmodSync(open, 0o777);
  for (const path of [open, join(folder, "new", "deep")]) {
    ensurePrivateDirectory(path);
    expect(modeOf(path)).toBe(0o700);
  }
});

it.runIf(process.platform === "linux")("says where no folder can be made", () => {
  const { ensurePrivateDirectory } = createPrivateFiles();
  expect(() => ensurePrivateDirectory("/proc/none/deep")).toThrow("ENOENT");
  expect(() => ensurePrivateDirectory("/dev/null/deep")).toThrow("ENOTDIR");
});

it.each([
  [true, "D:P(A;OICI;FA;;;$user)(A;OICI;FA;;;BA)(A;OICI;FA;;;SY)", "Directory"],
  [false, "D:P(A;;FA;;;$user)(A;;FA;;;BA)(A;;FA;;;SY)", "File"],
])("replaces the access list on Windows (folder: %s)", (isDirectory, descriptor, kind) => {
  const path = "C:\\it's $(odd)\\Müller";
  let call: [string, string[]] | undefined;
  restrictWindowsAccess(path, isDirectory, (program, args) => {
    call = [program, args];
  });
  expect(call?.[0]).toBe("powershell.exe");
  expect(call?.[1].slice(0, -1)).toEqual([
    "-NoLogo",
    "-NoProfile",
    "-NonInteractive",
    "-EncodedCommand",
  ]);
  const script = Buffer.from(call?.[1].at(-1) ?? "", "base64").toString("utf16le");
  expect(script).toContain(`"${descriptor}"`);
  expect(script).toContain(`[System.IO.${kind}]::SetAccessControl($path, $security)`);
  expect(script).toContain(`'${Buffer.from(path).toString("base64")}'`);
  expect(script).not.toContain("odd");
});
