import { createHash } from "node:crypto";
import { createReadStream, existsSync, readFileSync, renameSync } from "node:fs";
import { chmod, copyFile, mkdir, mkdtemp, open, readdir, rm, rmdir } from "node:fs/promises";
import { dirname, join } from "node:path";
import { pipeline } from "node:stream/promises";
import type {
  LegacyDiscovery,
  LegacyImportIssue,
  LegacyImportReport,
  LegacyProjectOptions,
} from "../../../../protocol/legacy-records";
import { isRecord } from "../arguments";
import type { CommandContext } from "../commands/command";
import { writeWhole } from "../files";
import { Projects } from "../migration/projects";
import { entriesOf, issueOf, type OlderTool, olderTools, pathOf, TakenItems } from "./older-tools";

interface LegacyProject {
  key: string;
  /** The name of its folder. */
  name: string;
  folder: string;
  /** The private keys among its SSH keys, by file name. */
  sshKeys: string[];
}

interface ProjectSource {
  tool: OlderTool;
  projects: LegacyProject[];
  issues: LegacyImportIssue[];
}

/** Projects of the older migration assistant that the user has not had yet. */
export class WaitingProjects {
  private readonly sources: ProjectSource[];
  private readonly taken: TakenItems;

  constructor(private readonly context: CommandContext) {
    this.taken = new TakenItems(context.store, context.userId);
    this.sources = (Object.keys(olderTools) as OlderTool[])
      .map((tool) => this.find(tool))
      .filter(({ issues, projects }) => issues.length + projects.length > 0);
  }

  describe(): LegacyDiscovery["projects"] {
    if (this.sources.length === 0) return undefined;
    const projects = this.sources.flatMap((source) => source.projects);
    return {
      sources: this.sources.map(({ issues, projects, tool }) => ({
        id: tool,
        label: olderTools[tool].label,
        projectCount: projects.length,
        issueCount: issues.length,
        copyPending: projects.length > 0,
      })),
      sshKeyCount: projects.reduce((sum, { sshKeys }) => sum + sshKeys.length, 0),
      issues: this.sources.flatMap(({ issues }) => issues),
    };
  }

  async import(options: LegacyProjectOptions): Promise<LegacyImportReport[]> {
    const reports: LegacyImportReport[] = [];
    for (const source of this.sources) {
      if (options.sourceIds.includes(source.tool)) {
        reports.push(await this.importSource(source, options));
      }
    }
    return reports;
  }

  private find(tool: OlderTool): ProjectSource {
    const source: ProjectSource = { tool, projects: [], issues: [] };
    const place = pathOf(tool, "migration");
    try {
      for (const entry of entriesOf(place)) {
        const folder = join(place, entry.name);
        if (!entry.isDirectory() || !existsSync(join(folder, projectFile))) continue;
        try {
          const key = TakenItems.keyOf(tool, [entry.name, checkedContent(folder)]);
          if (this.taken.has(key)) continue;
          const sshKeys = entriesOf(join(folder, sshFolder))
            .filter((file) => file.isFile() && !file.name.endsWith(".pub"))
            .map(({ name }) => name);
          source.projects.push({ key, name: entry.name, folder, sshKeys });
        } catch (error) {
          source.issues.push(issueOf(entry.name, error));
        }
      }
    } catch (error) {
      source.issues.push(issueOf(place, error));
    }
    return source;
  }

  private async importSource(
    { issues, projects, tool }: ProjectSource,
    options: LegacyProjectOptions,
  ): Promise<LegacyImportReport> {
    const counts = { imported: 0, merged: 0, skipped: 0 };
    const failed = [...issues];
    const cleanup = { deleted: 0, retained: 0, failed: [] as LegacyImportIssue[] };
    for (const project of projects) {
      try {
        const copied = await this.copy(project, options.copySshKeys);
        counts[copied ? "imported" : "skipped"]++;
        this.taken.add(project.key);
        await deleteOriginals(project, copied ?? [], options, cleanup);
      } catch (error) {
        failed.push(issueOf(project.name, error));
        cleanup.retained += 1 + project.sshKeys.length;
      }
    }
    const mayDelete = options.deleteSources || options.deleteSshKeys;
    return {
      phase: "migrationAssistantProjects",
      sourceId: tool,
      ...counts,
      warnings: [],
      failed,
      ...(mayDelete && { cleanup }),
    };
  }

