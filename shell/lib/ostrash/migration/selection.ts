import type {
  MigrationFilterKind,
  MigrationFilterOptions,
} from "../../../../protocol/migration-records";
import { restUser } from "../rest/grants";
import { metadataSchema } from "../rest/metadata/tables";

export type SelectedKind = Exclude<MigrationFilterKind, "schemas" | "users">;

/** An object of the source, or a whole account. */
export interface NamedObject {
  kind: "table" | "view" | "procedure" | "function" | "event" | "trigger" | "library";
  schema: string;
  name: string;
}

export const filterOf: Record<NamedObject["kind"], SelectedKind> = {
  table: "tables",
  view: "views",
  procedure: "routines",
  function: "routines",
  event: "events",
  trigger: "triggers",
  library: "libraries",
};

/** The objects of a schema that an account can see. */
export type VisibleObjects = Record<SelectedKind, string[]>;

const switches = {
  routines: "migrateRoutines",
  events: "migrateEvents",
  triggers: "migrateTriggers",
  libraries: "migrateLibraries",
} as const;

const serviceAccount = `${restUser.user}@${restUser.host}`;

const noNames = () => ({ include: [], exclude: [] });

export const wholeServer = (): MigrationFilterOptions => ({
  migrateTriggers: true,
  migrateRoutines: true,
  migrateLibraries: true,
  migrateEvents: true,
  migrateUsers: true,
  filter: {
    schemas: noNames(),
    tables: noNames(),
    views: noNames(),
    routines: noNames(),
    events: noNames(),
    libraries: noNames(),
    triggers: noNames(),
    users: noNames(),
  },
});

/** What of the source is migrated. It can be written as JSON and made again from that. */
export class Selection {
  private readonly schemas: Set<string>;
  private readonly objects: Record<SelectedKind, Set<string>>;
  private readonly users: Set<string>;

  constructor(
    readonly options: MigrationFilterOptions,
    /** Left out because of what the checks have found. */
    readonly further: NamedObject[] = [],
  ) {
    const excluded = (kind: MigrationFilterKind) => options.filter?.[kind]?.exclude ?? [];
    const keys = (kind: SelectedKind) =>
      new Set(excluded(kind).flatMap((entry) => objectKey(entry) ?? []));
    this.schemas = new Set(excluded("schemas").map((entry) => firstName(entry)?.name ?? entry));
    this.objects = {
      tables: keys("tables"),
      views: keys("views"),
      routines: keys("routines"),
      events: keys("events"),
      libraries: keys("libraries"),
      triggers: keys("triggers"),
    };
    this.users = new Set(excluded("users"));
    for (const { kind, schema, name } of further) {
      this.objects[filterOf[kind]].add(keyOf(schema, name));
    }
  }

  hasSchema(name: string): boolean {
    return !this.schemas.has(name);
  }

  has({ kind, schema, name }: NamedObject): boolean {
    const list = filterOf[kind];
    const isOn =
      !(list in switches) || this.options[switches[list as keyof typeof switches]] !== false;
    return isOn && this.hasSchema(schema) && !this.objects[list].has(keyOf(schema, name));
  }

  hasAccount(account: string): boolean {
    // Without theirs, REST services would come to a standstill.
    const isNeeded = account === serviceAccount && this.hasSchema(metadataSchema);
    return (this.options.migrateUsers !== false || isNeeded) && !this.users.has(account);
  }

  toJSON() {
    const { options, further } = this;
    return { options, further };
  }

  static from({ options, further }: ReturnType<Selection["toJSON"]>): Selection {
    return new Selection(options, further);
  }
}

const keyOf = (schema: string, name: string) => JSON.stringify([schema, name]);

/** An entry is the schema in backticks, a dot, and the object's name as it is. */
function objectKey(entry: string): string | undefined {
  const schema = firstName(entry);
  return schema && keyOf(schema.name, entry.slice(schema.length + 1).trim());
}

function firstName(entry: string): { name: string; length: number } | undefined {
  const match = /^\s*`((?:[^`]|``)*)`/.exec(entry);
  return match ? { name: match[1].replaceAll("``", "`"), length: match[0].length } : undefined;
}
