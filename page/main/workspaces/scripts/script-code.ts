import type { CompiledScript } from "../../../app/code-editor/typescript-worker";

export interface ScriptCode {
  code: string;
  /** In front of the user's first one. */
  linesBefore: number;
}

/** Makes a text ready to be evaluated. Fails with the place in the user's text where it cannot be read. */
export async function scriptCode(
  text: string,
  compile?: (text: string, library: string) => Promise<CompiledScript>,
  library = "",
): Promise<ScriptCode> {
  const isAsync = /\bawait\b/.test(text);
  // A comment at the end of the text shall not hide what closes the function.
  const code = isAsync ? `(async () => {\n${text}\n})()` : text;
  const linesBefore = isAsync ? 1 : 0;
  if (!compile) return { code, linesBefore };
  const compiled = await compile(code, library);
  if (!compiled.problem)
    return { code: compiled.code, linesBefore: linesBefore + lineCount(library) };
  const { column, line, message } = compiled.problem;
  throw new Error(`ERROR: ${message} (Ln ${line - linesBefore}, Col ${column})`);
}

const lineCount = (library: string) => (library ? library.split("\n").length : 0);