  /**
   * Copies a project, which appears among the others when all of it is there and equal. Resolves with
   * the copied files, or with nothing when it was there before.
   */
  private async copy(project: LegacyProject, withSshKeys: boolean): Promise<string[] | undefined> {
    // The same project gets the same name, so that a crash cannot lead to two copies.
    const id = `${project.name}_${project.key.slice(0, 6)}`;
    const copy = new Projects(this.context.folder).folderOf({ id });
    if (existsSync(copy)) return undefined;
    await mkdir(dirname(copy), { recursive: true, mode: 0o700 });
    // Nothing without a project.json counts as a project, so that file comes last.
    const unfinished = await mkdtemp(`${copy}.`);
    try {
      const record = readRecord(join(project.folder, projectFile));
      const files = (await filesOf(project.folder)).filter(
        (file) => file !== projectFile && (withSshKeys || !isSshKey(file)),
      );
      for (const file of files) await copyWhole(join(project.folder, file), join(unfinished, file));
      for (const file of files) {
        if (!(await isEqual(join(project.folder, file), join(unfinished, file)))) {
          throw new Error(`"${file}" was changed while it was copied. Close the older tool first.`);
        }
      }
      const owned = { openedAt: 0, ...record, id, owner: this.context.userId };
      writeWhole(join(unfinished, projectFile), JSON.stringify(owned, undefined, 2));
      renameSync(unfinished, copy);
      return [projectFile, ...files];
    } finally {
      await rm(unfinished, { recursive: true, force: true });
    }
  }
}

/** Deletes what was copied, as far as the user wants that. A project counts as one, and each key. */
async function deleteOriginals(
  { folder, name, sshKeys }: LegacyProject,
  copied: string[],
  { copySshKeys, deleteSources, deleteSshKeys }: LegacyProjectOptions,
  cleanup: NonNullable<LegacyImportReport["cleanup"]>,
): Promise<void> {
  const originals = [
    { item: name, files: copied.filter((file) => !isSshKey(file)), isUnwanted: deleteSources },
    ...sshKeys.map((key) => ({
      item: join(name, sshFolder, key),
      files: copied.filter((file) => [key, `${key}.pub`].some((n) => file === join(sshFolder, n))),
      isUnwanted: copySshKeys && deleteSshKeys,
    })),
  ];
  for (const { files, isUnwanted, item } of originals) {
    try {
      const goes = isUnwanted && files.length > 0;
      // The project.json first: without it, what a crash leaves here is no project any more.
      if (goes) for (const file of files) await rm(join(folder, file), { force: true });
      cleanup[goes ? "deleted" : "retained"]++;
    } catch (error) {
      cleanup.retained++;
      cleanup.failed.push(issueOf(item, error));
    }
  }
  // Empty folders that have to stay harm nobody.
  if (deleteSources) await removeEmptyFolders(folder).catch(() => {});
}

const projectFile = "project.json";
const sshFolder = "ssh";
const isSshKey = (file: string) => dirname(file) === sshFolder;

/** What a project is about. Fails when the migration assistant could not open it. */
function checkedContent(folder: string): unknown {
  const project = readRecord(join(folder, projectFile));
  const { address, name } = project;
  if (!address || typeof address !== "string" || typeof name !== "string") {
    throw new Error("Its file project.json names no source.");
  }
  const planFile = join(folder, "plan.json");
  if (!existsSync(planFile)) return [name, address];
  const plan = readRecord(planFile);
  if (!Array.isArray(plan.steps)) throw new Error(`The file "${planFile}" holds no plan.`);
  return [name, address, plan];
}

function readRecord(file: string): Record<string, unknown> {
  const text = readFileSync(file, "utf8");
  let content: unknown;
  try {
    content = JSON.parse(text);
  } catch {
    // Told below.
  }
  if (!isRecord(content)) throw new Error(`The file "${file}" is damaged.`);
  return content;
}

/** All files below a folder, by their paths from there. Links are left alone. */
async function filesOf(folder: string): Promise<string[]> {
  const entries = await readdir(folder, { recursive: true, withFileTypes: true });
  return entries
    .filter((entry) => entry.isFile())
    .map((entry) => join(entry.parentPath, entry.name).slice(folder.length + 1));
}

/** Copies a file for its user's eyes only. It is on the disk then, so the original may go. */
async function copyWhole(file: string, target: string): Promise<void> {
  await mkdir(dirname(target), { recursive: true, mode: 0o700 });
  await copyFile(file, target);
  await chmod(target, 0o600);
  const written = await open(target, "r+");
  await written.datasync().finally(() => written.close());
}

const isEqual = async (file: string, other: string) =>
  (await hashOf(file)) === (await hashOf(other));

async function hashOf(file: string): Promise<string> {
  const content = createHash("sha256");
  await pipeline(createReadStream(file), content);
  return content.digest("hex");
}

async function removeEmptyFolders(folder: string): Promise<void> {
  const entries = await readdir(folder, { withFileTypes: true });
  for (const entry of entries) {
    if (entry.isDirectory()) await removeEmptyFolders(join(folder, entry.name));
  }
  if ((await readdir(folder)).length === 0) await rmdir(folder);
}
