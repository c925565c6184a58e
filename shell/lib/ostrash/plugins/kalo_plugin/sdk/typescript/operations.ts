import {
  documentView,
  KaloDocumentList,
  type KaloDocumentListView,
  type KaloDocumentView,
} from "./documents";
import { KaloJSON } from "./exact-json";
import type {
  Cursor,
  Geometry,
  IKaloDeleteResult,
  IKaloFunctionResponse,
  IKaloProcedureResponse,
  IKaloRoutineMetadata,
  IKaloViewMetadata,
  JsonObject,
  KaloDownstreamDocumentListData,
  PaginatedList,
} from "./records";
import {
  sendDelete,
  sendUpdate,
  sendWrite,
  type WriteReply,
  wholeFilter,
  withOwnWrites,
} from "./requests";
import type { KaloBaseSchema } from "./service";
import { encodedPath } from "./session";

/** The operators of filters, by the names that people know. */
export const IKaloOperator = {
  "=": "$eq",
  "!=": "$ne",
  "<": "$lt",
  "<=": "$lte",
  ">": "$gt",
  ">=": "$gte",
  like: "$like",
  null: "$null",
  notNull: "$notnull",
  between: "$between",
} as const;

type Comparable = string | number | bigint | Date;

export interface ComparisonOperators {
  $eq?: Comparable;
  $ne?: Comparable;
  $gt?: Comparable;
  $gte?: Comparable;
  $lt?: Comparable;
  $lte?: Comparable;
  $like?: string;
  $instr?: string;
  $ninstr?: string;
  $null?: boolean | null;
  $notnull?: boolean | null;
  /** One end may be open. */
  $between?: [Comparable | null, Comparable | null];
  /** Whatever has a value. */
  not?: null;
}

/** What each field must be. */
export type DelegationFilter<Filterable> = {
  [Name in keyof Filterable]?:
    | Filterable[Name]
    | ComparisonOperators
    | ComparisonOperators[]
    | HighOrderFilter<ComparisonOperators>
    | (Filterable[Name] extends object ? DelegationFilter<Filterable[Name]> : never);
};

export type HighOrderFilter<Filter> =
  | { $and: Array<Filter | HighOrderFilter<Filter>> }
  | { $or: Array<Filter | HighOrderFilter<Filter>> };

export type DataFilter<Filterable> =
  DelegationFilter<Filterable> | HighOrderFilter<DelegationFilter<Filterable>>;

export type ColumnOrder<Sortable> = { [Name in keyof Sortable]?: "ASC" | "DESC" | 1 | -1 };

/** Which fields to include, or to leave out. */
export type BooleanFieldMapSelect<Fields> = {
  [Name in keyof Fields]?: boolean | SelectWithin<NonNullable<Fields[Name]>>;
};

/** Only documents have fields to choose from: JSON and geometries come whole. */
type SelectWithin<Value> = JsonObject extends Value
  ? never
  : Value extends Geometry
    ? never
    : Value extends Array<infer Item>
      ? SelectWithin<Item>
      : Value extends object
        ? BooleanFieldMapSelect<Value>
        : never;

/** With a "." between the levels. */
export type FieldNameSelect = string[];

export interface IFindUniqueOptions<Selectable, UniqueFilterable> {
  where: DelegationFilter<UniqueFilterable>;
  select?: BooleanFieldMapSelect<Selectable> | FieldNameSelect;
  /** Sees what this session has written, whichever server answers. */
  readOwnWrites?: boolean;
}

export interface IFindFirstOptions<Selectable, Filterable, Sortable = never, Iterable = never> {
  where?: DataFilter<Filterable>;
  select?: BooleanFieldMapSelect<Selectable> | FieldNameSelect;
  orderBy?: ColumnOrder<Sortable>;
  /** Where the last page has ended. */
  cursor?: Cursor<Iterable>;
  skip?: number;
  readOwnWrites?: boolean;
}

