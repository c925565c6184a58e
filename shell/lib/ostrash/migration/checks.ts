import {
  MigrationCheckStatus as CheckStatus,
  MigrationMessageLevel as Level,
  type MigrationIssue,
  type MigrationStepData,
  type MigrationSubStepId,
} from "../../../../protocol/migration-records";
import { quoted } from "../../../../protocol/quoted-names";
import { EngineError, errorCode } from "../engines/engine";
import { reservedWords } from "../engines/ostra/reading/cursor";
import { nameKey } from "../engines/ostra/types/names";
import type { BrokenObject } from "./copying/tasks";
import type { NamedObject, Selection } from "./selection";
import type { Source } from "./source";

export type ChecksData = MigrationStepData[MigrationSubStepId.MIGRATION_CHECKS];

export const excludeObject = "EXCLUDE_OBJECT";
const ignore = "IGNORE";

type Chosen = (object: NamedObject) => boolean;

/** What a check may ask. */
interface Question {
  source: Source;
  /** Without what the findings of earlier checks leave out. */
  isChosen: Chosen;
  hasAccount(account: string): boolean;
  leftOut: NamedObject[];
  rehearse: Rehearsal;
}

/** Finds what cannot be used any more once the selection and these objects have been left out. */
export type Rehearsal = (leftOut: NamedObject[]) => Promise<BrokenObject[]>;

/** What one check looks for. The first choice is what the assistant proposes. */
interface Check {
  id: string;
  isForUpgrade?: boolean;
  title: string;
  description: string;
  level: Level;
  choices: string[];
  find(question: Question): Promise<NamedObject[] | BrokenObject[]>;
}

const tables = async (source: Source, sql: string): Promise<NamedObject[]> =>
  (await source.query(sql)).map(({ s, t }) => ({
    kind: "table",
    schema: String(s),
    name: String(t),
  }));

const baseTables =
  "SELECT table_schema AS s, table_name AS t FROM information_schema.tables WHERE table_type = 'BASE TABLE'";

/** The objects that cannot be read, by the numbers of the errors that matter. */
async function unreadable(source: Source, all: NamedObject[], errors: number[]) {
  const found: NamedObject[] = [];
  for (const one of all) {
    try {
      await source.query(`SELECT 1 FROM ${quoted(one.schema, one.name)} LIMIT 0`);
    } catch (error) {
      if (!(error instanceof EngineError)) throw error;
      if (error.code === errorCode.statementKilled) throw error;
      if (errors.includes(error.code)) found.push(one);
    }
  }
  return found;
}

const commandDenied = 1142;
const missingParts = [1054, 1146, 1305, 1356, 1449];

