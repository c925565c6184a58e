import { existsSync } from "node:fs";
import { join } from "node:path";
import { appendDesktopLog } from "./desktop-log";

/** The backend's executable in the shell runtime folder. */
export function resolveOstraShellBinary(runtimeFolder: string | undefined) {
  if (!runtimeFolder) {
    throw new Error("No Ostra Shell runtime configured. Set DESKTOP_OSTRASH_RUNTIME_DIR.");
  }
  const name = process.platform === "win32" ? "ostrash.exe" : "ostrash";
  const path = join(runtimeFolder, "bin", name);
  appendDesktopLog(`using ostrash runtime at ${path}`);
  return path;
}

/** Whether the runtime carries the scripts that the communication debugger offers. */
export function hasCommunicationDebugger(runtimeFolder: string | undefined) {
  return runtimeFolder !== undefined && existsSync(join(runtimeFolder, debuggerScripts));
}

const debuggerScripts = join("lib", "ostrash", "plugins", "debugger", "scripts");

/** The arguments that bring the backend up as the partner of the pages: JSON lines both ways. */
export function buildOstraShellArguments({ extraArguments }: { extraArguments: string[] }) {
  return ["--gui-backend", ...extraArguments];
}

/** Splits a text into arguments at white space; quotes keep a blank inside an argument. */
export function parseOstraShellExtraArguments(value: string | undefined) {
  const tokens: string[] = [];
  let token = "";
  let quote = "";
  const text = value ?? "";
  for (let index = 0; index < text.length; ++index) {
    const character = text[index];
    if (quote) {
      const next = text[index + 1];
      if (character === quote) {
        quote = "";
      } else if (character === "\\" && (next === quote || next === "\\")) {
        token += next;
        ++index;
      } else {
        token += character;
      }
    } else if (character === '"' || character === "'") {
      quote = character;
    } else if (/\s/.test(character)) {
      if (token) tokens.push(token);
      token = "";
    } else {
      token += character;
    }
  }
  if (token) tokens.push(token);
  return tokens;
}