export interface IFindManyOptions<Selectable, Filterable, Sortable = never, Iterable = never>
  extends IFindFirstOptions<Selectable, Filterable, Sortable, Iterable> {
  take?: number;
}

export interface ICreateOptions<Type> {
  data: Type;
}

export interface IUpdateOptions<Type> {
  data: Type;
}

export interface IDeleteOptions<Filter> {
  where: Filter;
  readOwnWrites?: boolean;
}

/** What a find can be told, whatever the fields of its object. */
interface FindOptions {
  where?: object;
  select?: object;
  orderBy?: object;
  cursor?: object;
  skip?: number;
  take?: number;
  readOwnWrites?: boolean;
}

export class KaloBaseObjectQuery<Fields extends object> {
  private readonly query = new URLSearchParams();

  constructor(
    private readonly schema: KaloBaseSchema,
    private readonly requestPath: string,
    options: FindOptions = {},
    private readonly view?: IKaloViewMetadata,
  ) {
    const { cursor, orderBy, readOwnWrites, select, skip, take, where } = options;
    const order = { ...(where as { $orderby?: object } | undefined)?.$orderby, ...orderBy };
    const { gtid } = schema.service.session;
    const wanted = new Map(entriesOf(where));
    // What else is wanted of a field goes on to hold.
    const following = entriesOf(cursor).map(([name, $gt]) => {
      const other = wanted.get(name);
      return [name, other === undefined ? { $gt } : [other, { $gt }].flat()];
    });
    const filter = {
      ...withOwnWrites(gtid, readOwnWrites, where),
      ...Object.fromEntries(following),
      ...((orderBy || cursor) && {
        $orderby: {
          ...order,
          ...Object.fromEntries(entriesOf(cursor).map(([name]) => [name, "ASC"])),
        },
      }),
    };
    if (where || Object.keys(filter).length > 0) this.query.set("q", KaloJSON.stringify(filter));
    const fields = selectedFields(select, Object.keys(cursor ?? {}));
    if (fields.length > 0) this.query.set("f", fields.join(","));
    if (take !== undefined) this.query.set("limit", String(take));
    if (skip !== undefined && !cursor) this.query.set("offset", String(skip));
  }

  async fetch(): Promise<KaloDocumentListView<Fields>> {
    const { query, requestPath, schema, view } = this;
    const path = encodedPath(schema.requestPath, requestPath);
    const input = query.size > 0 ? `${path}?${query}` : path;
    const response = await schema.service.session.doFetch(input, "Failed to fetch items.");
    const page = KaloJSON.parse(await response.text(), view);
    return new KaloDocumentList(
      page as KaloDownstreamDocumentListData<Fields>,
      schema,
      requestPath,
      view,
    ).createProxy();
  }

  async fetchOne(): Promise<KaloDocumentView<Fields> | undefined> {
    return (await this.fetch()).items[0];
  }
}

/** The documents of one page, with the way to the next one. */
export async function findPage<Document extends object, Options extends FindOptions>(
  schema: KaloBaseSchema,
  requestPath: string,
  options: Options | undefined,
  view: IKaloViewMetadata,
  find: (options: Options) => Promise<PaginatedList<Document>>,
): Promise<PaginatedList<Document>> {
  const page = await new KaloBaseObjectQuery<Document>(schema, requestPath, options, view).fetch();
  const { hasMore, items, limit, offset } = page;
  const last = items.at(-1) as Record<string, unknown> | undefined;
  if (!hasMore || !last) return Object.assign(items, { hasMore: false as const });
  const following = options?.cursor
    ? { cursor: Object.fromEntries(entriesOf(options.cursor).map(([name]) => [name, last[name]])) }
    : { skip: limit + offset };
  const next = () => find({ ...options, ...following } as Options);
  return Object.assign(items, { hasMore: true as const, next });
}

