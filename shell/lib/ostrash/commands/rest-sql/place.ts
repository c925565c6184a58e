import { CommandArguments } from "../../arguments";
import type { Request } from "../../request";
import { isBelow } from "../../rest/http/address-path";
import { loginName } from "../../rest/login-name";
import type { ModuleSession } from "../../sessions/module-sessions";
import { sharedPath } from "../../user-path";
import type { CommandContext } from "../command";
import { kalo } from "../kalo";
import { changingTogether, loadingTogether } from "../kalo/metadata-command";
import { allowChange, allowFile, allowPages } from "../script-files";
import type { RestReader } from "./reader";

/** What a statement names, and is not there. */
export class Missing extends Error {}

/** A record of a REST service, or of something in it. */
// biome-ignore lint/suspicious/noExplicitAny: the commands answer records of many kinds.
export type Found = Record<string, any>;

/** What a statement says of the place of a schema's objects. */
export interface SchemaChoice {
  service?: string;
  schema?: string;
}

/** `ON SERVICE /service SCHEMA /schema`, where all of it can be left out. */
export function readSchemaChoice(reader: RestReader, ...words: string[]): SchemaChoice {
  if (!words.some((word) => reader.take(word))) return {};
  const service = reader.take("SERVICE") ? reader.path() : undefined;
  reader.expect("SCHEMA");
  return { service, schema: reader.path() };
}

/** `ON SERVICE /service`, where all of it can be left out. */
export function readServiceChoice(reader: RestReader, ...words: string[]): string | undefined {
  if (!words.some((word) => reader.take(word))) return undefined;
  reader.take("SERVICE");
  return reader.path();
}

/** `NEW REQUEST PATH /path`, where all of it can be left out. */
export const readNewPath = (reader: RestReader) =>
  reader.take("NEW REQUEST PATH") ? reader.path() : undefined;

/** The schema that the statements of a page mean when they name none. */
const usedSchemas = new WeakMap<ModuleSession, string>();

/** Finds what a statement names, and runs the commands that change it. */
export class Place {
  constructor(
    private readonly session: ModuleSession,
    private readonly context: CommandContext,
    private readonly request: Request,
    /** The only service that may be changed, where somebody else has written the statements. */
    private readonly only?: string,
  ) {}

  /** Asks about what a text names that the user has not written himself. Rejects where he refuses. */
  async allow({ files, pages }: RestReader): Promise<void> {
    for (const file of files) await allowFile(sharedPath(file), this.session, this.request);
    for (const page of pages) await allowPages(page, this.session, this.request);
  }

  /** Asks before somebody else's statements change a service that is there already, or what it answers. */
  async allowChange(service: string): Promise<void> {
    const all: Found[] = await this.run("list.services");
    for (const { full_service_path: path, url_context_root: root } of all) {
      const isChanged = path === service || isBelow(service, root);
      if (isChanged) await allowChange(path, this.session, this.request);
    }
  }

  /** All that is done with the given place is stored, or nothing. */
  together<Result>(work: (place: Place) => Promise<Result>): Promise<Result> {
    return changingTogether(this.session, this.context, (within) =>
      work(new Place(this.session, within, this.request)),
    );
  }

  /** The same for somebody else's statements, which change this service alone. */
  load(service: string, work: (place: Place) => Promise<void>): Promise<void> {
    return loadingTogether("script", this.session, this.context, this.request, (within) =>
      work(new Place(this.session, within, this.request, service)),
    );
  }

  /** Also for a path with wildcards. */
  checkService(path: string): void {
    if (this.only === undefined || path === this.only) return;
    throw new Error(
      `A script of the REST service ${this.only} changes no others, such as ${path}.`,
    );
  }

  // biome-ignore lint/suspicious/noExplicitAny: the commands answer values of many kinds.
  async run(name: string, args: Found = {}): Promise<any> {
    const all = new CommandArguments({ ...args, module_session_id: this.session.id });
    return kalo[name](all, this.context, this.request);
  }

  async findService(path: string): Promise<Found | undefined> {
    this.checkService(path);
    const all: Found[] = await this.run("list.services");
    return all.find((one) => one.full_service_path === path);
  }

  /** The current one when no path is given. */
  async service(path = this.only): Promise<Found> {
    if (path !== undefined)
      return (await this.findService(path)) ?? missing(`REST service ${path}`);
    const all: Found[] = await this.run("list.services");
    const found = all.find((one) => one.is_current);
    if (!found) throw new Error("No REST service is in use. Choose one with USE REST SERVICE.");
    return found;
  }

  async schemas(service?: string): Promise<Found[]> {
    return this.run("list.schemas", { service_id: (await this.service(service)).id });
  }

  /** Without a choice the one in use, or the one that offers a schema of the server. */
  async schema({ schema: path, service }: SchemaChoice, name?: string): Promise<Found> {
    const all = await this.schemas(service);
    if (path !== undefined) {
      return all.find((one) => one.request_path === path) ?? missing(`REST schema ${path}`);
    }
    const used = usedSchemas.get(this.session);
    const offering = name === undefined ? all : all.filter((one) => isSame(one.name, name));
    const found = all.find(({ id }) => id === used) ?? (offering.length === 1 && offering[0]);
    if (found) return found;
    throw new Error("No REST schema is in use. Choose one with USE REST SERVICE … SCHEMA …");
  }

  /** What schemas offer: the one that is named or in use, or else all in the current service. */
  async objects(choice: SchemaChoice, types: readonly string[]): Promise<Found[]> {
    const all = choice.schema ? [await this.schema(choice)] : await this.schemas();
    const used = all.filter(({ id }) => id === usedSchemas.get(this.session));
    const schemas = used.length > 0 ? used : all;
    const lists: Found[][] = [];
    for (const { id } of schemas) lists.push(await this.run("list.db_objects", { schema_id: id }));
    return lists.flat().filter((one) => types.includes(one.object_type));
  }

  async object(
    path: string,
    choice: SchemaChoice,
    types: readonly string[],
  ): Promise<Found | undefined> {
    const all = await this.objects(choice, types);
    const [found, other] = all.filter((one) => one.request_path === path);
    if (!other) return found;
    const places = [found, other].map((one) => one.schema_request_path);
    throw new Error(
      `${path} is in the REST schemas ${places.join(" and ")}. Name the one you mean.`,
    );
  }

  use(schema?: Found): void {
    if (schema) usedSchemas.set(this.session, schema.id);
    else usedSchemas.delete(this.session);
  }
}

/** The server finds schemas, tables and routines in any case. */
export const isSame = (name: string, other: string) => name.toLowerCase() === other.toLowerCase();

export async function findApp(place: Place, name: string): Promise<Found | undefined> {
  const all: Found[] = await place.run("list.authentication_apps");
  return all.find((one) => one.name === name);
}

export async function findUser(
  place: Place,
  name: string,
  appName: string,
): Promise<Found | undefined> {
  const app = await findApp(place, appName);
  if (!app) return undefined;
  const all: Found[] = await place.run("list.users", { auth_app_id: app.id });
  return all.find((one) => loginName(one) === name);
}

export function missing(what: string): never {
  throw new Missing(`There is no ${what}.`);
}
