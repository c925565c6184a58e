import { bodyText, KaloJSON } from "./exact-json";
import type {
  IKaloDeleteResult,
  IKaloObjectMetadata,
  IKaloResourceMetadata,
  IKaloTransactionalMetadata,
  IKaloViewMetadata,
} from "./records";
import type { KaloBaseSchema } from "./service";
import { encodedPath } from "./session";

export interface WriteReply {
  _metadata?: IKaloTransactionalMetadata;
}

/** Stores or calls something, and remembers the transaction in which that has happened. */
export async function sendWrite(
  { requestPath, service }: KaloBaseSchema,
  request: {
    path: string;
    /** Of one document, as it stands in an address. */
    key?: string;
    method?: string;
    body: object | undefined;
    errorMsg: string;
  },
  numbers?: IKaloObjectMetadata,
): Promise<WriteReply> {
  const { body = {}, errorMsg, key, method = "POST", path } = request;
  const { session } = service;
  const place = encodedPath(requestPath, path);
  const input = key === undefined ? place : `${place}/${key}`;
  const response = await session.doFetch({ input, errorMsg, method, body: bodyText(body) });
  const reply = KaloJSON.parse(await response.text(), numbers) as WriteReply;
  session.gtid = reply._metadata?.gtid;
  return reply;
}

/** The data of an update, in the form in which the service takes them. */
export class KaloRequestBody<Fields extends object> {
  constructor(private readonly data: Fields & { _metadata?: IKaloResourceMetadata }) {}

  createProxy(): Fields {
    const { _metadata } = this.data;
    const { links: _, ...fields } = this.data as Fields & { links?: unknown };
    // The service refuses the update when the document has changed since this metadata came.
    const toJSON = () => ({ ...fields, _metadata });
    return new Proxy(this.data, {
      get: (data, name) => (name === "toJSON" ? toJSON : Reflect.get(data, name)),
    });
  }
}

export async function sendUpdate(
  schema: KaloBaseSchema,
  requestPath: string,
  data: object,
  view: IKaloViewMetadata = {},
): Promise<WriteReply> {
  const keys = (view.identifierKeys ?? []).map((name) => {
    const value = (data as Record<string, unknown>)[name];
    // Without it the address would be that of another document.
    if (value === undefined || value === null) {
      throw new Error(`The document has no value for its key field "${name}".`);
    }
    return encodeURIComponent(String(value));
  });
  const request = {
    // No address can end with nothing, "." or "..": such a key has a comma behind it.
    ...{ path: requestPath, key: keys.join(",").replace(/^\.{0,2}$/, "$&,"), method: "PUT" },
    ...{ body: new KaloRequestBody(data).createProxy(), errorMsg: "Failed to update item." },
  };
  return sendWrite(schema, request, view);
}

export async function sendDelete(
  schema: KaloBaseSchema,
  requestPath: string,
  { readOwnWrites, where }: { where: object; readOwnWrites?: boolean },
): Promise<IKaloDeleteResult> {
  const { session } = schema.service;
  const filter = withOwnWrites(session.gtid, readOwnWrites, wholeFilter(where));
  const query = new URLSearchParams({ q: KaloJSON.stringify(filter) });
  const input = `${encodedPath(schema.requestPath, requestPath)}?${query}`;
  const errorMsg = "Failed to delete items.";
  const response = await session.doFetch({ input, errorMsg, method: "DELETE" });
  const result = (await response.json()) as IKaloDeleteResult;
  session.gtid = result._metadata?.gtid;
  return result;
}

/** Has the service wait until it knows of the session's last write. */
export function withOwnWrites(gtid: string | undefined, wanted = false, filter?: object) {
  return wanted && gtid !== undefined ? { ...filter, $asof: gtid } : filter;
}

/** A forgotten value would disappear on the way, and the filter match documents that nobody meant. */
export function wholeFilter<Filter extends object>(where: Filter): Filter {
  if (!where || Object.keys(where).length === 0 || !isWhole(where)) {
    throw new Error("The filter is empty or lacks a value.");
  }
  return where;
}

function isWhole(value: unknown): boolean {
  if (typeof value !== "object" || value === null) return value !== undefined;
  return Object.values(value).every(isWhole);
}