const checks: Check[] = [
  {
    id: "reserved_names",
    isForUpgrade: true,
    title: "Names that are reserved words",
    description:
      "Statements have to put these names in backticks: <code>SELECT * FROM `order`</code>.",
    level: Level.NOTICE,
    choices: [ignore, excludeObject],
    find: async ({ source }) => {
      const rows = await source.query(
        "SELECT table_schema AS s, table_name AS t, table_type AS k FROM information_schema.tables",
      );
      return rows
        .filter(({ t }) => reservedWords.has(String(t).toUpperCase()))
        .map(({ s, t, k }) => ({
          kind: k === "VIEW" ? "view" : "table",
          schema: String(s),
          name: String(t),
        }));
    },
  },
  {
    id: "character_sets",
    isForUpgrade: true,
    title: "Tables with older character sets",
    description:
      "Texts in these tables cannot hold every character. They are copied as they are; <code>utf8mb4</code> is the character set for new ones.",
    level: Level.NOTICE,
    choices: [ignore, excludeObject],
    find: ({ source }) =>
      tables(
        source,
        `SELECT DISTINCT table_schema AS s, table_name AS t FROM information_schema.columns
         WHERE character_set_name IS NOT NULL AND character_set_name NOT IN ('utf8mb4', 'binary')`,
      ),
  },
  {
    id: "no_primary_key",
    title: "Tables without a primary key",
    description:
      "High availability and Vantor clusters need a primary key in every table. Without one, these tables are copied, but changing them can be slow.",
    level: Level.WARNING,
    choices: [ignore, excludeObject],
    find: async ({ source }) => {
      const rows = await source.query(
        `SELECT table_schema AS s, table_name AS t FROM information_schema.table_constraints
         WHERE constraint_type = 'PRIMARY KEY'`,
      );
      const known = new Set(rows.map(({ s, t }) => JSON.stringify([s, t])));
      const all = await tables(source, baseTables);
      return all.filter(({ schema, name }) => !known.has(JSON.stringify([schema, name])));
    },
  },
  {
    id: "unreadable_tables",
    title: "Tables that the source account may not read",
    description: "Grant it <code>SELECT</code> on them and check again, or leave them out.",
    level: Level.ERROR,
    choices: [excludeObject],
    find: ({ isChosen, source }) => unreadableTables(source, isChosen),
  },
  {
    id: "missing_parents",
    title: "Tables that refer to tables which are left out",
    description: "Rows of these tables belong to rows of others that you have excluded.",
    level: Level.ERROR,
    choices: [excludeObject],
    find: async ({ isChosen, source }) => {
      const rows = await source.query(
        `SELECT constraint_schema AS s, table_name AS t, referenced_table_name AS p
         FROM information_schema.referential_constraints`,
      );
      const links = rows.map((row) => ({
        schema: String(row.s),
        name: String(row.t),
        parent: String(row.p),
      }));
      return withoutParents(links, isChosen);
    },
  },
  {
    id: "broken_views",
    title: "Views that cannot be used",
    description: "They refer to tables, columns or accounts that do not exist.",
    level: Level.WARNING,
    choices: [ignore, excludeObject],
    find: ({ isChosen, source }) => brokenViews(source, isChosen),
  },
  {
    id: "missing_definers",
    title: "Views that belong to accounts which are left out",
    description:
      "They run with the rights of these accounts. On the new server they work as soon as such an account is there.",
    level: Level.WARNING,
    choices: [ignore, excludeObject],
    find: async ({ hasAccount, source }) => {
      const accounts = (await source.accounts()).filter(hasAccount);
      const rows = await source.query(
        `SELECT table_schema AS s, table_name AS t, definer AS d FROM information_schema.views
         WHERE security_type = 'DEFINER'`,
      );
      return rows
        .filter(({ d }) => !accounts.includes(String(d)))
        .map(({ s, t }): NamedObject => ({ kind: "view", schema: String(s), name: String(t) }));
    },
  },
  {
    id: "missing_parts",
    title: "Views and triggers that need something which is left out",
    description: "Without it they cannot be used. Leave them out too, or change your selection:",
    level: Level.ERROR,
    choices: [excludeObject],
    find: ({ leftOut, rehearse }) => rehearse(leftOut),
  },
];

/** Those that the source's account may not read. */
export async function unreadableTables(source: Source, isChosen: Chosen) {
  if (await source.holdsEverywhere(["SELECT"])) return [];
  const all = (await tables(source, baseTables)).filter(isChosen);
  return unreadable(source, all, [commandDenied]);
}

/** Those that cannot be used at the source itself. */
export async function brokenViews(source: Source, isChosen: Chosen): Promise<NamedObject[]> {
  const rows = await source.query(
    "SELECT table_schema AS s, table_name AS t FROM information_schema.views",
  );
  const views = rows.map(
    ({ s, t }): NamedObject => ({ kind: "view", schema: String(s), name: String(t) }),
  );
  return unreadable(source, views.filter(isChosen), missingParts);
}

/** Tables whose parent stays behind, and then those whose parent is one of these. */
function withoutParents(
  links: { schema: string; name: string; parent: string }[],
  isChosen: Chosen,
): NamedObject[] {
  const found = new Map<string, NamedObject>();
  const key = (schema: string, name: string) => nameKey(JSON.stringify([schema, name]));
  for (let count = -1; count < found.size; ) {
    count = found.size;
    for (const { schema, name, parent } of links) {
      const stays = (table: string) =>
        found.has(key(schema, table)) || !isChosen({ kind: "table", schema, name: table });
      if (!stays(name) && stays(parent)) {
        found.set(key(schema, name), { kind: "table", schema, name });
      }
    }
  }
  return [...found.values()];
}

export interface FoundIssue extends MigrationIssue {
  found: NamedObject[];
  /** Whether the checks that came after it took its objects for left out. */
  isLeftOut: boolean;
}

