import { bufferToBase64, loadFileBinary } from "../../base";

/** The code of a library as a statement takes it. */
export interface LibraryCode {
  body: string;
  language: LibraryLanguage;
}

export type LibraryLanguage = "JavaScript" | "WebAssembly";

async function assertEsModule(text: string): Promise<void> {
  const { isReadableModule } = await import("../../main/editor/services/script-file");
  if (!(await isReadableModule(text))) throw new Error("Not a valid ES module");
}

const languagesOfFiles: Readonly<Record<string, LibraryLanguage>> = {
  js: "JavaScript",
  mjs: "JavaScript",
  wasm: "WebAssembly",
};

/** The file's ending tells the language, whatever was chosen. */
export function loadFile(file: File | undefined): Promise<LibraryCode> {
  if (!file) throw new Error("Please select a file");
  const [, ending = ""] = /\.(\w+)$/.exec(file.name) ?? [];
  const language = Object.hasOwn(languagesOfFiles, ending) ? languagesOfFiles[ending] : undefined;
  if (!language) throw new Error("Unknown file extension");
  return readCode(file, language, "File is empty");
}

export async function downloadFromUrl(
  url: string,
  language: string,
  signal: AbortSignal,
): Promise<LibraryCode> {
  if (language !== "JavaScript" && language !== "WebAssembly") throw new Error("Unknown language");
  const protocol = URL.canParse(url) && new URL(url).protocol;
  if (protocol !== "http:" && protocol !== "https:") {
    throw new Error("Only addresses that begin with http:// or https:// can be downloaded");
  }
  const response = await fetch(url, { signal });
  if (!response.ok) {
    throw new Error(`Response status: ${response.status}: ${response.statusText}`);
  }
  return readCode(await response.blob(), language, "URL returns empty content");
}

/** What cannot be read must not reach the server as question marks. */
function decode(bytes: BufferSource): string {
  try {
    return new TextDecoder("utf-8", { fatal: true }).decode(bytes);
  } catch {
    throw new Error("The code is not in UTF-8");
  }
}

async function readCode(
  content: Blob,
  language: LibraryLanguage,
  emptyText: string,
): Promise<LibraryCode> {
  if (content.size === 0) throw new Error(emptyText);
  if (language === "WebAssembly") {
    return { body: bufferToBase64(await loadFileBinary(content)), language };
  }
  const body = decode(await loadFileBinary(content));
  // A byte order mark alone is no text either.
  if (!body) throw new Error(emptyText);
  await assertEsModule(body);
  return { body, language };
}
