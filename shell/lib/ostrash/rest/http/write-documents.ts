import { writeJson } from "../../../../../protocol/exact-json";
import { quoted } from "../../../../../protocol/quoted-names";
import { changeRows, queryRows } from "../../sessions/query-rows";
import type { WorkingSession } from "../../sessions/working-session";
import { ChangedRows } from "./changed-rows";
import { planChanges } from "./document-changes";
import { DocumentPlan } from "./document-plan";
import { type Condition, join, ownRows, withValues } from "./filter";
import { withoutNullMarks } from "./json-text";
import { keyColumns, linkOf, type Values } from "./mapping";
import { NewRows } from "./new-rows";
import type { PlannedRow } from "./planned-row";
import { type Document, type FoundDocument, keyRows, keysPerQuery } from "./read-documents";
import { checkOne, refused } from "./refusal";
import { foreignKeysOf, quotedName, type StoredTable } from "./stored-tables";
import { setValuesAside } from "./values-aside";

/**
 * Writes documents into the tables that they come from. The caller has begun a transaction.
 *
 * - What a document leaves out, or says as it was read, changes nothing.
 * - A list has all of its rows: those with a known key change, others are new, and what it leaves out is deleted.
 * - A row that stands in another list than before moves there, with all that belongs to it.
 * - A record names another row by its key, and null names none. Its other fields change the row that it names.
 * - Rows keep their primary keys.
 * - Where a document says two things of a row, or more than its mapping allows, all of it is refused.
 */
export class DocumentWriter {
  /** Rows can take unique values from each other only where these are set aside first. */
  constructor(
    private readonly session: WorkingSession,
    private readonly setsValuesAside = false,
  ) {}

  /** Answers the new row's key. */
  async insert(table: StoredTable, document: Document): Promise<Values> {
    const plan = new DocumentPlan();
    const row = plan.make(table);
    const sent = withoutNullMarks(document) as Document;
    await planChanges(this.session, plan, table, [{ row, document: sent }]);
    await this.write(plan);
    return Object.fromEntries(keyColumns(table).map(({ column }) => [column, row.valueIn(column)]));
  }

  /** `held` is the document as it is now. What is the same in both is left to the server. */
  async update(
    table: StoredTable,
    key: Values,
    document: Document,
    held: FoundDocument,
  ): Promise<void> {
    const plan = new DocumentPlan();
    const row = plan.rowOf(table, held);
    const sent = withoutNullMarks(document) as Document;
    await planChanges(this.session, plan, table, [{ row, document: sent, held, settled: key }]);
    await this.write(plan);
  }

  async delete(table: StoredTable, keys: Values[]): Promise<void> {
    if (keys.length === 0) return;
    if (!table.allows.delete) throw refused(table, "deleted");
    const named = new Set(keys.map((key) => writeJson(key)));
    const count = await this.deleteRows(table, keys);
    if (count > named.size) checkOne(table, count);
  }

  /** The rows with any of these values, after those that name them and may be deleted, too. */
  private async deleteRows(table: StoredTable, wanted: Values[]): Promise<number> {
    let count = 0;
    for (let start = 0; start < wanted.length; start += keysPerQuery) {
      const { sql, values } = rowsWith(table, wanted.slice(start, start + keysPerQuery));
      const source = `FROM ${quotedName(table)} t WHERE ${sql}`;
      for (const reference of table.references) {
        if (!reference.isBelow || !reference.table.allows.delete) continue;
        const columns = reference.keys.map(({ from }) => `t.${quoted(from)}`);
        const rows = await keyRows(this.session, `SELECT DISTINCT ${columns} ${source}`, values);
        const links = rows.map((row) => linkOf(reference, (column) => row[column]));
        const below = links.filter((link) => link !== undefined);
        await this.deleteRows(reference.table, below);
      }
      count += await changeRows(this.session, `DELETE t ${source}`, values);
    }
    return count;
  }

  private async write(plan: DocumentPlan): Promise<void> {
    plan.check();
    // New rows may take the place of those that go, unless others still have to leave these.
    const isLeft = plan.removed.length > 0 && (await this.isLeft(plan));
    if (!isLeft) await this.deleteRemoved(plan);
    if (this.setsValuesAside) await setValuesAside(this.session, plan);
    const { changed } = plan;
    const waiting = changed.filter(({ isReady }) => !isReady);
    await this.change(changed.filter(({ isReady }) => isReady));
    await new NewRows(this.session).insert([...plan.added]);
    await this.change(waiting);
    if (isLeft) await this.deleteRemoved(plan);
  }

  /** Whether rows that stay may still name those that go, which would take them along. */
  private async isLeft({ changed, gone }: DocumentPlan): Promise<boolean> {
    const tables = new Set(gone.map(({ table }) => quotedName(table)));
    for (const table of new Set(changed.map((row) => row.table))) {
      const keys = await foreignKeysOf(this.session, table);
      const names = keys.flatMap(({ column, to }) => (tables.has(to) ? [column] : []));
      const rows = changed.filter((row) => row.table === table);
      if (rows.some(({ values }) => names.some((name) => Object.hasOwn(values, name)))) return true;
    }
    return false;
  }

  private async deleteRemoved({ kept, removed }: DocumentPlan): Promise<void> {
    if (removed.length === 0) return;
    const before = await this.countRows(kept);
    for (const table of new Set(removed.map((one) => one.table))) {
      const keys = removed.flatMap((one) => (one.table === table ? [one.row.key] : []));
      await this.delete(table, keys);
    }
    // With rows that go, the server deletes others that name them.
    const after = await this.countRows(kept);
    const lost = [...before].find(([table, count]) => after.get(table) !== count);
    if (lost) throw refused(lost[0], "both kept and left out");
  }

  /** How many of these rows each table has. */
  private async countRows(rows: PlannedRow[]): Promise<Map<StoredTable, number>> {
    const counts = new Map<StoredTable, number>();
    for (const table of new Set(rows.map((row) => row.table))) {
      const keys = rows.filter((row) => row.table === table).map(({ key }) => key);
      let count = 0;
      for (let start = 0; start < keys.length; start += keysPerQuery) {
        const { sql, values } = rowsWith(table, keys.slice(start, start + keysPerQuery));
        const source = `FROM ${quotedName(table)} t WHERE ${sql}`;
        const [row] = await queryRows(this.session, `SELECT COUNT(*) AS count ${source}`, values);
        count += Number(row.count);
      }
      counts.set(table, count);
    }
    return counts;
  }

  private async change(rows: PlannedRow[]): Promise<void> {
    const changes = new ChangedRows(this.session);
    for (const { finalValues, key, table } of rows) {
      await changes.add({ table, key, values: finalValues });
    }
    await changes.write();
  }
}

function rowsWith(table: StoredTable, keys: Values[]): Condition {
  const own = keys.map((key) => withValues(key, "t."));
  return join("AND", [join("OR", own), ownRows(table, "t")]);
}
