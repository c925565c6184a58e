import { readFileSync, realpathSync } from "node:fs";
import { join } from "node:path";
import type { SdkLanguageName } from "./sdk-languages";

const plugins = realpathSync(join(import.meta.dirname, "..", "plugins"));
const folder = join(plugins, "kalo_plugin", "sdk", "typescript");
const exactJson = join(plugins, "../../../..", "protocol", "exact-json.ts");

/** Each one needs those before it. */
const files = [
  "records",
  "client-proof",
  "session",
  "service",
  "exact-json",
  "requests",
  "documents",
  "operations",
  "tasks",
];

/** Exported SDKs are modules of their own; for notebooks the text stands in front of the user's code. */
export type SdkForm = "export" | "notebook";

/** The classes that the code for each service builds on, as one text without dependencies. */
export function sdkRuntime(form: SdkForm): string {
  const texts = files.map((name) => readFileSync(join(folder, `${name}.ts`), "utf8"));
  const classes = textOfForm(texts.join("\n").replaceAll(/^import [^;]*;\n/gm, ""), form);
  // The names of the copy are its own, and its indentation keeps their exports.
  const copy = readFileSync(exactJson, "utf8").replaceAll(/^(?=.)/gm, "  ");
  const text = `namespace ExactJson {\n${copy}}\n\n${classes}`;
  return form === "notebook" ? withoutExports(text) : text;
}

/** What exported code builds on. Swift has none here. */
export function exportedRuntime(language: SdkLanguageName): string | undefined {
  if (language === "typescript") return sdkRuntime("export");
  if (language !== "python") return undefined;
  return readFileSync(join(folder, "..", "python", "kalo_base_classes.py"), "utf8");
}

/** What is exported belongs to a module, which the text of a notebook is not. */
export const withoutExports = (text: string) => text.replaceAll(/^export /gm, "");

/** A file that is exported as it is. */
export function sdkFile(name: string): string {
  if (!sdkFiles.includes(name)) throw new Error(`There is no file "${name}" in the SDK.`);
  // All that it needs of the others stands in the one file that goes with it.
  const text = readFileSync(join(folder, name), "utf8");
  return text.replaceAll(/from "\.\/\w+"/g, 'from "./KaloBaseClasses.js"');
}

const sdkFiles = ["kalo-base-app.tsx"];

/** Leaves out the sections that belong to the other form, and the marks of the rest. */
export function textOfForm(text: string, form: SdkForm): string {
  const other = form === "notebook" ? "exportOnly" : "notebookOnly";
  const foreign = new RegExp(
    `^ *// --- ${other} Begin\\n[^]*?^ *// --- ${other} End\\n(?:\\n(?=\\n))?`,
    "gm",
  );
  return text.replaceAll(foreign, "").replaceAll(/^ *\/\/ --- \w+Only (?:Begin|End)\n/gm, "");
}
