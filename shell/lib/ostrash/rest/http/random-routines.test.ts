import { mkdtempSync, readFileSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { isDeepStrictEqual } from "node:util";
import { afterAll, beforeAll, expect, it } from "vitest";
import type { BackendClient, TestConnection } from "../../testing";
import { Random } from "../testing/random";
import { startShopService } from "../testing/shop-service";
import { addUsers, Visitor } from "../testing/visitor";

/** A routine as it is in the database. */
interface Routine {
  name: string;
  isFunction: boolean;
  /** Whether it stumbles over something that is nobody else's concern. */
  fails: boolean;
  parameters: Parameter[];
  /** Of a function, one with one column. */
  results: Column[][];
}
interface Column {
  name: string;
  type: string;
  /** What it gives, which nothing else does. */
  value: number;
}
interface Parameter extends Column {
  way: "IN" | "OUT" | "INOUT";
}

/** How it is published. */
interface Mapping {
  /** Each with its name for clients, if they know it. */
  parameters: Array<{ of: string; as?: string }>;
  /** The parameter that takes the id of who calls. */
  owner?: string;
  results: Array<{ name: string; fields: Array<{ of: string; as: string; isShown: boolean }> }>;
}

interface Published {
  path: string;
  routine: Routine;
  mapping: Mapping;
}

let backend: BackendClient;
let root: TestConnection;
let url: string;
let serviceId: string;
let schemaId: string;
const users = ["ann", "eve"];
let ids: string[];
/** Who calls, by the id of the user. Nobody has signed in without one. */
let callers: Array<[id: string | undefined, visitor: Visitor]>;
const folder = mkdtempSync(join(tmpdir(), "rest-routines-"));

beforeAll(async () => {
  ({ backend, root, url, serviceId, schemaId } = await startShopService());
  ids = await addUsers(root, serviceId, users);
  callers = await signedIn(url);
  await root.execute("CREATE TABLE shop.received (name TEXT, value TEXT)");
  await root.execute("CREATE TABLE shop.taken (zqname VARCHAR(9) PRIMARY KEY)");
});
afterAll(async () => {
  await backend.close();
  rmSync(folder, { recursive: true });
});

async function signedIn(service: string): Promise<typeof callers> {
  const visitors: typeof callers = [[undefined, new Visitor(service)]];
  for (const [n, name] of users.entries()) {
    visitors.push([ids[n], await Visitor.signIn(service, name)]);
  }
  return visitors;
}

const random = new Random();
let last = 7_100_000;

/** Of each type a literal, and what clients read in its place. */
const types: Record<string, (n: number) => [sql: string, read: unknown]> = {
  INT: (n) => [`${n}`, n],
  "VARCHAR(40)": (n) => [`'zq${n}'`, `zq${n}`],
  "DECIMAL(12,2)": (n) => [`${n}.5`, n + 0.5],
  "TINYINT(1)": (n) => [`${n % 2}`, n % 2],
};
const typeNames = Object.keys(types);
/** What parameters of these types have no room for. */
const tooLarge: Record<string, unknown> = { INT: 99_999_999_999, "VARCHAR(40)": "x".repeat(41) };

/** Some differ only in how they are written. */
const names = "id Name name perDay per_day constructor zqa zqb zqc zqd".split(" ");
const look = (name: string) => name.replaceAll("_", "").toLowerCase();
const isLike = (one: { name: string }) => (other: { name: string }) =>
  look(one.name) === look(other.name);

const column = (name: string): Column => ({ name, type: random.pick(typeNames), value: ++last });

function parameter(name: string, isFunction: boolean): Parameter {
  const way = isFunction ? "IN" : random.pick(["IN", "IN", "OUT", "INOUT"] as const);
  return { ...column(name), way };
}

const columnsFrom = (all: string[]) =>
  random
    .shuffled(all)
    .slice(0, 1 + random.below(5))
    .map(column);

function newRoutine(name: string): Routine {
  const isFunction = random.once(4);
  const free = new Map(random.shuffled(names).map((one) => [look(one), one]));
  const own = [...free.values()].slice(0, random.below(6));
  const parameters = own.map((one) => parameter(one, isFunction));
  if (random.once(2)) {
    const who: Parameter = { name: "zqwho", type: "BINARY(16)", way: "IN", value: 0 };
    parameters.splice(random.below(parameters.length + 1), 0, who);
  }
  const results = isFunction
    ? [[column("result")]]
    : Array.from({ length: random.below(4) }, () => columnsFrom(names));
  return { name, isFunction, fails: random.once(6), parameters, results };
}

const literal = ({ type, value }: Column) => types[type]?.(value)[0] ?? "NULL";

async function create({ fails, isFunction, name, parameters, results }: Routine): Promise<void> {
  const kind = isFunction ? "FUNCTION" : "PROCEDURE";
  const given = parameters.map((one) => `${isFunction ? "" : one.way} \`${one.name}\` ${one.type}`);
  const noted = parameters.flatMap((one) => {
    if (one.way === "OUT") return [];
    const value = one.type === "BINARY(16)" ? "TO_BASE64" : "CONCAT";
    return [`INSERT INTO shop.received VALUES ('${one.name}', ${value}(\`${one.name}\`));`];
  });
  const set = parameters.flatMap((one) =>
    one.way === "IN" ? [] : [`SET \`${one.name}\` = ${literal(one)};`],
  );
  const selected = results.map((columns) => {
    const all = columns.map((one) => `${literal(one)} AS \`${one.name}\``);
    return isFunction ? `RETURN ${literal(columns[0])};` : `SELECT ${all};`;
  });
  await root.execute(`DROP ${kind} IF EXISTS shop.${name}`);
  await root.execute(
    `CREATE ${kind} shop.${name}(${given}) ${isFunction ? `RETURNS ${results[0][0].type}` : ""}
     BEGIN ${fails ? "INSERT INTO shop.taken VALUES ('zqtaken'), ('zqtaken');" : ""}
       ${[...noted, ...set, ...selected].join(" ")} END`,
  );
}

/** Makes it anew, in another way than it was. */
async function remake({ routine }: Published): Promise<void> {
  const { isFunction, results } = routine;
  let parameters = random.shuffled(routine.parameters);
  const [first] = parameters;
  const change = random.below(7);
  if (first && change === 0) parameters = parameters.slice(1);
  if (change === 1) parameters.push(parameter(`zq${++last}`, isFunction));
  if (first && change === 2) parameters[0] = { ...first, name: first.name.toUpperCase() };
  if (first && change === 3) parameters[0] = { ...first, name: `zq${++last}` };
  if (first && change === 4) parameters[0] = parameter(first.name, isFunction);
  routine.parameters = parameters;
  routine.results = results.map((columns) => {
    if (isFunction) return [column("result")];
    const changed = random.shuffled(columns);
    const [one, ...others] = changed;
    if (others.some(isLike(one))) return changed;
    if (random.once(4)) return others.length > 0 ? others : changed;
    if (random.once(4)) return [column(`zq${++last}`), ...changed];
    if (random.once(4)) return [{ ...one, name: one.name.toUpperCase() }, ...others];
    return changed;
  });
  await create(routine);
}

/** Names for clients: their own, others, or those of something else. */
function namesFor(all: string[]): string[] {
  const free = random.shuffled(["first", "second", "third", ...names]);
  const taken = new Set<string>();
  return all.map((own) => {
    const wanted = random.once(2) ? own : free[0];
    const name = taken.has(wanted) ? free.find((one) => !taken.has(one))! : wanted;
    taken.add(name);
    return name;
  });
}

function newMapping({ isFunction, parameters, results }: Routine): Mapping {
  const as = namesFor(parameters.map(({ name }) => name));
  const isOwned = parameters.some(({ name, type }) => name === "zqwho" && type === "BINARY(16)");
  return {
    parameters: parameters.map(({ name }, n) => ({
      of: name,
      as: random.once(3) ? undefined : as[n],
    })),
    owner: isOwned && !random.once(4) ? "zqwho" : undefined,
    results: results.slice(0, random.below(results.length + 1)).map((columns, n) => {
      const fields = namesFor(columns.map(({ name }) => name));
      const isHidden = random.once(4);
      return {
        name: `Result${n}`,
        fields: columns.map(({ name }, index) => ({
          ...{ of: name, as: isFunction ? "result" : fields[index] },
          isShown: !isHidden && !random.once(3),
        })),
      };
    }),
  };
}

/** As the form stores it. */
async function publishByForm({ mapping, path, routine }: Published): Promise<void> {
  const id = (...parts: unknown[]) => [path, ...parts].join("-");
  const { parameters, results } = mapping;
  const objects = [
    {
      ...{ id: id("p"), kind: "PARAMETERS", name: `${path}Params`, position: 0 },
      row_ownership_field_id: mapping.owner && id("p", mapping.owner),
      fields: parameters.map(({ as, of }) => {
        const now = routine.parameters.find(({ name }) => name === of);
        const [isIn, isOut] = ["IN", "OUT"].map((way) => now?.way.includes(way));
        const db_column = { name: of, datatype: now?.type, in: isIn, out: isOut };
        return { id: id("p", of), name: as ?? of, enabled: as !== undefined, db_column };
      }),
    },
    ...results.map(({ fields, name }, n) => ({
      ...{ id: id(n), kind: "RESULT", name, position: n + 1 },
      fields: fields.map(({ as, isShown, of }, index) => ({
        ...{ id: id(n, index), name: as, enabled: isShown },
        db_column: { name: of, datatype: "VARCHAR(255)" },
      })),
    })),
  ];
  const all = await root.run("kalo.list.db_objects", { schema_id: schemaId });
  const held = all.find((one: { request_path: string }) => one.request_path === `/${path}`);
  const type = routine.isFunction ? "FUNCTION" : "PROCEDURE";
  if (held) {
    const value = { db_schema_id: schemaId, objects };
    await root.run("kalo.update.db_object", { db_object_id: held.id, value });
  } else {
    await root.run("kalo.add.db_object", {
      ...{ schema_id: schemaId, db_object_name: routine.name, db_object_type: type },
      ...{ request_path: `/${path}`, enabled: 1, requires_auth: false, objects },
    });
  }
}

async function publishByStatement({ mapping, path, routine }: Published): Promise<void> {
  const { owner, parameters, results } = mapping;
  const given = parameters.flatMap(({ as, of }) =>
    as === undefined && of !== owner
      ? []
      : [`\`${as ?? of}\`: \`${of}\` ${of === owner ? "@ROWOWNERSHIP" : ""}`],
  );
  const blocks = results.map(({ fields, name }) => {
    const shown = fields.filter(({ isShown }) => isShown);
    return `RESULT ${name} { ${shown.map(({ as, of }) => `\`${as}\`: \`${of}\``)} }`;
  });
  await root.execute(
    `CREATE OR REPLACE REST ${routine.isFunction ? "FUNCTION" : "PROCEDURE"} /${path}
     ON SERVICE /api SCHEMA /shop AS shop.${routine.name}
     PARAMETERS ${path}Params { ${given} } ${blocks.join(" ")} AUTHENTICATION NOT REQUIRED`,
  );
}

const same = (one: string) => (other: { name: string }) =>
  one.toLowerCase() === other.name.toLowerCase();

/** What a call must come to: what the routine takes and clients read, or nothing at all. */
function outcome(
  { mapping, routine }: Published,
  userId: string | undefined,
  sent: Record<string, unknown>,
): { received: object; answer: object } | undefined {
  const { owner } = mapping;
  const shown = mapping.parameters.filter(({ as, of }) => as !== undefined && of !== owner);
  const now = (name: string) => routine.parameters.find(same(name));
  const known = (name: string) => mapping.parameters.find(({ of }) => same(of)({ name }));
  if (shown.some(({ of }) => !now(of))) return undefined;
  if (owner && (!userId || now(owner)?.type !== "BINARY(16)")) return undefined;
  const taken = routine.parameters.filter(({ way }) => way !== "OUT");
  if (taken.some(({ name }) => !known(name))) return undefined;
  const ownerName = mapping.parameters.find(({ of }) => of === owner)?.as ?? owner;
  const others = Object.keys(sent).filter((name) => name !== ownerName);
  if (others.some((name) => !shown.some(({ as }) => as === name))) return undefined;

  const isTooLarge = ({ as, of }: (typeof shown)[number]) =>
    sent[as!] !== undefined && sent[as!] === tooLarge[now(of)!.type];
  if (routine.fails || shown.some(isTooLarge)) return undefined;

  const received = taken.map(({ name }) => {
    const of = known(name)!;
    if (of.of === owner) return [name, userId];
    const value = of.as === undefined ? null : Object.hasOwn(sent, of.as) ? sent[of.as] : null;
    return [name, value];
  });
  const out = shown.flatMap(({ as, of }) => {
    const one = now(of)!;
    return one.way === "IN" ? [] : [[as, types[one.type]?.(one.value)[1] ?? null]];
  });
  const answered = routine.results.slice(0, mapping.results.length || undefined);
  const results = answered.map((columns, n) => {
    const described = mapping.results[n];
    const fields =
      described?.fields.filter(({ isShown }) => isShown) ??
      columns.map(({ name }) => ({ of: name, as: name }));
    const item = fields.flatMap(({ as, of }) => {
      const one = columns.find(({ name }) => name === of) ?? columns.find(isLike({ name: of }));
      return one ? [[as, types[one.type](one.value)[1]]] : [];
    });
    return { type: described?.name ?? `items${n}`, items: [Object.fromEntries(item)] };
  });
  const answer = routine.isFunction
    ? results[0].items[0]
    : { resultSets: results, ...(out.length > 0 && { outParameters: Object.fromEntries(out) }) };
  return { received: Object.fromEntries(received), answer };
}

/** Numbers are the same however they are written, and true is 1. */
const plain = (value: unknown = null): unknown =>
  JSON.parse(
    JSON.stringify(value, (_, one) =>
      typeof one === "boolean" || (typeof one === "string" && /^\d+(\.\d+)?$/.test(one))
        ? Number(one)
        : one,
    ),
  );

/** The names and values of the database that clients may not know. */
const marked = (text: string) => text.match(/zq\w*|71\d{5}/gi) ?? [];

function parametersFor({ mapping, routine }: Published): Record<string, unknown> {
  const sent: Record<string, unknown> = {};
  for (const { as, of } of mapping.parameters) {
    const now = routine.parameters.find(same(of));
    if (as === undefined || random.once(5)) continue;
    if (now?.way === "OUT") continue;
    if (of === mapping.owner) {
      if (random.once(2)) sent[as] = callers[1][0];
    } else if (now) sent[as] = types[now.type]?.(++last)[1] ?? callers[1][0];
    if (now && now.type in tooLarge && random.once(8)) sent[as] = tooLarge[now.type];
  }
  // What isn't known can be guessed.
  const guess = random.pick([...names, "zqwho"]);
  if (random.once(6) && !mapping.parameters.some(({ as }) => as === guess)) sent[guess] = 1;
  return sent;
}

async function check(published: Published, path = "/shop"): Promise<string[]> {
  const wrong: string[] = [];
  for (const [id, visitor] of callers) {
    const sent = parametersFor(published);
    const wanted = outcome(published, id, sent);
    const { status, text } = await visitor.ask("POST", `${path}/${published.path}`, sent);
    const rows = await root.rows("SELECT name, value FROM shop.received");
    if (rows.length > 0) await root.execute("DELETE FROM shop.received");
    const found =
      status === 200 || rows.length > 0
        ? { received: Object.fromEntries(rows), answer: JSON.parse(text) }
        : undefined;
    const isRight = isDeepStrictEqual(plain(found), plain(wanted));
    const told = status === 200 ? [] : marked(text).filter((one) => !(one in sent));
    if (isRight && told.length === 0) continue;
    wrong.push(
      JSON.stringify({ ...published, caller: id ?? "nobody", sent, status, text, rows, wanted }),
    );
  }
  return wrong;
}

/** Whether the routine still has all that its mapping needs. */
function isWhole({ mapping: { owner, parameters }, routine }: Published): boolean {
  const now = (name: string) => routine.parameters.find(same(name));
  const holdsId = owner && now(owner)?.way !== "OUT" && /CHAR|BINARY/.test(now(owner)?.type ?? "");
  return parameters.every(({ as, of }) => (of === owner ? holdsId : as === undefined || now(of)));
}

/** The same service from its own statements. They know nothing of what was left out when they were written. */
async function copied(all: Published[]): Promise<Published[]> {
  const whole = all.filter(isWhole);
  for (const { path, routine } of all) {
    const kind = routine.isFunction ? "FUNCTION" : "PROCEDURE";
    if (!whole.some((one) => one.path === path)) {
      await root.execute(`DROP REST ${kind} /${path} FROM SERVICE /api SCHEMA /shop`);
    }
  }
  const file = join(folder, "api.sql");
  await root.execute(`DUMP REST SERVICE /api AS SCRIPT INCLUDING SCHEMA ENDPOINTS TO '${file}'`);
  const sql = `LOAD REST SERVICE AS /copy FROM '${file}'`;
  await root.run("execute", { sql }, { onPrompt: () => "Allow" });
  return whole.map(({ mapping, ...one }) => {
    const added = one.routine.parameters.filter(
      ({ name }) => !mapping.parameters.some(({ of }) => same(of)({ name })),
    );
    const parameters = [...mapping.parameters, ...added.map(({ name }) => ({ of: name }))];
    return { ...one, mapping: { ...mapping, parameters } };
  });
}

/** How each language names the members of a record. */
const members: Record<string, RegExp> = {
  TypeScript: /^ {2}(\w+)\??:/gm,
  Python: /^ {4}"(\w+)":/gm,
  Swift: /^ {4}public var `(\w+)`/gm,
};

async function exported(language: string): Promise<string> {
  const options = { service_id: serviceId, sdk_language: language };
  const { files } = await root.run("kalo.dump.sdk_service_files", { directory: folder, options });
  return readFileSync(join(folder, files[0]), "utf8");
}

function codeFaults(code: string, language: string, all: Published[]): string[] {
  const shown = all.flatMap(({ mapping: { parameters, results } }) => [
    ...parameters.map(({ as }) => as),
    ...results.flatMap(({ fields }) => fields.flatMap(({ as, isShown }) => (isShown ? as : []))),
  ]);
  const told = marked(code).filter((one) => !shown.includes(one));
  const wrong = all.filter(isWhole).flatMap(({ mapping, path, routine }) => {
    const wanted = mapping.parameters.flatMap(({ as, of }) => {
      const way = routine.parameters.find(same(of))?.way;
      return as === undefined || of === mapping.owner || way === "OUT" ? [] : [as];
    });
    const [record = ""] = new RegExp(`I${path}Params\\b[^]*?\\n\\n`, "i").exec(code) ?? [];
    const found = Array.from(record.matchAll(members[language]), ([, name]) => name);
    const isRight = String(found.toSorted()) === String(wanted.toSorted());
    return isRight ? [] : [`${language}, ${path}: ${found}, not ${wanted}`];
  });
  return [...told.map((one) => `${language}: ${one}`), ...wrong];
}

it("gives of a routine what its mapping shows, and takes for each parameter what is meant for it", async () => {
  const all: Published[] = [];
  const wrong: string[] = [];
  for (let round = 0; round < 12; round++) {
    const routine = newRoutine(`routine${round}`);
    await create(routine);
    const published = { path: `call${round}`, routine, mapping: newMapping(routine) };
    all.push(published);
    await random.pick([publishByForm, publishByStatement])(published);
    for (let step = 0; step < 4; step++) {
      wrong.push(...(await check(published)));
      if (random.once(3)) {
        published.mapping = newMapping(routine);
        await random.pick([publishByForm, publishByStatement])(published);
      } else await remake(published);
    }
  }
  for (const language of Object.keys(members)) {
    wrong.push(...codeFaults(await exported(language), language, all));
  }
  const copies = await copied(all);
  callers = await signedIn(url.replace("/api", "/copy"));
  for (const one of copies) wrong.push(...(await check(one)));
  expect(wrong.slice(0, 3)).toEqual([]);
}, 600_000);
