import { mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import type { BackupJobSettings } from "../../../../protocol/backup-records";
import { BackupHome } from "./home";
import { newJob, nextRun } from "./jobs";

let folder: string;
let home: BackupHome;

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), "ostra-backups-"));
  home = new BackupHome(folder);
  const names = { uuid: "", datadir: "", basedir: "", version: "", edition: "", account: "" };
  home.saveServer({ ...names, options: {} });
});
afterEach(() => rmSync(folder, { recursive: true }));

const save = (settings: Partial<BackupJobSettings>, configPath: string | null = null) => {
  const all = { ...newJob, label: "Daily", destination: join(folder, "data"), ...settings };
  return home.jobs.save(all, configPath);
};

it("keeps a job's identity through a new name, and takes no name twice", () => {
  const daily = save({});
  expect(() => save({ label: "DAILY" })).toThrow('already a backup job named "DAILY"');
  const weekly = save({ label: "Weekly", comments: "é😀" }, daily.configPath);
  expect(home.jobs.list()).toEqual([{ ...daily, ...weekly, uuid: daily.uuid }]);
  expect(() => save({}, daily.configPath)).toThrow("no longer there");
  expect(() => save({}, "/etc/passwd")).toThrow("no job of this backup home");
});

it("keeps no job waiting for a time to which a clock was once set", () => {
  const now = Date.now();
  vi.useFakeTimers({ toFake: ["Date"], now: now + 365 * 86_400_000 });
  save({ fullSchedule: { ...newJob.fullSchedule, enabled: true, interval: 1, frequency: 1 } });
  vi.useRealTimers();
  home.jobs.scheduled(now);
  const next = nextRun(home.jobs.list()[0], "full")!.getTime();
  expect((next - now) / 3_600_000).toBeLessThanOrEqual(25);
});

it("shows a job whose file is damaged beside the others, and lets it be made anew", () => {
  const { configPath } = save({});
  save({ label: "Weekly" });
  writeFileSync(configPath, "{ half");
  const [damaged, weekly] = home.jobs.list();
  expect([damaged, weekly]).toMatchObject([
    { label: "Daily", isDamaged: true },
    { label: "Weekly" },
  ]);
  save({}, configPath);
  home.jobs.remove(weekly.uuid);
  expect(home.jobs.list().map(({ isDamaged }) => isDamaged)).toEqual([undefined]);
});

it.each<[Partial<BackupJobSettings>, string]>([
  [{ label: "../x" }, "cannot be used in a filename"],
  [{ label: "a\nb" }, "cannot be used in a filename"],
  [{ label: "é".repeat(120) }, "too long"],
  [{ destination: "HOME" }, "Enter a backup storage directory"],
  [{ destination: "HOME/../x" }, "must be inside the backup home"],
  [{ destination: "HOMEx/data" }, "must be inside the backup home"],
  [{ destination: "HOME/ostrabackup/jobs" }, "is needed for jobs and logs"],
  [{ compress: true, applyLog: true }, "Compress cannot be used with backup-and-apply-log"],
  [{ compress: true, applyLog: false, compressMethod: "rar" }, "no method of compression"],
  [{ partial: true }, "Enter an include or exclude expression"],
  [{ partial: true, includeTables: "shop.(" }, "The tables cannot be selected"],
  [{ storageType: "s3" }, "only be stored on this machine"],
])("refuses %o", (settings, problem) => {
  const destination = settings.destination?.replace("HOME", folder);
  expect(() => save({ ...settings, ...(destination && { destination }) })).toThrow(problem);
  expect(home.jobs.list()).toEqual([]);
});
