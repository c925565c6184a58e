import type { ShellInterfaceSqlEditor } from "../../messaging";
import type { JdvObjectField } from "../../messaging/shell/duality-views";
import { checkColumn, checkKeys, checkLink } from "./checks";
import {
  isColumn,
  isNestedObject,
  type JdvEditorValue,
  type JdvFieldValidation,
  type JdvTreeItem,
  JdvTreeItemType,
  JdvValidationKind,
  listOf,
  newId,
  placeholder,
  type TableLoad,
  tableOf,
  writtenTable,
} from "./records";
import { fieldRows, framed } from "./rows";
import { type FactsBackend, TableFacts, tableRefusal } from "./table-facts";

export type MappingBackend = FactsBackend &
  Pick<ShellInterfaceSqlEditor, "getJdvObjectFieldsWithReferences">;

interface MappingTreeEvents {
  /** Something of the value is different now. */
  changed(): void;
  /** A table could not be read. */
  failed(error: unknown): void;
}

/** Nested deeper than this, tables are refused. */
export const maxTreeGridDepth = 10;

/** Fills the tree of a duality view, a table at a time. */
export class MappingTree {
  readonly facts: TableFacts;
  /** The opening rows of all places where a table stands in the tree, in the order they came. */
  readonly jdvTblInstancesCache = new Map<string, JdvTreeItem[]>();

  constructor(
    readonly value: JdvEditorValue,
    private readonly backend: MappingBackend,
    schemasWithTables: Readonly<Record<string, readonly string[]>>,
    private readonly events: MappingTreeEvents,
  ) {
    this.facts = new TableFacts(backend, schemasWithTables);
  }

  changed(): void {
    checkKeys(this.value);
    this.events.changed();
  }

  /** Begins with the stored objects, or with the root table alone. */
  async start(): Promise<void> {
    const { value } = this;
    const { objects = [], rootTableName, rootTableSchema } = value.jdvViewInfo;
    if (value.jdvObjects.length === 0) {
      const stored = value.createView ? [] : objects;
      const root = stored.find(({ isRoot }) => isRoot) ?? {
        id: newId(),
        table: rootTableName,
        schema: rootTableSchema,
        isRoot: true,
      };
      value.jdvObjects = stored.length > 0 ? stored : [root];
      value.rootJdvObjectId = root.id;
      this.forgetInstances(value.currentTreeItems);
      value.currentTreeItems = [];
      value.load = undefined;
      this.jdvTblInstancesCache.clear();
      this.facts.prepare(stored);
    } else {
      this.noteInstances(value.currentTreeItems);
    }
    await this.load();
  }

  /** Reads the table below a nested object, or the root table. Again only after a failure. */
  load(owner?: JdvTreeItem): Promise<void> {
    const holder: { load?: TableLoad } = owner ?? this.value;
    if (holder.load && holder.load.state !== "failed") return holder.load.done;
    const load: TableLoad = { state: "loading", done: Promise.resolve() };
    holder.load = load;
    if (owner) owner.children = [placeholder(owner)];
    load.done = this.fill(load, owner).catch((error) => {
      // Closed or changed meanwhile: nobody waits for it any more.
      if (holder.load !== load) return;
      load.state = "failed";
      this.showFailure(owner);
      this.events.failed(error);
      this.changed();
    });
    return load.done;
  }

  /** Forgets what stands below a nested object; what still comes for it is dropped. */
  unload(owner: JdvTreeItem): void {
    this.forgetInstances(owner.children ?? []);
    owner.load = undefined;
    owner.expanded = false;
    owner.expandedOnce = false;
    owner.children = [placeholder(owner)];
  }

  /** Of a design that another editor has begun. */
  private noteInstances(rows: readonly JdvTreeItem[]): void {
    for (const row of rows) {
      const isValid = row.type === JdvTreeItemType.ObjectStart && row.validators.size === 0;
      if (isValid) this.instancesOf(row.parent).push(row);
      this.noteInstances(row.children ?? []);
    }
  }

