import { expect, it } from "vitest";
import {
  defaultOstrabackupPath,
  joinUnderHome,
  normalizeBackupPath,
  relativeToHome,
} from "./paths";

it.each([
  ["C:\\Backups\\.\\data\\..\\x\\", true, "c:/backups/x"],
  ["D:/Backups", false, "d:/Backups"],
  ["/a/b/../../..", false, "/.."],
  ["a/../..", false, ".."],
  ["~/backups//./x/", false, "~/backups/x"],
  ["", false, "."],
  ["/", false, "/"],
])("normalizes %j", (path, lowerCase, normalized) => {
  expect(normalizeBackupPath(path, lowerCase)).toBe(normalized);
});

it.each([
  ["/h", "/h/", ""],
  ["/h/", " /h/x/y ", "x/y"],
  ["/h", "/hx", "/hx"],
  ["/h", "/H/x", "/H/x"],
  ["C:\\B", "c:\\b\\x", "x"],
  ["", "/x", "/x"],
])("shows what follows the home %j in %j", (home, path, relative) => {
  expect(relativeToHome(home, path)).toBe(relative);
});

it.each([
  ["~/backups", "/tmp/x", "~/backups/tmp/x"],
  ["/var/backups/", "/var/backups/data", "/var/backups/data"],
  ["/h", "/", "/h"],
  ["/h", " ", ""],
  ["C:\\B", "d:\\x\\y", "C:\\B\\x\\y"],
  ["C:\\B", "c:\\b\\x", "C:\\B\\x"],
])("keeps in the home %j what is typed as %j", (home, part, path) => {
  expect(joinUnderHome(home, part)).toBe(path);
});

it.each([
  ["", ""],
  ["/usr/", "/usr/bin/ostrabackup"],
  ["C:\\Ostra\\", "C:\\Ostra\\bin\\ostrabackup.exe"],
])("finds the tool of %j", (basedir, path) => {
  expect(defaultOstrabackupPath(basedir)).toBe(path);
});
