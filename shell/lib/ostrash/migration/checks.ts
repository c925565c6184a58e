import {
  MigrationCheckStatus as CheckStatus,
  MigrationMessageLevel as Level,
  type MigrationIssue,
  type MigrationStepData,
  type MigrationSubStepId,
} from "../../../../protocol/migration-records";
import { EngineError, errorCode } from "../engines/engine";
import { reservedWords } from "../engines/ostra/reading/cursor";
import type { NamedObject, Selection } from "./selection";
import type { Source } from "./source";

export type ChecksData = MigrationStepData[MigrationSubStepId.MIGRATION_CHECKS];

export const excludeObject = "EXCLUDE_OBJECT";
const ignore = "IGNORE";

type Chosen = (object: NamedObject) => boolean;

/** What one check looks for. The first choice is what the assistant proposes. */
interface Check {
  id: string;
  isForUpgrade?: boolean;
  title: string;
  description: string;
  level: Level;
  choices: string[];
  find(source: Source, isChosen: Chosen): Promise<NamedObject[]>;
}

const quoted = (name: string) => `\`${name.replaceAll("`", "``")}\``;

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
      await source.query(`SELECT 1 FROM ${quoted(one.schema)}.${quoted(one.name)} LIMIT 0`);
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

export const brokenViewsCheck = "broken_views";

const checks: Check[] = [
  {
    id: "reserved_names",
    isForUpgrade: true,
    title: "Names that are reserved words",
    description:
      "Statements have to put these names in backticks: <code>SELECT * FROM `order`</code>.",
    level: Level.NOTICE,
    choices: [ignore, excludeObject],
    find: async (source) => {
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
    find: (source) =>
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
    find: async (source) => {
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
    id: "missing_parents",
    title: "Tables that refer to tables which are left out",
    description: "Rows of these tables belong to rows of others that you have excluded.",
    level: Level.ERROR,
    choices: [excludeObject],
    find: async (source, isChosen) => {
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
    id: "unreadable_tables",
    title: "Tables that the source account may not read",
    description: "Grant it <code>SELECT</code> on them and check again, or leave them out.",
    level: Level.ERROR,
    choices: [excludeObject],
    find: unreadableTables,
  },
  {
    id: brokenViewsCheck,
    title: "Views that cannot be used",
    description: "They refer to tables, columns or accounts that do not exist.",
    level: Level.WARNING,
    choices: [ignore, excludeObject],
    find: async (source, isChosen) => {
      const rows = await source.query(
        "SELECT table_schema AS s, table_name AS t FROM information_schema.views",
      );
      const views = rows.map(
        ({ s, t }): NamedObject => ({ kind: "view", schema: String(s), name: String(t) }),
      );
      return unreadable(source, views.filter(isChosen), missingParts);
    },
  },
];

/** Those that the source's account may not read. */
export async function unreadableTables(source: Source, isChosen: Chosen) {
  if (await source.holdsEverywhere(["SELECT"])) return [];
  const all = (await tables(source, baseTables)).filter(isChosen);
  return unreadable(source, all, [commandDenied]);
}

/** Tables whose parent stays behind, and then those whose parent is one of these. */
export function withoutParents(
  links: { schema: string; name: string; parent: string }[],
  isChosen: Chosen,
): NamedObject[] {
  const found = new Map<string, NamedObject>();
  const key = (schema: string, name: string) => JSON.stringify([schema, name]).toLowerCase();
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

/**
 * Looks through the source for whatever could surprise on the new server, and reports after each
 * check. Rejects when the signal ends it.
 */
export async function runChecks(
  source: Source,
  selection: Selection,
  signal: AbortSignal,
  report: (data: ChecksData) => void,
): Promise<ChecksData> {
  const issues: FoundIssue[] = [];
  const checkProgress = { ...noProgress, total: checks.length, totalChecks: checks.length };
  // Who has asked for the checks hears at once that they run.
  report({ checkStatus: CheckStatus.RUNNING_UPGRADE_CHECKS, checkProgress, issues });
  const isChosen = await chosenObjects(source, selection);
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
      const found = (await check.find(source, isChosen)).filter(isChosen);
      if (found.length === 0) continue;
      const objects = found.map(({ kind, schema, name }) => `${kind}:${schema}.${name}`);
      issues.push({ checkId, level, title, description, objects, choices, found });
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
