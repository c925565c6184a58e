import { CdmEntityType, createTreeEntryState } from "../../../app";
import { errorText, ui, uuid } from "../../../base";
import type { ShellInterfaceSqlEditor, TableObject } from "../../../messaging";
import { type CdmEntry, type ConnectionEntry, removeFrom } from "./cdm-entry";

/** The first server version with JSON duality views. */
const firstVersionWithJdv = 90400;

type Owner = { readonly connection: ConnectionEntry } & CdmEntry;

/** A schema. Nothing of it is fetched before somebody opens one of its groups. */
export class SchemaEntry implements CdmEntry {
  readonly id = uuid();
  readonly type = CdmEntityType.Schema;
  readonly state = createTreeEntryState(false, true);

  readonly tables = new MemberGroup(this, CdmEntityType.Table);
  readonly views = new MemberGroup(this, CdmEntityType.View);
  readonly events = new MemberGroup(this, CdmEntityType.Event);
  readonly procedures = new MemberGroup(this, CdmEntityType.StoredProcedure);
  readonly functions = new MemberGroup(this, CdmEntityType.StoredFunction);
  readonly libraries = new MemberGroup(this, CdmEntityType.Library);

  constructor(
    readonly parent: ConnectionEntry,
    public caption: string,
  ) {}

  get connection(): ConnectionEntry {
    return this.parent;
  }

  getChildren(): MemberGroup[] {
    const { events, functions, libraries, procedures, tables, views } = this;
    return [tables, views, procedures, functions, libraries, events];
  }
}

/** The objects of one kind in a schema or table. `subType` tells which. */
export class MemberGroup implements CdmEntry {
  readonly id = uuid();
  readonly type: CdmEntityType.SchemaGroup | CdmEntityType.TableGroup;
  readonly state = createTreeEntryState();
  readonly caption: string;
  members: CdmEntry[] = [];

  constructor(
    readonly parent: SchemaEntry | TableEntry,
    readonly subType: MemberType,
  ) {
    this.caption = memberForms[subType].groupCaption;
    this.type =
      parent instanceof SchemaEntry ? CdmEntityType.SchemaGroup : CdmEntityType.TableGroup;
  }

  get connection(): ConnectionEntry {
    return this.parent.connection;
  }

  getChildren(): CdmEntry[] {
    return this.members;
  }

  removeChild(child: CdmEntry): boolean {
    return removeFrom(this.members, child);
  }

  async refresh(): Promise<boolean> {
    this.state.initialized = true;
    const { create, list } = memberForms[this.subType];
    const owner = this.parent instanceof SchemaEntry ? "schema" : "table";
    return loadMembers(this, `${this.caption.toLowerCase()} for ${owner} ${this.parent.caption}`, {
      list: () => list(this.connection.backend, this),
      current: () => this.members,
      create: (found) => create(this, found),
      replace: (members) => {
        this.members = members;
      },
    });
  }
}

/** Anything in a schema that has nothing below it. */
export class SchemaObject implements CdmEntry {
  readonly id = uuid();
  readonly state = createTreeEntryState(true, true);
  caption: string;
  readonly schema: string;
  /** Of indexes, foreign keys and triggers. */
  readonly table?: string;
  /** Of routines and libraries. */
  readonly language?: string;

  constructor(
    readonly parent: MemberGroup,
    readonly type: CdmEntityType,
    { language, name }: Found,
  ) {
    this.caption = name;
    this.language = language;
    const { parent: owner } = parent;
    if (owner instanceof TableEntry) this.table = owner.caption;
    this.schema = owner instanceof TableEntry ? owner.schema : owner.caption;
  }

  get connection(): ConnectionEntry {
    return this.parent.connection;
  }
}

export class TableEntry implements CdmEntry {
  readonly id = uuid();
  readonly type = CdmEntityType.Table;
  readonly state = createTreeEntryState();
  readonly schema: string;
  private groups?: MemberGroup[];

  constructor(
    readonly parent: MemberGroup,
    public caption: string,
  ) {
    this.schema = parent.parent.caption;
  }

  get connection(): ConnectionEntry {
    return this.parent.connection;
  }

  get columns(): MemberGroup {
    return this.getChildren()[0];
  }

  get indexes(): MemberGroup {
    return this.getChildren()[1];
  }

  get foreignKeys(): MemberGroup {
    return this.getChildren()[2];
  }

  get triggers(): MemberGroup {
    return this.getChildren()[3];
  }

  /** The groups are made when somebody looks: a schema can have ten thousand tables. */
  getChildren(): MemberGroup[] {
    this.groups ??= [
      CdmEntityType.Column,
      CdmEntityType.Index,
      CdmEntityType.ForeignKey,
      CdmEntityType.Trigger,
    ].map((kind) => new MemberGroup(this, kind as MemberType));
    return this.groups;
  }
}

