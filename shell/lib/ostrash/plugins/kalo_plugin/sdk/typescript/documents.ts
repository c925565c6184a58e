import type {
  IKaloViewMetadata,
  KaloDownstreamDocumentData,
  KaloDownstreamDocumentListData,
} from "./records";
import { sendDelete, sendUpdate } from "./requests";
import type { KaloBaseSchema } from "./service";

/** A find that must answer a document has found none. */
export class NotFoundError extends Error {
  override name = "NotFoundError";
}

const hypermediaFields: ReadonlyArray<string | symbol> = ["_metadata", "links"];

/** What a document offers beside its own fields, where it has a key. */
export interface DocumentActions<Fields> {
  update(): Promise<KaloKeyedDocumentView<Fields>>;
  delete(): Promise<boolean>;
}

export type KaloKeyedDocumentView<Fields> = Fields & DocumentActions<Fields>;

export type KaloDocumentView<Fields> = Fields & Partial<DocumentActions<Fields>>;

/** Shows a document's own fields only, and keeps its key as it is. */
export class KaloDocument<Fields extends object> {
  constructor(
    private readonly data: KaloDownstreamDocumentData<Fields>,
    private readonly schema: KaloBaseSchema,
    private readonly requestPath: string,
    private readonly view?: IKaloViewMetadata,
  ) {}

  createProxy(): KaloDocumentView<Fields> {
    const { identifierKeys = [] } = this.view ?? {};
    const kept = [...hypermediaFields, ...identifierKeys];
    const refuse = (name: string | symbol, what: string) => {
      if (kept.includes(name)) throw fixedField(name, what);
    };
    const members: Record<string | symbol, unknown> = {
      toJSON: () => ({ ...view }),
      ...(identifierKeys.length > 0 && { update: this.update, delete: this.delete }),
    };
    const view: KaloDocumentView<Fields> = new Proxy(this.data, {
      get: (data, name) => (Object.hasOwn(members, name) ? members[name] : Reflect.get(data, name)),
      has: (data, name) => !hypermediaFields.includes(name) && Reflect.has(data, name),
      ownKeys: (data) => Reflect.ownKeys(data).filter((name) => !hypermediaFields.includes(name)),
      set: (data, name, value) => {
        refuse(name, "changed");
        return Reflect.set(data, name, value);
      },
      defineProperty: (data, name, property) => {
        refuse(name, "changed");
        return Reflect.defineProperty(data, name, property);
      },
      deleteProperty: (data, name) => {
        refuse(name, "deleted");
        return Reflect.deleteProperty(data, name);
      },
    });
    return view;
  }

  private readonly update = async (): Promise<KaloDocumentView<Fields>> => {
    const { data, requestPath, schema, view } = this;
    const reply = await sendUpdate(schema, requestPath, data, view);
    return documentView<Fields>(reply, schema, requestPath, view);
  };

  private readonly delete = async (): Promise<boolean> => {
    const { data, requestPath, schema, view } = this;
    const fields = data as Record<string, unknown>;
    const key = (view?.identifierKeys ?? []).map((name) => [name, fields[name]]);
    const where = Object.fromEntries(key);
    return (await sendDelete(schema, requestPath, { where })).itemsDeleted > 0;
  };
}

/** The view of what a reply holds. */
export function documentView<Fields extends object>(
  reply: object,
  schema: KaloBaseSchema,
  requestPath: string,
  view?: IKaloViewMetadata,
): KaloDocumentView<Fields> {
  const data = reply as KaloDownstreamDocumentData<Fields>;
  return new KaloDocument(data, schema, requestPath, view).createProxy();
}

/** One page of documents. */
export type KaloDocumentListView<Fields> = Readonly<
  Omit<KaloDownstreamDocumentListData<Fields>, "items">
> & { readonly items: Array<KaloDocumentView<Fields>> };

export class KaloDocumentList<Fields extends object> {
  constructor(
    private readonly page: KaloDownstreamDocumentListData<Fields>,
    private readonly schema: KaloBaseSchema,
    private readonly requestPath: string,
    private readonly view?: IKaloViewMetadata,
  ) {}

  createProxy(): KaloDocumentListView<Fields> {
    const items = () =>
      this.page.items.map((data) =>
        new KaloDocument(data, this.schema, this.requestPath, this.view).createProxy(),
      );
    const refuse = (what: string) => (_: object, name: string | symbol) => {
      throw fixedField(name, what);
    };
    return new Proxy<object>(this.page, {
      get: (page, name) => {
        if (name === "items") return items();
        return name === "toJSON" ? items : Reflect.get(page, name);
      },
      has: () => false,
      ownKeys: () => [],
      set: refuse("changed"),
      defineProperty: refuse("changed"),
      deleteProperty: refuse("deleted"),
    }) as KaloDocumentListView<Fields>;
  }
}

function fixedField(name: string | symbol, what: string): Error {
  return new Error(`The "${String(name)}" property cannot be ${what}.`);
}