const nameOf = ({ kind, name, schema }: NamedObject) => `${kind}:${schema}.${name}`;

/** The reasons as markup, as many as anybody reads. */
function listed(broken: BrokenObject[]): string {
  const plain = (text: string) => text.replace(/[&<>"]/g, (mark) => `&#${mark.charCodeAt(0)};`);
  const lines = broken
    .slice(0, 20)
    .map(({ object, reason }) => `<li>${plain(`${object.schema}.${object.name}: ${reason}`)}</li>`);
  return lines.length > 0 ? `<ul>${lines.join("")}</ul>` : "";
}

const noProgress = {
  completed: 0,
  total: 0,
  currentCheck: -1,
  completedChecks: 0,
  totalChecks: 0,
  currentCheckTitle: "",
  detail: "",
};

export const pendingChecks: ChecksData = {
  checkStatus: CheckStatus.PENDING,
  checkProgress: noProgress,
  issues: [],
};

export const areRunning = ({ checkStatus }: ChecksData) =>
  checkStatus === CheckStatus.RUNNING_UPGRADE_CHECKS ||
  checkStatus === CheckStatus.RUNNING_COMPATIBILITY_CHECKS;

/** The server's own schemas are never migrated. */
export async function chosenObjects(source: Source, selection: Selection): Promise<Chosen> {
  const schemas = new Set(await source.schemas());
  return (object) => schemas.has(object.schema) && selection.has(object);
}

export interface ChecksRun {
  source: Source;
  selection: Selection;
  /** What the user has decided about earlier findings, by the check. */
  resolutions: Record<string, string>;
  rehearse: Rehearsal;
  signal: AbortSignal;
  report(data: ChecksData): void;
}

/**
 * Looks through the source for whatever could surprise on the new server, and reports after each
 * check. Rejects when the signal ends it.
 */
export async function runChecks({
  rehearse,
  report,
  resolutions,
  selection,
  signal,
  source,
}: ChecksRun): Promise<ChecksData> {
  const issues: FoundIssue[] = [];
  const checkProgress = { ...noProgress, total: checks.length, totalChecks: checks.length };
  // Who has asked for the checks hears at once that they run.
  report({ checkStatus: CheckStatus.RUNNING_UPGRADE_CHECKS, checkProgress, issues });
  const isSelected = await chosenObjects(source, selection);
  const hasAccount = (account: string) => selection.hasAccount(account);
  const leftOut: NamedObject[] = [];
  const names = new Set<string>();
  const isChosen = (one: NamedObject) => isSelected(one) && !names.has(nameOf(one));
  await source.whileWanted(signal, async () => {
    for (const [index, check] of checks.entries()) {
      signal.throwIfAborted();
      const { id: checkId, title, description, level, choices } = check;
      report({
        checkStatus: check.isForUpgrade
          ? CheckStatus.RUNNING_UPGRADE_CHECKS
          : CheckStatus.RUNNING_COMPATIBILITY_CHECKS,
        checkProgress: {
          completed: index,
          total: checks.length,
          currentCheck: index,
          completedChecks: index,
          totalChecks: checks.length,
          currentCheckTitle: title,
          detail: "",
        },
        issues,
      });
      const answer = await check.find({ source, isChosen, hasAccount, leftOut, rehearse });
      const reasons = answer.flatMap((one) => ("reason" in one ? one : []));
      const found = answer.map((one) => ("reason" in one ? one.object : one)).filter(isChosen);
      if (found.length === 0) continue;
      const isLeftOut = (resolutions[checkId] ?? choices[0]) === excludeObject;
      issues.push({
        checkId,
        level,
        title,
        description: description + listed(reasons),
        objects: found.map(nameOf),
        choices,
        found,
        isLeftOut,
      });
      if (!isLeftOut) continue;
      leftOut.push(...found);
      for (const one of found) names.add(nameOf(one));
    }
    signal.throwIfAborted();
  });
  return {
    checkStatus: CheckStatus.DONE,
    checkProgress: {
      ...noProgress,
      completed: checks.length,
      total: checks.length,
      currentCheck: checks.length,
      completedChecks: checks.length,
      totalChecks: checks.length,
    },
    issues,
  };
}
