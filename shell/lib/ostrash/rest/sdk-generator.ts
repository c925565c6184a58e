import { readFileSync } from "node:fs";
import { join } from "node:path";
import type { ServedObject, ServedService } from "./http/catalog";
import { type SdkLanguage, type SdkLanguageName, sdkLanguages } from "./sdk-languages";
import { type SdkForm, sdkRuntime, textOfForm, withoutExports } from "./sdk-runtime";
import { allColumns, keywords, longNumbers, pascal, runtimeTypes } from "./sdk-types";

const folder = join(import.meta.dirname, "..", "plugins", "kalo_plugin", "sdk");

/** Names that the classes of the runtime use themselves. */
const taken = new Set([
  ...["authPath", "authenticate", "constructor", "deauthenticate", "defaultTimeout", "edit"],
  ...["addContentSet", "exportSdk", "getAuthApps", "getMetadata", "requestPath", "schema"],
  ...["service", "serviceUrl", "session", "setAsCurrent", "url"],
]);

/** Words that other languages take for no names. */
const reserved =
  /^(and|as|assert|async|await|break|case|class|continue|def|default|defer|del|do|elif|else|enum|except|extension|finally|for|from|func|global|guard|if|import|in|init|is|lambda|let|nonlocal|not|operator|or|pass|protocol|raise|repeat|return|self|static|struct|super|switch|throw|try|var|where|while|with|yield)$/;

/** Names that scripts and the classes in front of them call: a constant would hide them. */
const called = /^(btoa|console|crypto|fetch|print|runSql\w*|setTimeout|undefined)$/;

/** The functions and constants among the classes in front of scripts. */
const declared = () =>
  [...sdkRuntime("notebook").matchAll(/^(?:async )?(?:const|function) (\w+)/gm)].map(
    ([, one]) => one,
  );

type Values = Record<string, string>;

/** What stands between two marks, for `keep` true; nothing for false; once for each of a list. */
function section(text: string, name: string, keep: boolean | ((inner: string) => string)): string {
  const marks = new RegExp(
    `^ *(?://|#) --- ${name}Start\\n([^]*?)^ *(?://|#) --- ${name}End\\n(?:\\n(?=\\n))?`,
    "gm",
  );
  return text.replaceAll(marks, (_, inner: string) => {
    if (typeof keep === "function") return keep(inner);
    return keep ? inner : "";
  });
}

/** What somebody has named may hold quotes, and stays a text in the code. */
const insideText = (value: unknown) => JSON.stringify(String(value)).slice(1, -1);

const fill = (text: string, values: Values) =>
  text.replaceAll(/\$\{(\w+)\}/g, (mark, name: string) => values[name] ?? mark);

export interface SdkOptions {
  form: SdkForm;
  serviceUrl: string;
  language?: SdkLanguageName;
}

/** Code with a class for the service, each schema and each object in it. */
export function serviceClasses(
  service: ServedService,
  { form, language = "typescript", serviceUrl }: SdkOptions,
): string {
  const isTaken = (name: string) =>
    taken.has(name) || (language !== "typescript" && reserved.test(name));
  // Types begin with an I, which their names need not have.
  const classOf = ({ classNames }: ServedObject) =>
    classNames[language]?.replace(/^I(?=[A-Z])/, "") ?? classNames.usual;
  const objects = named(service.objects, isTaken, (object) => ({
    place: object.schema.id,
    path: object.row.request_path,
    className: classOf(object),
  }));
  const schemas = named(service.schemas, isTaken, ({ request_path: path }) => ({
    path,
    className: String(path),
  }));
  const hasLogin = service.apps.length > 0;
  const kinds = service.objects.map(kindsOf);
  const some = (kind: keyof Kinds) => kinds.some((one) => one[kind]);

  const template = readFileSync(join(folder, language, "service.template"), "utf8");
  let text = textOfForm(template, form);
  const types = runtimeTypes.map((name) => `  type ${name},\n`).join("");
  text = section(text, "importLoop", (inner) => {
    if (form === "notebook") return "";
    let imports = section(inner, "importRequiredDatatypesOnly", () => types);
    imports = section(imports, "importAuthenticateOnly", hasLogin && language !== "typescript");
    imports = section(imports, "importReadOnly", some("read"));
    imports = section(imports, "importCreateOnly", some("create"));
    imports = section(imports, "importUpdateOnly", some("update"));
    imports = section(imports, "importDeleteOnly", some("delete"));
    imports = section(imports, "importProcedureCallOnly", some("procedure"));
    imports = section(imports, "importFunctionCallOnly", some("function"));
    return section(imports, "importTaskRunOnly", some("task"));
  });
  text = section(text, "schemaLoop", (inner) =>
    schemas
      .map(({ item: schema, member, name }) => {
        const own = objects.filter(({ item }) => item.schema.id === schema.id);
        const code = section(inner, "objectLoop", (part) =>
          own.map((object) => objectCode(part, object, sdkLanguages[language])).join(""),
        );
        return fill(code, {
          schema_class_name: `${name}Schema`,
          schema_name: member,
          schema_request_path: insideText(schema.request_path),
          schema_id: insideText(schema.id),
        });
      })
      .join(""),
  );
  text = section(text, "serviceAuthenticate", hasLogin);
  const serviceName = String(service.row.name || service.path.slice(1));
  const plainName = classPrefix(serviceName);
  const className = /service$/i.test(plainName) ? plainName : `${plainName}Service`;
  const constant = camel(pascal(serviceName));
  const isHeld =
    [keywords, called].some((one) => one.test(constant)) || declared().includes(constant);
  const code = fill(text, {
    service_class_name: className,
    service_name: isHeld ? `${constant}_` : constant,
    // It stands in a comment, too.
    service_url: insideText(serviceUrl).replaceAll("*", "%2A"),
    service_auth_path: insideText(service.authPath),
    service_id: insideText(service.row.id),
  });
  return form === "notebook" ? withoutExports(code) : withoutIdleImports(code);
}

