import type { editor } from "monaco-editor";
import { type End, sleep } from "../../../base";
import type { ExecutionContext } from "../blocks/execution-context";
import { monaco } from "../monaco";

const { typescript } = monaco;
type ScriptService = Awaited<
  ReturnType<Awaited<ReturnType<typeof typescript.getTypeScriptWorker>>>
>;

let isPrepared = false;

/** Once, before the first script model: a later change of the options restarts the worker. */
function prepareScriptService(): void {
  if (isPrepared) return;
  isPrepared = true;
  const { javascriptDefaults, typescriptDefaults } = typescript;
  for (const each of [typescriptDefaults, javascriptDefaults]) {
    // Our own providers answer for blocks; the component's would answer a second time.
    const features = Object.keys(each.modeConfiguration);
    each.setModeConfiguration(Object.fromEntries(features.map((name) => [name, false])));
    each.setEagerModelSync(true);
  }
  typescriptDefaults.setCompilerOptions({
    ...typescriptDefaults.getCompilerOptions(),
    target: typescript.ScriptTarget.ESNext,
    module: typescript.ModuleKind.ESNext,
    strictNullChecks: true,
    // Only so may `const list = []` and `let best = null` take values later.
    noImplicitAny: true,
    // One service reads both languages.
    allowJs: true,
    checkJs: true,
    allowNonTsExtensions: true,
    // Scripts run in a worker, which has no page.
    lib: ["lib.esnext.d.ts", "lib.webworker.d.ts"],
    // 3 is "force": every block is a module, with names and a top-level `await` of its own.
    moduleDetection: 3,
  });
  // The component loads a language with its first text, and the service for both comes with this one.
  monaco.editor.createModel("", "typescript").dispose();
}

/** Declares types that all script blocks know. */
export function addScriptLibrary(code: string, path: string): End {
  prepareScriptService();
  // With another ending the library would be a module, and its names stay in it.
  const fileName = path.endsWith(".d.ts") ? path : `${path}.d.ts`;
  const library = typescript.typescriptDefaults.addExtraLib(code, fileName);
  return () => library.dispose();
}

const endings: Record<string, string> = { javascript: "js", typescript: "ts" };
const files = new WeakMap<ExecutionContext, ScriptFile>();
let count = 0;

/** The text of a script block as a file of its own, which the script service can read. */
export class ScriptFile {
  private readonly model: editor.ITextModel;

  private constructor(private readonly block: ExecutionContext) {
    prepareScriptService();
    // The service tells the languages apart by the ending, and serves both.
    const uri = monaco.Uri.parse(`block:/${++count}.${endings[block.language]}`);
    this.model = monaco.editor.createModel("", block.language, uri);
    block.lifetime.own(() => {
      files.delete(block);
      this.model.dispose();
    });
  }

  /** None for blocks in other languages. */
  static of(block: ExecutionContext): ScriptFile | undefined {
    if (!(block.language in endings)) return undefined;
    const known = files.get(block) ?? new ScriptFile(block);
    files.set(block, known);
    return known;
  }

  get name(): string {
    return this.model.uri.toString();
  }

  get isClosed(): boolean {
    return this.model.isDisposed();
  }

  /** The service, which knows the block's present text by then. Nothing is copied on a key. */
  async service(): Promise<ScriptService> {
    const { code } = this.block;
    if (code !== this.model.getValue()) this.model.setValue(code);
    return (await typescriptWorker())(this.model.uri);
  }
}

/** Whether the service can read a text as a module. Whether what it imports is there doesn't matter. */
export async function isReadableModule(text: string): Promise<boolean> {
  prepareScriptService();
  const uri = monaco.Uri.parse(`module:/${++count}.js`);
  const model = monaco.editor.createModel(text, "typescript", uri);
  try {
    const service = await (await typescriptWorker())(uri);
    const found = await service.getSyntacticDiagnostics(uri.toString());
    // 0 and 1 are warnings and errors, the others advice.
    return found.every(({ category }) => category > 1);
  } finally {
    model.dispose();
  }
}

/** It rejects until the language has been loaded. */
async function typescriptWorker(): ReturnType<typeof typescript.getTypeScriptWorker> {
  for (;;) {
    try {
      return await typescript.getTypeScriptWorker();
    } catch (error) {
      if (!String(error).includes("not registered")) throw error;
      await sleep(50);
    }
  }
}
