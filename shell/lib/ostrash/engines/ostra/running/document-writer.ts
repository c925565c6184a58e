import { quotedName } from "../../../../../../protocol/quoted-names";
import { serverError } from "../errors";
import type { ServerSession } from "../session/server-session";
import type { DualityObject, DualityOperation } from "../types/definitions";
import { isSameJson, type Json } from "../types/json";
import {
  contentOf,
  type Document,
  DocumentRows,
  isSame,
  matching,
  put,
  type Row,
  refuse,
  written,
} from "./document-rows";

/** Turns changes of documents into those of rows. What a view doesn't allow is refused. */
export class DocumentWriter {
  private readonly rows: DocumentRows;
  /** Keys of rows that went because a document tells them no more. */
  private readonly gone = new Set<string>();

  constructor(private readonly session: ServerSession) {
    this.rows = new DocumentRows(session);
  }

  /** Answers the row, with the number that the server has given it. */
  insert(object: DualityObject, document: Document, link: Row = {}): Row {
    allow(object, "INSERT");
    const { nested, row } = contentOf(object, document);
    for (const [column, value] of Object.entries(link)) put(row, column, value);
    for (const { documents, object: other } of nested) {
      if (!this.rows.holdsLink(object, other)) continue;
      for (const one of documents) put(row, other.link!.baseColumn, this.refer(other, one));
    }
    this.checkMoved(object, row);
    const { variables } = this.session;
    const columns = Object.keys(row);
    this.rows.run(
      `INSERT INTO ${written(object)} (${columns.map(quotedName).join(", ")}) ` +
        `VALUES (${columns.map(() => "?").join(", ")})`,
      this.rows.stored(object, row),
    );
    const counter = this.rows.tableOf(object).columns.find(({ autoIncrement }) => autoIncrement);
    const id = variables.lastInsertId;
    if (counter && this.asksForNumber(row[counter.name])) row[counter.name] = id as Json;
    for (const { documents, object: other } of nested) {
      if (this.rows.holdsLink(object, other)) continue;
      for (const one of documents) this.insert(other, one, this.rows.linkTo(object, row, other));
    }
    variables.lastInsertId = id;
    return row;
  }

  /** A row that goes in one place and comes in another would lose what the view doesn't show. */
  private checkMoved(object: DualityObject, row: Row): void {
    if (this.gone.size === 0 || !this.gone.has(this.rows.nameOf(object, row))) return;
    const links = object.fields.flatMap((field) =>
      "object" in field ? field.object.link!.baseColumn : [],
    );
    const hidden = this.rows
      .tableOf(object)
      .columns.find(({ generated, name }) => !generated && !(name in row) && !links.includes(name));
    const lost = hidden?.name ?? this.rows.hiddenBelow(object);
    if (lost) refuse(`a row of ${object.table} would lose its ${lost}`);
  }

  private asksForNumber(value: Json = null): boolean {
    if (value === null) return true;
    return Number(value) === 0 && !this.session.settings.mode.includes("NO_AUTO_VALUE_ON_ZERO");
  }