/** A view or a JSON duality view. Its columns are no children: nobody has to open it to use it. */
export class ViewEntry implements CdmEntry {
  readonly id = uuid();
  readonly state = createTreeEntryState(true);
  readonly schema: string;
  columns: ColumnEntry[] = [];

  constructor(
    readonly parent: MemberGroup,
    readonly type: CdmEntityType.View | CdmEntityType.Jdv,
    public caption: string,
  ) {
    this.schema = parent.parent.caption;
  }

  get connection(): ConnectionEntry {
    return this.parent.connection;
  }

  removeChild(child: CdmEntry): boolean {
    return removeFrom(this.columns, child);
  }

  async refresh(): Promise<boolean> {
    this.state.initialized = true;
    return loadMembers(this, `columns for view ${this.caption}`, {
      list: () => tableObjects(this.connection.backend, this.schema, this.caption, "Column"),
      current: () => this.columns,
      create: ({ name }) => new ColumnEntry(this, name),
      replace: (columns) => {
        this.columns = columns as ColumnEntry[];
      },
    });
  }
}

export class ColumnEntry implements CdmEntry {
  readonly id = uuid();
  readonly type = CdmEntityType.Column;
  readonly state;
  readonly schema: string;
  /** The name of the table or view. */
  readonly table: string;
  inPK = false;
  default: unknown = "";
  nullable = true;
  autoIncrement = false;

  constructor(
    readonly parent: MemberGroup | ViewEntry,
    public caption: string,
    details?: TableObject,
  ) {
    const owner = (parent instanceof ViewEntry ? parent : parent.parent) as ViewEntry | TableEntry;
    this.schema = owner.schema;
    this.table = owner.caption;
    this.state = createTreeEntryState(true, details !== undefined);
    this.update(details);
  }

  get connection(): ConnectionEntry {
    return this.parent.connection;
  }

  update(details?: TableObject): void {
    if (!details) return;
    this.inPK = details.isPk === 1;
    this.default = details.default;
    this.nullable = details.notNull === 0;
    this.autoIncrement = details.autoIncrement === 1;
  }
}

export interface SchemaOwner extends ConnectionEntry {
  schemaEntries: SchemaEntry[];
  /** As last listed. */
  readonly schemaNames: readonly string[];
}

/** Takes over the schemas that the connection has listed. */
export function updateSchemas(connection: SchemaOwner): Promise<boolean> {
  return loadMembers(connection, `schemas for connection ${connection.caption}`, {
    list: async () => named(connection.schemaNames),
    current: () => connection.schemaEntries,
    create: ({ name }) => new SchemaEntry(connection, name),
    replace: (schemas) => {
      connection.schemaEntries = schemas as SchemaEntry[];
    },
  });
}

/** What a listing tells of an object. */
interface Found {
  name: string;
  /** Where one list holds several kinds. */
  type?: CdmEntityType;
  language?: string;
  column?: TableObject;
}

interface MemberList {
  list(): Promise<Found[]>;
  /** Asked once the listing is there: another one can have been faster. */
  current(): CdmEntry[];
  create(found: Found): CdmEntry;
  replace(members: CdmEntry[]): void;
}

/**
 * Merges a fresh listing into what is there. Entries that are still listed stay the same objects,
 * so trees keep them open. Those that have gone are announced.
 */
async function loadMembers(owner: Owner, what: string, members: MemberList): Promise<boolean> {
  const { create, current, list, replace } = members;
  try {
    // Without a session every list is empty.
    const { backend } = owner.connection;
    if (!backend.hasSession && !(await owner.connection.resume())) {
      throw new Error("The connection is closed.");
    }
    const listed = await list();
    const former = new Map(current().map((entry) => [entry.caption, entry]));
    const merged = listed.map((found) => {
      const entry = former.get(found.name);
      if (!entry || (found.type !== undefined && found.type !== entry.type)) return create(found);
      former.delete(found.name);
      if (entry instanceof ColumnEntry) entry.update(found.column);
      return entry;
    });
    replace(merged);
    owner.state.failure = undefined;
    const removed = Array.from(former.values(), (entry) => ({ action: "remove" as const, entry }));
    owner.connection.accessManager.notifySubscribers(removed);
    return true;
  } catch (error) {
    const failure = `Cannot load ${what}: ${errorText(error)}`;
    owner.state.failure = failure;
    void ui.showErrorMessage(failure);
    return false;
  }
}

