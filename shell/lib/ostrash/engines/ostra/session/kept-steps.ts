import { isTemporary, type Surroundings, type Translation } from "../pieces/translation";
import { typeOfValue } from "../pieces/value-types";
import { accountId } from "../reading/accounts";
import type { SchemaFile } from "../storage/schema-file";
import type { NotedFiles } from "../storage/schemas";
import { tableKey } from "../types/names";
import type { ServerSession, StatementText } from "./server-session";

/** What a step has become in SQLite, and what has to stay as it is for that to hold. */
interface Kept {
  t: Translation;
  made: unknown;
  /** What the session has answered while the step was translated. */
  answers: { ask: () => unknown; answer: unknown }[];
  definitions: { schema: string; alias: string; file: SchemaFile; version: bigint }[];
  /** A number for accounts, roles and schemas as they were. */
  serverState: number;
  /** The statement for which the definitions were last compared. */
  statement: number;
}

/**
 * Steps of stored programs, which run again and again. Each is translated once, with the program's
 * variables beside it, and anew only when something has changed that it was translated for.
 */
export class KeptSteps {
  private readonly known = new WeakMap<object, Kept>();
  /** Those that depend on the values themselves. */
  private readonly changing = new WeakSet<object>();

  constructor(private readonly session: ServerSession) {}

  has(node: object): boolean {
    const kept = this.known.get(node);
    return kept !== undefined && this.holds(kept);
  }

  /** Translates something, unless it is a step that was translated before. */
  translate<T>(
    node: object,
    run: StatementText,
    translate: (t: Translation) => T,
  ): { t: Translation; made: T } {
    if (run.isStep && !this.changing.has(node)) {
      const kept = this.known.get(node);
      if (kept && this.holds(kept)) {
        kept.t.renewBindings();
        return kept as { t: Translation; made: T };
      }
      const made = this.keep(node, run, translate);
      if (made) return made;
    }
    const t = this.session.translation(run);
    const made = translate(t);
    // What is refused with its values, too, may be kept once that has passed.
    if (run.isStep) this.changing.add(node);
    return { t, made };
  }

  private keep<T>(node: object, run: StatementText, translate: (t: Translation) => T) {
    const { session } = this;
    const { parts, warnings } = session;
    const { schemas } = session.connection;
    const answers: Kept["answers"] = [];
    // The values of variables are asked for again each time it runs.
    let isMade = false;
    const note = (ask: () => unknown) => {
      if (!isMade) answers.push({ ask, answer: ask() });
    };
    note(() => session.settings.changes);
    note(() => session.currentSchema);
    const told = warnings.list.length;
    const t = session.translation(run, undefined, (around) => ({
      ...around,
      setting(scope, name) {
        note(() => around.setting(scope, name));
        return around.setting(scope, name);
      },
      variable(name) {
        note(() => typeKey(around.variable(name)));
        return around.variable(name);
      },
      local(name) {
        // Those that no program has declared can change their types.
        if (name.startsWith("~")) note(() => typeKey(around.local(name)!));
        return around.local(name);
      },
      valueOf: () => undefined,
    }));
    const files: NotedFiles = new Map();
    try {
      const made = schemas.noting(files, () => translate(t));
      const isOfSession = [...t.tables.values()].some(({ table }) => isTemporary(table));
      if (!isOfSession && warnings.list.length === told) {
        if (files.size > 0) {
          note(() => accountId(session.rights.account));
          note(() => parts.chosenRoles);
        }
        const definitions = [...files].map(([schema, noted]) => ({
          schema,
          alias: schemas.attach(schema),
          ...noted,
        }));
        const { state: serverState } = parts.server;
        const { statementNumber: statement } = session;
        isMade = true;
        this.known.set(node, { t, made, answers, definitions, serverState, statement });
        return { t, made };
      }
    } catch {
      // What is wrong with it, the values themselves may have to tell.
    }
    warnings.list.length = told;
    return undefined;
  }

  private holds(kept: Kept): boolean {
    const { session } = this;
    if (!kept.answers.every(({ ask, answer }) => ask() === answer)) return false;
    if (kept.definitions.length === 0 || kept.statement === session.statementNumber) return true;
    const { schemas } = session.connection;
    const { temporaryTables } = session;
    const isHidden =
      temporaryTables.size > 0 &&
      [...kept.t.tables.values()].some(({ table: { definition, schema } }) =>
        temporaryTables.has(tableKey(schema, definition.name)),
      );
    const areSame =
      !isHidden &&
      kept.serverState === session.parts.server.state &&
      kept.definitions.every(
        ({ alias, file, schema, version }) =>
          schemas.file(schema) === file &&
          file.version === version &&
          schemas.attach(schema) === alias,
      );
    if (areSame) kept.statement = session.statementNumber;
    return areSame;
  }
}

const typeKey = ({ type, value }: ReturnType<Surroundings["variable"]>) =>
  JSON.stringify(type ?? typeOfValue(value));
