/** What the service and its clients tell each other. */

/** A resource that belongs to the one at hand. */
export interface IKaloLink {
  rel: string;
  href: string;
}

export interface IKaloTransactionalMetadata {
  /** The transaction that has written what the reply tells. */
  gtid?: string;
}

export interface IKaloResourceMetadata extends IKaloTransactionalMetadata {
  etag: string;
}

export interface IKaloResourceDetails {
  links: IKaloLink[];
  _metadata: IKaloResourceMetadata;
}

/** A document as the service sends it. */
export type KaloDownstreamDocumentData<Fields> = Fields & IKaloResourceDetails;

/** A document as it is sent for an update. */
export type KaloUpstreamResourceData<Fields> = Fields & { _metadata?: IKaloResourceMetadata };

/** One page of documents. */
export interface KaloDownstreamDocumentListData<Fields> {
  items: Array<KaloDownstreamDocumentData<Fields>>;
  limit: number;
  offset: number;
  hasMore: boolean;
  count: number;
  links: IKaloLink[];
}

export interface IKaloProcedureResult<OutParameters, ResultSet> {
  outParameters?: OutParameters | undefined;
  resultSets: ResultSet[];
}

export interface IKaloProcedureResponse<OutParameters, ResultSet>
  extends IKaloProcedureResult<OutParameters, ResultSet> {
  _metadata?: IKaloTransactionalMetadata;
}

export interface IKaloFunctionResponse<Result> {
  result: Result;
  _metadata?: IKaloTransactionalMetadata;
}

export interface IKaloDeleteResult {
  itemsDeleted: number;
  _metadata?: IKaloTransactionalMetadata;
}

export type IExhaustedList<Item> = Item[] & { hasMore: false };

export type INotExhaustedList<Item> = Item[] & {
  hasMore: true;
  next(): Promise<PaginatedList<Item>>;
};

export type PaginatedList<Item> = IExhaustedList<Item> | INotExhaustedList<Item>;

/** The fields whose numbers a double would damage. */
export interface IKaloObjectMetadata {
  bigIntKeys?: string[];
  fixedPointKeys?: string[];
}

export interface IKaloViewMetadata extends IKaloObjectMetadata {
  /** In the order of the key. */
  identifierKeys?: string[];
}

export type IKaloRoutineMetadata = IKaloObjectMetadata;

export type MaybeNull<Value> = Value | null;
export type BigInteger = bigint | number;
export type Decimal = string | number;
export type Vector = number[];

export type JsonValue = string | number | boolean | null | JsonValue[] | JsonObject;
export interface JsonObject {
  [name: string]: JsonValue;
}

export type Position = [number, number];
type LinearRing = [Position, Position, Position, Position, ...Position[]];

export interface Point {
  type: "Point";
  coordinates: Position;
}
export interface MultiPoint {
  type: "MultiPoint";
  coordinates: Position[];
}
export interface LineString {
  type: "LineString";
  coordinates: [Position, Position, ...Position[]];
}
export interface MultiLineString {
  type: "MultiLineString";
  coordinates: Array<LineString["coordinates"]>;
}
export interface Polygon {
  type: "Polygon";
  /** The first ring is the outer one. */
  coordinates: LinearRing[];
}
export interface MultiPolygon {
  type: "MultiPolygon";
  coordinates: LinearRing[][];
}
export interface GeometryCollection {
  type: "GeometryCollection";
  geometries: Geometry[];
}

export type Geometry =
  Point | MultiPoint | LineString | MultiLineString | Polygon | MultiPolygon | GeometryCollection;

/** Unique fields in the order in which the documents were made: where the last page has ended. */
export type Cursor<Fields> = { [Name in keyof Fields]?: Fields[Name] };