  private forgetInstances(rows: readonly JdvTreeItem[]): void {
    for (const row of rows) {
      this.forgetInstances(row.children ?? []);
      row.load = undefined;
      if (row.type !== JdvTreeItemType.ObjectStart) continue;
      const instances = this.instancesOf(row.parent);
      const index = instances.indexOf(row);
      if (index >= 0) instances.splice(index, 1);
    }
  }

  /** A table's columns are chosen alike wherever it stands. */
  selectColumn(row: JdvTreeItem, selected: boolean): void {
    row.field.selected = selected;
    for (const start of this.instancesOf(row.parent)) {
      for (const one of listOf(this.value, start)) {
        if (isColumn(one) && one.field.dbName === row.field.dbName) one.field.selected = selected;
      }
    }
  }

  private instancesOf(owner?: JdvTreeItem): JdvTreeItem[] {
    const table = writtenTable(tableOf(this.value, owner));
    const instances = this.jdvTblInstancesCache.get(table) ?? [];
    this.jdvTblInstancesCache.set(table, instances);
    return instances;
  }

  private async fill(load: TableLoad, owner?: JdvTreeItem): Promise<void> {
    const { facts, value } = this;
    const holder: { load?: TableLoad } = owner ?? value;
    if (owner && owner.field.lev > maxTreeGridDepth) {
      const message = `Cannot expand the tree beyond ${maxTreeGridDepth} descendants.`;
      this.refuse(owner, { invalid: true, message });
      return;
    }
    const table = tableOf(value, owner);
    const reason = await facts.problemOf(table);
    const entries = reason ? [] : await facts.columnsOf(table);
    const stored = reason ? [] : await this.storedFieldsOf(owner);
    if (holder.load !== load) return;
    if (owner && reason) {
      this.refuse(owner, tableRefusal(table, reason));
      return;
    }

    const [earlier] = this.instancesOf(owner);
    const rows = fieldRows({
      entries,
      stored,
      owner,
      earlier: earlier && listOf(value, earlier),
    });
    for (const row of rows.filter(isColumn)) checkColumn(row);
    const list = framed(table, owner, rows);
    if (reason) list[0].validators.set(JdvValidationKind.Table, tableRefusal(table, reason));
    else this.instancesOf(owner).push(list[0]);
    if (owner) owner.children = list;
    else value.currentTreeItems = list;
    load.state = "loaded";
    if (owner) checkLink(value, owner);
    this.changed();

    // One after the other: the first place of a table decides which of its columns are chosen.
    for (const row of rows) {
      if (holder.load !== load) return;
      if (isNestedObject(row) && row.field.selected) {
        row.expandedOnce = true;
        await this.load(row);
      }
    }
  }

  private async storedFieldsOf(owner?: JdvTreeItem): Promise<JdvObjectField[]> {
    const { createView, defaultJdvName, jdvObjects, jdvSchema, rootJdvObjectId } = this.value;
    const id = owner ? owner.field.objectReferenceId : rootJdvObjectId;
    const object = jdvObjects.find((one) => one.id === id);
    if (!object || createView) return [];
    return (
      object.storedFields ??
      this.backend.getJdvObjectFieldsWithReferences(jdvSchema, defaultJdvName, object.id)
    );
  }

  /** The row stays and says why it cannot be chosen. */
  private refuse(row: JdvTreeItem, record: JdvFieldValidation): void {
    row.field.selected = false;
    row.expanded = false;
    row.children = undefined;
    row.validators.set(JdvValidationKind.Table, record);
    this.changed();
  }

  private showFailure(owner?: JdvTreeItem): void {
    const text = "The fields could not be loaded.";
    if (owner) {
      owner.expandedOnce = false;
      owner.children = [placeholder(owner, text)];
      return;
    }
    const list = framed(tableOf(this.value), undefined, []);
    list.splice(1, 0, { ...placeholder(list[0], text), parent: undefined });
    this.value.currentTreeItems = list;
  }
}
