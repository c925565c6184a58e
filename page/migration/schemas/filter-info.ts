import type {
  MigrationFilterKind,
  MigrationFilterOptions,
  MigrationSchemaObjects,
  MigrationValues,
} from "../../../protocol/migration-records";
import { nextQuotedIdentifier, parseQualifiedIdentifier, quoteIdentifier } from "../../base";

/** In the order of the columns, and of the lists that are sent. */
export const objectTypes = [
  "tables",
  "views",
  "triggers",
  "routines",
  "libraries",
  "events",
] as const;

export type ObjectType = (typeof objectTypes)[number];

type FilterRecord = { [Kind in MigrationFilterKind]: { include: string[]; exclude: string[] } };

const typeFlags = {
  triggers: "migrateTriggers",
  routines: "migrateRoutines",
  libraries: "migrateLibraries",
  events: "migrateEvents",
  users: "migrateUsers",
} as const;

type SwitchableType = keyof typeof typeFlags;

/** Asks for the names of the objects in a schema of the source. */
export interface ObjectSource {
  planGetDataItem(what: string, detail: string): Promise<MigrationSchemaObjects>;
}

interface SchemaEntry {
  included: boolean;
  size: number;
  /** Only the lists of excluded objects are used, with plain names. */
  filter: FilterRecord;
  objectCache: Map<ObjectType, string[]>;
}

/** Which schemas, objects and accounts the user leaves out. Its views edit it in place. */
export class MigrationFilterInfo {
  /** While this is on, no exclusion of a schema, a type or an object counts. They are kept, though. */
  migrateAllObjects = true;
  migrateAllUsers = true;
  schemas = new Map<string, SchemaEntry>();
  options?: Partial<MigrationFilterOptions>;

  constructor(private readonly source: ObjectSource) {}

  isObjectTypeIncluded(type: ObjectType | "users"): boolean | undefined {
    return isSwitchable(type) ? this.options?.[typeFlags[type]] : undefined;
  }

  setObjectTypeIncluded(type: ObjectType | "users", included: boolean): void {
    if (!isSwitchable(type)) throw new Error("Cannot set inclusion for tables or views");
    if (this.options) this.options[typeFlags[type]] = included;
  }

  isSchemaIncluded(schema: string): boolean {
    return this.schemas.get(schema)?.included ?? true;
  }

  setSchemaIncluded(schema: string, included: boolean): void {
    this.ensureSchema(schema).included = included;
  }

  isAccountIncluded(account: string): boolean {
    return !this.excludedAccounts.has(account);
  }

  setAccountIncluded(account: string, included: boolean): void {
    if (!this.options || this.isAccountIncluded(account) === included) return;

    const accounts = new Set(this.excludedAccounts);
    if (included) accounts.delete(account);
    else accounts.add(account);
    const filter = this.options.filter ?? emptyFilter();
    this.options.filter = { ...filter, users: { include: [], exclude: [...accounts] } };
  }

  isObjectExcluded(schema: string, type: ObjectType, name: string): boolean {
    return this.getExcludedObjects(schema, type).includes(name);
  }

  setObjectExcluded(schema: string, type: ObjectType, name: string, excluded: boolean): void {
    const others = this.getExcludedObjects(schema, type).filter((other) => other !== name);
    this.setExcludeList(schema, type, excluded ? [...others, name] : others);
  }

  setExcludeList(schema: string, type: ObjectType, names: string[]): void {
    this.ensureSchema(schema).filter[type].exclude = names;
  }

  getExcludedObjects(schema: string, type: ObjectType): string[] {
    return this.schemas.get(schema)?.filter[type].exclude ?? [];
  }

  getSchemaObjects(schema: string, type: ObjectType): string[] | undefined {
    return this.schemas.get(schema)?.objectCache.get(type);
  }

