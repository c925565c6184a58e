/*
 * Pins down which job drafts may be saved and which problem is named for the others. The cases
 * start from one sample profile and change a few fields of it, so a failure points at those
 * fields. jobProblem judges finished drafts, while the last two groups check jobDraft itself:
 * where it puts a new job, and which entries it refuses to turn into a draft.
 */
import { expect, it } from "vitest";
import type { BackupProfileEntry } from "../../../protocol/backup-records";
import { type BackupProfileDraft, jobDraft } from "./job-draft";
import { jobProblem } from "./job-rules";
import { profile } from "./testing/samples";

const home = "~/backups";
const outside = {
  message: "Backup storage directory must be inside the backup home.",
  tab: "storage",
};
const nowhere = { message: "Enter a backup storage directory.", tab: "storage" };
const badName = "The profile name contains characters that cannot be used in a filename.";

it.each<[Partial<BackupProfileDraft>, object | undefined]>([
  [{}, undefined],
  [{ label: " " }, { message: "Enter a profile name." }],
  [{ label: "a/b" }, { message: badName }],
  [{ destination: " " }, { message: "Enter a backup storage directory." }],
  [{ destination: "~/backups/" }, nowhere],
  [{ destination: "~/backups/x/.." }, nowhere],
  [{ destination: "~/backups/../x" }, outside],
  [{ destination: "~/backups2" }, outside],
  [{ destination: "~/backups\\..\\x" }, outside],
  [{ destination: "~/BACKUPS/x" }, outside],
  [
    { compress: true, applyLog: true },
    { message: "Compress cannot be used with backup-and-apply-log." },
  ],
  [{ partialMode: "filters", includeTables: " " }, { tab: "contents" }],
  [{ partialMode: "filters", excludeTables: "x" }, undefined],
])("judges a job with %o", (part, problem) => {
  // The changed fields are spread last so that they win over those of the draft. toEqual treats an
  // undefined key like an absent one.
  expect(jobProblem(home, { ...jobDraft(profile, "edit"), ...part })).toEqual(problem);
});

it("compares Windows paths as Windows does, and names wrong schedules", () => {
  const draft = jobDraft(profile, "edit");
  expect(jobProblem("C:\\Backups", { ...draft, destination: "c:/backups/x" })).toBeUndefined();
  const fullSchedule = { ...draft.fullSchedule, enabled: true, interval: "99" };
  expect(jobProblem(home, { ...draft, fullSchedule })?.tab).toBe("schedule");
  expect(jobProblem("", draft)?.message).toMatch("Configure a backup home directory");
});

it("starts a new job in the home's data directory", () => {
  // The slash at the end of the home must not be doubled: "/h/" gives "/h/data", not "/h//data".
  expect(jobDraft({ ...profile, destination: "/h/" }, "new").destination).toBe("/h/data");
});

it.each([
  [{ storageType: "cloud" }, "stored in the cloud"],
  [{ cloudService: undefined }, "Backup profile defaults must be supplied by the profile."],
  [{ incrementalBase: "toString" }, "Backup profile defaults must be supplied by the profile."],
])("refuses to edit a job with %o", (part, reason) => {
  // "toString" is a name that plain objects inherit, so a lookup that follows the prototype chain
  // would take it for a known base.
  expect(() => jobDraft({ ...profile, ...part } as BackupProfileEntry, "edit")).toThrow(reason);
});
