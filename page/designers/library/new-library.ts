import { buildQualifiedIdentifier, textLiteral } from "../../base";
import type { ShellInterfaceSqlEditor } from "../../messaging";

/** A library of the server, as the user has described it. */
export interface CreateLibraryResult {
  schemaName: string;
  libraryName: string;
  /** "JavaScript" or "WebAssembly". */
  language: string;
  comment: string;
  /** Source text, or the bytes of a module as base 64. */
  body: string;
}

const languages = new Map([
  ["JAVASCRIPT", "JAVASCRIPT"],
  ["WEBASSEMBLY", "WASM"],
]);

export async function createLibrary(
  backend: Pick<ShellInterfaceSqlEditor, "executeService">,
  library: CreateLibraryResult,
): Promise<void> {
  const modes = await backend.executeService("SELECT @@SESSION.sql_mode");
  if (!modes) throw new Error("Library cannot be created on the server because NO open session");
  await backend.executeService(libraryStatement(library, String(modes.rows?.[0]?.[0])));
}

/** In every SQL mode, whatever the texts hold. */
export function libraryStatement(
  { body, comment, language, libraryName, schemaName }: CreateLibraryResult,
  sqlMode = "",
): string {
  const keyword = languages.get(language.toUpperCase());
  if (!keyword) throw new Error(`Unknown library language: ${language}`);
  let tag = "$qel$";
  // The end of the body may be the beginning of a tag.
  while ((body + tag).indexOf(tag) < body.length) tag = `$qel${tag.slice(1)}`;
  return [
    `CREATE LIBRARY ${buildQualifiedIdentifier(schemaName, libraryName)}`,
    ...(comment ? [`COMMENT ${textLiteral(comment, sqlMode)}`] : []),
    // Between the tags every character counts, also a line break.
    `LANGUAGE ${keyword} AS ${tag}${body}${tag};`,
  ].join("\n");
}