  /** Answers whether anything was different. `link` is what the row around it tells of its key. */
  update(object: DualityObject, before: Document, after: Document, link: Row = {}): boolean {
    const missing = object.fields.find(({ key }) => after[key] === undefined);
    // Taken for NULL or for no rows it would cost data that was only forgotten.
    if (missing) refuse(`it lacks '${missing.key}'`);
    if (isSameJson(before, after)) return false;
    const old = contentOf(object, before);
    const next = contentOf(object, after);
    const key = this.rows.keyOf(object, this.rows.wholeRow(object, old, link));
    const fixed = () => refuse(`the primary key of ${object.table} cannot change`);
    if (!this.rows.isSameRow(object, before, after, link)) fixed();
    const changed: Row = {};
    for (const [column, value] of Object.entries(next.row)) {
      if (column in key || isSame(value, old.row[column])) continue;
      if (column in link && !isSame(value, link[column])) {
        refuse(`a row of ${object.table} would no longer belong to it`);
      }
      changed[column] = value;
    }
    const row = { ...key, ...old.row };
    let count = 0;
    for (const [index, { documents, object: other }] of next.nested.entries()) {
      const { documents: formerOnes } = old.nested[index];
      if (!this.rows.holdsLink(object, other) || isSameJson(formerOnes, documents)) continue;
      if (documents.length > 1) refuse(`it names several rows of ${other.table} in one place`);
      const { baseColumn } = other.link!;
      const [former] = formerOnes;
      const [one] = documents;
      const held = former ? this.rows.hiddenLink(object, row, other) : {};
      if (former && one && this.rows.isSameRow(other, former, one, held)) {
        if (this.update(other, former, one, held)) count++;
      } else {
        if (baseColumn in key) fixed();
        put(changed, baseColumn, one ? this.refer(other, one) : null);
      }
    }
    const columns = Object.keys(changed);
    if (columns.length > 0) {
      allow(object, "UPDATE");
      if (!this.rows.storedKey(object, key)) refuse(`no row of ${object.table} has its key`);
      const sets = columns.map((column) => `${quotedName(column)} = ?`).join(", ");
      const sql = `UPDATE ${written(object)} SET ${sets} WHERE ${matching(key)}`;
      this.rows.run(sql, [...this.rows.stored(object, changed), ...this.rows.stored(object, key)]);
      count++;
    }
    for (const [index, { documents, object: other }] of next.nested.entries()) {
      const { documents: formerOnes } = old.nested[index];
      if (this.rows.holdsLink(object, other) || isSameJson(formerOnes, documents)) continue;
      const inner = this.rows.linkTo(object, { ...row, ...changed }, other);
      if (this.updateList(other, formerOnes, documents, inner)) count++;
    }
    return count > 0;
  }

  /** Rows that belong to the one with this link. Those that are no longer told go. */
  private updateList(
    object: DualityObject,
    before: Document[],
    after: Document[],
    link: Row,
  ): boolean {
    const { left, pairs } = this.rows.pair(object, before, after, link);
    for (const gone of left) this.remove(object, gone, link);
    let count = left.length;
    for (const { former, one } of pairs) {
      if (!former) this.insert(object, one, link);
      if (!former || this.update(object, former, one, link)) count++;
    }
    return count > 0;
  }

  /** Also what belongs to the row alone, where the view allows it. */
  remove(object: DualityObject, document: Document, link: Row = {}): void {
    allow(object, "DELETE");
    const content = contentOf(object, document);
    const key = this.rows.keyOf(object, this.rows.wholeRow(object, content, link));
    for (const { documents, object: other } of content.nested) {
      if (this.rows.holdsLink(object, other) || !other.allows.includes("DELETE")) continue;
      if (documents.length === 0) continue;
      const inner = this.rows.linkTo(object, { ...key, ...content.row }, other);
      for (const one of documents) this.remove(other, one, inner);
    }
    this.gone.add(this.rows.nameOf(object, key));
    this.rows.run(
      `DELETE FROM ${written(object)} WHERE ${matching(key)}`,
      this.rows.stored(object, key),
    );
  }

  /** Answers the value by which a row refers to that of a document, which may be new. */
  private refer(object: DualityObject, document: Document): Json {
    const { row } = contentOf(object, document);
    const key = this.rows.tellsKey(object, row)
      ? this.rows.storedKey(object, this.rows.keyOf(object, row))
      : undefined;
    const [known] = key ? this.rows.read(object, key) : [];
    if (known) this.update(object, known, { ...known, ...document });
    return this.rows.valueOf(
      object,
      key ?? this.insert(object, document),
      object.link!.referencedColumn,
    );
  }
}

function allow({ allows, table }: DualityObject, operation: DualityOperation): void {
  if (!allows.includes(operation)) throw serverError("notUpdatableView", table, operation);
}
