import {
  initialize,
  TypeScriptWorker,
  ts,
} from "monaco-editor/languages/features/typescript/ts.worker";
import { endOf, follow } from "../scripting/source-map";

/** A text that is compiled once, and stands in front of others. */
interface Library {
  text: string;
  code: string;
  mappings: string;
  lines: number;
  /** Where its mappings end: those of the text behind it count from there. */
  end: { line: number; column: number };
}

export interface CompiledScript {
  /** To be evaluated, with its source map behind it. */
  code: string;
  /** Why the text cannot be read; it is not to be run then. */
  problem?: { message: string; line: number; column: number };
}

/** The editor's own TypeScript service, which also compiles what is run. */
class ScriptCompiler extends TypeScriptWorker {
  private library?: Library;

  async compileScript(text: string, library = ""): Promise<CompiledScript> {
    const script = compile(text);
    const { problem } = script;
    let { code, mappings } = script;
    if (problem) return { code, problem };
    if (library) {
      if (this.library?.text !== library) this.library = compileLibrary(library);
      mappings = `${this.library.mappings};${follow(mappings, this.library)}`;
      code = `${this.library.code}\n${code}`;
    }
    const map = btoa(JSON.stringify({ version: 3, sources: ["script.ts"], names: [], mappings }));
    return { code: `${code}\n//# sourceMappingURL=data:application/json;base64,${map}` };
  }
}

function compileLibrary(text: string): Library {
  const { code, mappings } = compile(text);
  const missing = code.split("\n").length - mappings.split(";").length;
  const end = endOf(mappings);
  const lines = text.split("\n").length;
  return { text, code, mappings: mappings + ";".repeat(Math.max(missing, 0)), lines, end };
}

function compile(text: string) {
  const { outputText, sourceMapText, diagnostics } = ts.typescript.transpileModule(text, {
    fileName: "script.ts",
    reportDiagnostics: true,
    compilerOptions: {
      target: 9 /* ES2022 */,
      module: 99,
      alwaysStrict: true,
      sourceMap: true,
      // Else an import that is not used leaves an error behind without a place.
      verbatimModuleSyntax: true,
    },
  });
  const [first] = diagnostics;
  const problem = first && {
    message: ts.flattenDiagnosticMessageText(first.messageText, "\n"),
    ...placeOf(text, first.start),
  };
  const code = outputText
    .replace(/\n?\/\/# sourceMappingURL=.*\s*$/, "")
    // Else a text without a value of its own has the value "use strict".
    .replace(/^"use strict";/, '"use strict";void 0;');
  return { code, mappings: JSON.parse(sourceMapText).mappings as string, problem };
}

function placeOf(text: string, offset: number) {
  const lines = text.slice(0, offset).split("\n");
  return { line: lines.length, column: lines[lines.length - 1].length + 1 };
}

self.onmessage = () => initialize((context, data) => new ScriptCompiler(context, data));