/** Projects may forbid names that nothing uses. */
function withoutIdleImports(code: string): string {
  const end = code.indexOf("\n} from ");
  const [imports, rest] = [code.slice(0, end + 1), code.slice(end + 1)];
  const isUsed = (name: string) => new RegExp(`\\b${name}\\b`).test(rest);
  return (
    imports.replaceAll(/^ {2}(?:type )?(\w+),\n/gm, (line, name) => (isUsed(name) ? line : "")) +
    rest
  );
}

interface Named<Item> {
  item: Item;
  /** Of the class. */
  name: string;
  /** Under which the class above offers it. */
  member: string;
}

/** With "Service" and the like behind it, it is no class of the runtime. */
const classPrefix = (name: string) => pascal(name).replace(/^KaloBase(?=$|Service$)/, "$&_");

const camel = (name: string) => name[0].toLowerCase() + name.slice(1);

/**
 * Each class gets a name of its own. Members are called as their paths are, and as nothing that a
 * class of the runtime has.
 */
function named<Item>(
  items: Item[],
  isTaken: (member: string) => boolean,
  read: (item: Item) => { place?: string; path: unknown; className: string },
): Named<Item>[] {
  const used = new Set<string>();
  const free = (wanted: string, place = "") => {
    let name = wanted;
    for (let number = 2; used.has(`${place} ${name}`); number++) name = `${wanted}${number}`;
    used.add(`${place} ${name}`);
    return name;
  };
  return items.map((item) => {
    const { className, path, place = "schema" } = read(item);
    const member = camel(pascal(String(path)));
    return {
      item,
      name: free(classPrefix(className)),
      member: free(isTaken(member) ? `${member}_` : member, place),
    };
  });
}

interface Kinds {
  read: boolean;
  create: boolean;
  update: boolean;
  delete: boolean;
  procedure: boolean;
  function: boolean;
  task: boolean;
}

function kindsOf({ routine, table }: ServedObject): Kinds {
  return {
    read: table !== undefined,
    create: table?.allows.insert ?? false,
    update: table?.allows.update ?? false,
    delete: table?.allows.delete ?? false,
    procedure: routine !== undefined && !routine.isFunction && !routine.isTask,
    function: routine?.isFunction === true && !routine.isTask,
    task: routine?.isTask === true,
  };
}

function objectCode(
  part: string,
  { item, member, name }: Named<ServedObject>,
  language: SdkLanguage,
): string {
  const { routine, row, table } = item;
  const kinds = kindsOf(item);
  const keys = table?.columns.filter(({ isKey }) => isKey).map((column) => column.name) ?? [];
  const hasKey = keys.length > 0;
  const numbers = longNumbers(
    table
      ? allColumns(table)
      : [
          ...(routine?.parameters ?? []),
          ...(routine?.results ?? []).flatMap(({ columns }) => columns),
        ],
  );
  let text = section(part, "crudReadOnly", kinds.read);
  text = section(text, "crudReadUniqueOnly", kinds.read && hasKey);
  text = section(text, "crudCreateOnly", kinds.create);
  text = section(text, "crudUpdateOnly", kinds.update && hasKey);
  text = section(text, "crudDeleteOnly", kinds.delete);
  text = section(text, "crudDeleteUniqueOnly", kinds.delete && hasKey);
  text = section(text, "crudProcedureCallOnly", kinds.procedure);
  text = section(text, "crudFunctionCallOnly", kinds.function);
  text = section(text, "crudProcedureTaskRunOnly", kinds.task && !routine?.isFunction);
  text = section(text, "crudFunctionTaskRunOnly", kinds.task && routine?.isFunction === true);
  const list = (names: string[]) => JSON.stringify(names).slice(1, -1).replaceAll(",", ", ");
  const canChange = kinds.update || kinds.delete;
  const traits = Object.entries(kinds).flatMap(([kind, isOne]) =>
    isOne ? [`Kalo${pascal(kind)}Object`] : [],
  );
  return fill(text, {
    obj_interfaces: table
      ? language.tableTypes(name, table)
      : routine
        ? language.routineTypes(name, routine)
        : "",
    obj_class_name: name,
    obj_name: member,
    obj_request_path: insideText(row.request_path),
    obj_full_request_path: item.path,
    obj_type: /^\w+$/.exec(String(row.object_type))?.[0].toLowerCase() ?? "object",
    obj_id: insideText(row.id),
    obj_quoted_pk_list: canChange ? list(keys) : "",
    obj_bigint_field_list: list(numbers.bigInt),
    obj_fixed_point_field_list: list(numbers.fixedPoint),
    obj_param_interface: `I${name}Params`,
    obj_meta_interface: `I${name}ResultSet`,
    obj_procedure_result_set_datatype: `I${name}ResultSet`,
    obj_function_result_datatype: language.typeOf(routine?.results[0]?.columns[0]),
    obj_traits: traits.join(", "),
  });
}