type MemberType =
  | CdmEntityType.Table
  | CdmEntityType.View
  | CdmEntityType.Event
  | CdmEntityType.StoredProcedure
  | CdmEntityType.StoredFunction
  | CdmEntityType.Library
  | CdmEntityType.Column
  | CdmEntityType.Index
  | CdmEntityType.ForeignKey
  | CdmEntityType.Trigger;

interface MemberForm {
  groupCaption: string;
  list(backend: ShellInterfaceSqlEditor, group: MemberGroup): Promise<Found[]>;
  create(group: MemberGroup, found: Found): CdmEntry;
}

/** How the members of each kind of group are listed, and what becomes of them. */
const memberForms: Record<MemberType, MemberForm> = {
  [CdmEntityType.Table]: {
    groupCaption: "Tables",
    list: schemaObjects("Table"),
    create: (group, { name }) => new TableEntry(group, name),
  },
  [CdmEntityType.View]: {
    groupCaption: "Views",
    list: listViews,
    create: (group, { name, type }) =>
      new ViewEntry(group, type as CdmEntityType.View | CdmEntityType.Jdv, name),
  },
  [CdmEntityType.Event]: leaf(CdmEntityType.Event, "Events", schemaObjects("Event")),
  [CdmEntityType.StoredProcedure]: leaf(
    CdmEntityType.StoredProcedure,
    "Procedures",
    routines("PROCEDURE"),
  ),
  [CdmEntityType.StoredFunction]: leaf(
    CdmEntityType.StoredFunction,
    "Functions",
    routines("FUNCTION"),
  ),
  [CdmEntityType.Library]: leaf(CdmEntityType.Library, "Libraries", libraries),
  [CdmEntityType.Column]: {
    groupCaption: "Columns",
    list: listColumns,
    create: (group, { column, name }) => new ColumnEntry(group, name, column),
  },
  [CdmEntityType.Index]: leaf(CdmEntityType.Index, "Indexes", membersOfTable("Index")),
  [CdmEntityType.ForeignKey]: leaf(
    CdmEntityType.ForeignKey,
    "Foreign Keys",
    membersOfTable("Foreign Key"),
  ),
  [CdmEntityType.Trigger]: leaf(CdmEntityType.Trigger, "Triggers", membersOfTable("Trigger")),
};

function leaf(type: MemberType, groupCaption: string, list: MemberForm["list"]): MemberForm {
  return { groupCaption, list, create: (group, found) => new SchemaObject(group, type, found) };
}

function schemaObjects(type: string): MemberForm["list"] {
  return async (backend, { parent }) =>
    named(await backend.getSchemaObjectNames(parent.caption, type));
}

function routines(type: "PROCEDURE" | "FUNCTION"): MemberForm["list"] {
  return async (backend, { parent }) => {
    const all = await backend.getRoutinesMetadata(parent.caption);
    return all
      .filter((routine) => routine.type === type)
      .map(({ language, name }) => ({ name, language }));
  };
}

async function libraries(
  backend: ShellInterfaceSqlEditor,
  { parent }: MemberGroup,
): Promise<Found[]> {
  const all = await backend.getLibrariesMetadata(parent.caption);
  return all.map(({ language, name }) => ({ name, language }));
}

function membersOfTable(type: string): MemberForm["list"] {
  return (backend, { parent }) =>
    tableObjects(backend, (parent as TableEntry).schema, parent.caption, type);
}

/** The server lists duality views among the views as well. */
async function listViews(
  backend: ShellInterfaceSqlEditor,
  { connection, parent: { caption: schema } }: MemberGroup,
): Promise<Found[]> {
  const views = await backend.getSchemaObjectNames(schema, "View");
  const hasJdv = (connection.details.version ?? 0) >= firstVersionWithJdv;
  const jdvs = new Set(hasJdv ? await backend.getSchemaObjectNames(schema, "Jdv") : []);
  return [
    ...views
      .filter((name) => !jdvs.has(name))
      .map((name) => ({ name, type: CdmEntityType.View as const })),
    ...Array.from(jdvs, (name) => ({ name, type: CdmEntityType.Jdv as const })),
  ];
}

async function listColumns(
  backend: ShellInterfaceSqlEditor,
  { parent }: MemberGroup,
): Promise<Found[]> {
  const { caption: table, schema } = parent as TableEntry;
  const names = await backend.getTableObjectNames(schema, table, "Column");
  const places = names.map((column) => ({ schema, table, column }));
  const columns = await backend.getColumnsMetadata(places);
  return columns.map((column) => ({ name: column.name, column }));
}

async function tableObjects(
  backend: ShellInterfaceSqlEditor,
  schema: string,
  table: string,
  type: string,
): Promise<Found[]> {
  return named(await backend.getTableObjectNames(schema, table, type));
}

function named(names: readonly string[]): Found[] {
  return names.map((name) => ({ name }));
}
