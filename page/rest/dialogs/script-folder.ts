import { ui } from "../../base";
import type { DialogSection, DialogValues } from "../../controls";
import type { ShellInterfaceSqlEditor } from "../../messaging";
import type { FreeRecord } from "../../messaging/shell/kalo-records";

interface ScriptError {
  message: string;
  fileInfo?: { relativeFileName?: string };
  script?: { codePosition: { lineNumberStart: number } };
  interface?: { codePosition: { lineNumberStart: number } };
}

interface ScriptDefinitions {
  buildFolder?: string;
  staticContentFolders?: string[];
  scriptModules?: unknown;
  interfaces?: unknown;
  errors?: ScriptError[];
}

export interface ScriptFolder {
  language?: string;
  definitions: ScriptDefinitions;
}

/** Asks the backend what scripts a folder holds. */
export async function inspectFolder(
  { kalo }: ShellInterfaceSqlEditor,
  directory: string,
  ignoreList: string,
): Promise<ScriptFolder> {
  const language = directory
    ? await kalo.getFolderKaloScriptLanguage(directory, ignoreList)
    : undefined;
  let definitions: ScriptDefinitions = {};
  if (language) {
    const read: Promise<unknown> = kalo.getFolderKaloScriptDefinitions(
      ...([directory, language, ignoreList] as const),
      ({ result }) => {
        const news = result as ScriptDefinitions & { info?: string };
        if (news?.info) ui.setStatusBarMessage(`$(loading~spin) ${news.info}`, read);
        else definitions = news ?? {};
        return true;
      },
    );
    await read;
  }
  return { language, definitions };
}

function errorLine(error: ScriptError): string {
  const kind = error.script ? "SCRIPT" : error.interface ? "INTERFACE" : undefined;
  if (!kind) return `ERROR: ${error.message}`;
  const { lineNumberStart } = (error.script ?? error.interface)!.codePosition;
  const file = error.fileInfo?.relativeFileName ?? "";
  return `${kind} ERROR: ${error.message} [${file}: Ln ${lineNumberStart}++]`;
}

const jsonText = (value: unknown) => JSON.stringify(value ?? "", undefined, 4);

/** Writes what was found into the pages of a form. Answers the contexts that are to be shown. */
export function showFolder(
  { sections }: DialogValues,
  { definitions, language }: ScriptFolder,
): { add: string[]; remove: string[] } {
  const errors = (definitions.errors ?? []).map(errorLine).join("\n");
  const set = (section: string, values: FreeRecord) => {
    for (const [key, value] of Object.entries(values)) {
      Object.assign((sections.get(section) as DialogSection).values[key], { value });
    }
  };
  set("settingsSection", { containsKaloScripts: language !== undefined });
  set("scriptSection", { kaloScriptLanguage: language ?? "" });
  set("scriptErrorsSection", { errors });
  if (!language) return { add: [], remove: ["KaloScripts", "KaloScriptErrors"] };
  set("scriptSection", {
    buildFolder: definitions.buildFolder ?? "",
    staticContentFolder: definitions.staticContentFolders?.join(", ") ?? "",
    scriptModuleDefinitions: jsonText(definitions.scriptModules),
  });
  set("scriptInterfacesSection", { scriptInterfaceDefinitions: jsonText(definitions.interfaces) });
  return errors
    ? { add: ["KaloScripts", "KaloScriptErrors"], remove: [] }
    : { add: ["KaloScripts"], remove: ["KaloScriptErrors"] };
}
