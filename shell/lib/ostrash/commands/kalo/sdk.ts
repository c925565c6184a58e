import { existsSync, mkdirSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { CommandArguments } from "../../arguments";
import { userFile, writeWhole } from "../../files";
import { readCatalog, type ServedObject, type ServedService } from "../../rest/http/catalog";
import { currentRoutine } from "../../rest/http/routines";
import { currentTable } from "../../rest/http/stored-tables";
import { managementCode } from "../../rest/management-code";
import type { RestMetadata } from "../../rest/metadata/metadata";
import { serviceClasses } from "../../rest/sdk-generator";
import { type SdkLanguage, type SdkLanguageName, sdkLanguages } from "../../rest/sdk-languages";
import { exportedRuntime, sdkFile, sdkRuntime } from "../../rest/sdk-runtime";
import { userPath } from "../../user-path";
import type { CommandContext, CommandFamily } from "../command";
import { reading } from "./metadata-command";

/** Where an export keeps how it was made. */
const optionsFile = "kalo.sdk.json";

/** Code with which programs use a service. */
export const sdk = {
  "get.sdk_base_classes": (args) => {
    checkLanguage(args.text("sdk_language"));
    return sdkRuntime(args.any("prepare_for_runtime") ? "notebook" : "export");
  },
  "get.sdk_service_classes": reading(async (metadata, args, context) => {
    checkLanguage(args.text("sdk_language"));
    const service = await servedService(metadata, args.text("service_id"));
    const http = context.rest.httpOf(metadata.session);
    const address = await http.address(metadata);
    const serviceUrl = args.optionalText("service_url") ?? `${address}${service.path}`;
    if (!args.any("prepare_for_runtime")) {
      return serviceClasses(service, { form: "export", serviceUrl });
    }
    const key = `KaloBaseSession.notebookKey = "${http.notebookKey}";\n`;
    return `${key}${serviceClasses(service, { form: "notebook", serviceUrl })}`;
  }),
  "get.runtime_management_code": () => managementCode,
  "get.sdk_options": (args) => {
    const file = join(userPath(args.text("directory")), optionsFile);
    return existsSync(file) ? JSON.parse(readFileSync(file, "utf8")) : undefined;
  },
  "dump.sdk_service_files": reading(async (metadata, args, context) => {
    const folder = userPath(args.text("directory"));
    const options = new CommandArguments(args.record("options"));
    const files = await exportFiles(metadata, options, context);
    mkdirSync(folder, { recursive: true });
    for (const [name, text] of Object.entries(files)) {
      writeWhole(join(folder, name), text, userFile);
    }
    const { extension, runtimeModule } = languageOf(options.text("sdk_language"));
    const isComplete = `${runtimeModule}${extension}` in files;
    return { files: Object.keys(files), ...(!isComplete && { missing_module: runtimeModule }) };
  }),
} satisfies Partial<CommandFamily<"kalo">>;

async function exportFiles(
  metadata: RestMetadata,
  options: CommandArguments,
  { rest }: CommandContext,
): Promise<Record<string, string>> {
  const languageName = options.text("sdk_language");
  const { extension, runtimeModule } = languageOf(languageName);
  const language = languageName.toLowerCase() as SdkLanguageName;
  const service = await servedService(metadata, options.text("service_id"));
  const address = await rest.httpOf(metadata.session).address(metadata);
  const serviceUrl = options.optionalText("service_url") || `${address}${service.path}`;
  const header = options.optionalText("header") ?? "";
  const appClass = options.optionalText("add_app_base_class");
  const runtime = exportedRuntime(language);
  const stored = Object.fromEntries(
    ["service_id", "db_connection_uri", "sdk_language", "add_app_base_class", "header"].map(
      (name) => [name, options.any(name)],
    ),
  );
  return {
    [`${fileName(String(service.row.name))}${extension}`]: `${inLanguage(header, language)}${serviceClasses(service, { form: "export", serviceUrl, language })}`,
    ...(runtime !== undefined && { [`${runtimeModule}${extension}`]: runtime }),
    ...(language === "typescript" && appClass && { [appClass]: sdkFile(appClass) }),
    [optionsFile]: JSON.stringify({ ...stored, service_url: serviceUrl }, undefined, 2),
  };
}

/** A name must not lead to another folder. */
const fileName = (name: string) => name.replaceAll(/[^\p{L}\p{N}_-]+/gu, "") || "Service";

async function servedService(metadata: RestMetadata, id: string): Promise<ServedService> {
  const { services } = await readCatalog(metadata);
  const service = services.find(({ row }) => row.id === id);
  if (!service) throw new Error("The REST service is disabled or no longer exists.");
  const objects: ServedObject[] = [];
  for (const object of service.objects) {
    const { routine, table } = object;
    objects.push({
      ...object,
      table: table && (await currentTable(metadata.session, table)),
      routine: routine && (await currentRoutine(metadata.session, routine)),
    });
  }
  return { ...service, objects };
}

/** A comment between slashes and stars means nothing in Python. */
function inLanguage(header: string, language: SdkLanguageName): string {
  if (!header) return "";
  if (language !== "python") return `${header}\n`;
  const lines = header.replaceAll(/^\s*\/\*+|\*+\/\s*$/g, "").split("\n");
  return lines.map((line) => `# ${line.trim()}\n`).join("");
}

function languageOf(name: string): SdkLanguage {
  const language: SdkLanguage | undefined = sdkLanguages[name.toLowerCase() as SdkLanguageName];
  if (!language) throw new Error(`There is no SDK for ${name}.`);
  return language;
}

/** Scripts of notebooks can use one language alone. */
function checkLanguage(name: string): void {
  if (languageOf(name) !== sdkLanguages.typescript)
    throw new Error(`There are no runtime classes for ${name} here.`);
}