  async fetchSchemaObjects(schema: string, type: ObjectType): Promise<string[]> {
    const known = this.getSchemaObjects(schema, type);
    if (known) return known;
    if (!objectTypes.includes(type)) throw new Error(`Invalid object type ${type}`);

    const isTableLike = type === "tables" || type === "views";
    const item = await this.source.planGetDataItem(isTableLike ? "tables" : type, schema);
    // Fresh options may have come meanwhile, with other entries.
    const { objectCache } = this.ensureSchema(schema);
    if (isTableLike) {
      objectCache.set("tables", item?.tables ?? []);
      objectCache.set("views", item?.views ?? []);
    } else {
      objectCache.set(type, item?.objects ?? []);
    }
    return objectCache.get(type)!;
  }

  setOptions(options: MigrationValues): void {
    const former = this.schemas;
    this.options = { ...options } as Partial<MigrationFilterOptions>;
    this.schemas = new Map();

    const lists = this.options.filter;
    for (const entry of lists?.schemas?.exclude ?? []) {
      const schema = parseQualifiedIdentifier(entry)?.schema;
      if (schema !== undefined) this.setSchemaIncluded(schema, false);
    }
    for (const type of objectTypes) {
      for (const entry of lists?.[type]?.exclude ?? []) {
        const schema = nextQuotedIdentifier(entry);
        if (!schema) continue;
        const { exclude } = this.ensureSchema(schema.token).filter[type];
        exclude.push(schema.remaining.slice(1).trim());
      }
      for (const { filter } of this.schemas.values()) {
        filter[type].exclude = [...new Set(filter[type].exclude)];
      }
    }

    const hasTypeExcluded = objectTypes.some((type) => this.isObjectTypeIncluded(type) === false);
    this.migrateAllObjects &&= this.schemas.size === 0 && !hasTypeExcluded;
    this.migrateAllUsers &&= this.excludedAccounts.size === 0;
    for (const [schema, { objectCache }] of former) {
      if (objectCache.size > 0) this.ensureSchema(schema).objectCache = objectCache;
    }
  }

  getOptions(): MigrationValues {
    if (!this.options) throw new Error("options not set");

    const result: Partial<MigrationFilterOptions> = { ...this.options };
    const filter = emptyFilter();
    if (this.migrateAllObjects) {
      // A type that was switched off before would be missing in the target without a word.
      for (const type of objectTypes) {
        if (isSwitchable(type) && result[typeFlags[type]] === false) result[typeFlags[type]] = true;
      }
    } else {
      for (const [schema, entry] of this.schemas) {
        const quoted = quoteIdentifier(schema);
        if (!entry.included) {
          filter.schemas.exclude.push(quoted);
          continue;
        }
        for (const type of objectTypes) {
          for (const name of entry.filter[type].exclude) {
            filter[type].exclude.push(`${quoted}.${name}`);
          }
        }
      }
    }
    if (!this.migrateAllUsers) filter.users.exclude.push(...this.excludedAccounts);

    return { ...result, filter };
  }

  ensureSchema(schema: string): SchemaEntry {
    let entry = this.schemas.get(schema);
    if (!entry) {
      entry = { included: true, size: 0, filter: emptyFilter(), objectCache: new Map() };
      this.schemas.set(schema, entry);
    }
    return entry;
  }

  /** Looked up for each of thousands of rows. */
  private get excludedAccounts(): ReadonlySet<string> {
    const list = this.options?.filter?.users?.exclude ?? noNames;
    if (list !== this.accountList) {
      this.accountList = list;
      this.accountSet = new Set(list);
    }
    return this.accountSet;
  }

  private accountList: readonly string[] = noNames;
  private accountSet: ReadonlySet<string> = new Set();
}

const noNames: readonly string[] = [];

function isSwitchable(type: ObjectType | "users"): type is SwitchableType {
  return type in typeFlags;
}

function emptyFilter(): FilterRecord {
  const list = () => ({ include: [], exclude: [] });
  return {
    schemas: list(),
    tables: list(),
    views: list(),
    routines: list(),
    events: list(),
    libraries: list(),
    triggers: list(),
    users: list(),
  };
}