/** For one document that its key, or another unique field, names. */
export async function findByKey<Fields extends object>(
  schema: KaloBaseSchema,
  requestPath: string,
  options: FindOptions & { where: object },
  view: IKaloViewMetadata,
): Promise<KaloDocumentView<Fields> | undefined> {
  const one = { ...options, where: wholeFilter(options.where), take: 1 };
  return new KaloBaseObjectQuery<Fields>(schema, requestPath, one, view).fetchOne();
}

export class KaloBaseObjectCreate<Fields extends object> {
  constructor(
    private readonly schema: KaloBaseSchema,
    private readonly requestPath: string,
    private readonly options: ICreateOptions<object>,
    private readonly view: IKaloViewMetadata,
  ) {}

  async fetch(): Promise<KaloDocumentView<Fields>> {
    const { options, requestPath, schema, view } = this;
    const request = { path: requestPath, body: options.data, errorMsg: "Failed to create item." };
    return documentView(await sendWrite(schema, request, view), schema, requestPath, view);
  }
}

export class KaloBaseObjectUpdate<Fields extends object> {
  constructor(
    private readonly schema: KaloBaseSchema,
    private readonly requestPath: string,
    private readonly options: IUpdateOptions<object>,
    private readonly view: IKaloViewMetadata,
  ) {}

  async fetch(): Promise<KaloDocumentView<Fields>> {
    const { options, requestPath, schema, view } = this;
    const reply = await sendUpdate(schema, requestPath, options.data, view);
    return documentView(reply, schema, requestPath, view);
  }
}

export class KaloBaseObjectDelete {
  constructor(
    private readonly schema: KaloBaseSchema,
    private readonly requestPath: string,
    private readonly options: IDeleteOptions<object>,
  ) {}

  fetch(): Promise<IKaloDeleteResult> {
    return sendDelete(this.schema, this.requestPath, this.options);
  }
}

abstract class KaloBaseObjectCall {
  constructor(
    protected readonly schema: KaloBaseSchema,
    protected readonly requestPath: string,
    private readonly parameters?: object,
    private readonly routine?: IKaloRoutineMetadata,
  ) {}

  protected async call(): Promise<WriteReply> {
    const { parameters, requestPath, routine, schema } = this;
    const request = { path: requestPath, body: parameters, errorMsg: "Failed to call item." };
    return documentView(await sendWrite(schema, request, routine), schema, requestPath);
  }
}

export class KaloBaseObjectProcedureCall<
  OutParameters,
  ResultSet extends object,
> extends KaloBaseObjectCall {
  async fetch(): Promise<IKaloProcedureResponse<OutParameters, ResultSet>> {
    const reply = (await this.call()) as IKaloProcedureResponse<OutParameters, ResultSet>;
    reply.resultSets = reply.resultSets.map((set) =>
      documentView<ResultSet>(set, this.schema, this.requestPath),
    );
    return reply;
  }
}

export class KaloBaseObjectFunctionCall<Result> extends KaloBaseObjectCall {
  async fetch(): Promise<IKaloFunctionResponse<Result>> {
    return (await this.call()) as IKaloFunctionResponse<Result>;
  }
}

function entriesOf(record: object | undefined): Array<[string, unknown]> {
  return Object.entries(record ?? {});
}

/** What is needed to find the next page comes along, whatever is selected. */
function selectedFields(select: object | undefined, needed: string[]): string[] {
  if (Array.isArray(select)) return [...new Set([...(select as string[]), ...needed])];
  const paths = entriesOf(select).flatMap(([name, wanted]) => leaves(name, wanted));
  const included = paths.filter(([, wanted]) => wanted).map(([path]) => path);
  if (included.length > 0) return [...new Set([...included, ...needed])];
  return paths.filter(([path]) => !needed.includes(path)).map(([path]) => `!${path}`);
}

function leaves(path: string, wanted: unknown): Array<[path: string, wanted: boolean]> {
  if (typeof wanted === "boolean") return [[path, wanted]];
  return entriesOf(wanted as object | undefined).flatMap(([name, below]) =>
    leaves(`${path}.${name}`, below),
  );
}
