import { createHash } from "node:crypto";
import { createReadStream } from "node:fs";
import { stat } from "node:fs/promises";
import { pipeline } from "node:stream/promises";
import { NamedTurns } from "../protocol/turns";
import { replaceFile } from "./replace-file";

/** A file as a document knows it. */
export interface KnownFile {
  path: string;
  /** Of what stood there when the document read or wrote it last. */
  fingerprint?: string;
}

/** Where one document lies. The host is its only writer, so the host knows it best. */
interface DocumentFile {
  /** Where its next text goes: the user may save again before the first one is written. */
  path?: string;
  /** As far as everything is written. */
  known?: KnownFile;
  isAsking: boolean;
}

export interface DocumentSave {
  /** The document, by a name that no other one of any window has. */
  id: string;
  /** What its page knows, for a document that the host has not saved yet. */
  known?: KnownFile;
  saveAs: boolean;
  content(): string;
  /** Lets the user choose, starting at the present path; empty when cancelled. */
  choose(path: string | undefined): Promise<string | undefined>;
  /** Others have written to the file since. */
  mayReplace(path: string): Promise<boolean>;
  /** Called before anybody hears that all is written. */
  onWritten(file: KnownFile): void;
}

/** Writes the files of documents: each where its document lies by then, and in the order of the wishes. */
export class DocumentFiles {
  private readonly documents = new Map<string, DocumentFile>();
  /** By document and by path. */
  private readonly turns = new NamedTurns();

  async save({ id, known, ...save }: DocumentSave): Promise<void> {
    const document = this.documents.get(id) ?? { path: known?.path, known, isAsking: false };
    this.documents.set(id, document);
    // The key can be pressed again before the dialog is there.
    if (document.isAsking) return;
    const isChosen = save.saveAs || !document.path;
    if (isChosen) {
      document.isAsking = true;
      try {
        const chosen = await save.choose(document.path);
        if (!chosen) return;
        document.path = chosen;
      } finally {
        document.isAsking = false;
      }
    }
    const path = document.path!;
    await this.turns.take([id, path], async () => {
      // The new file could not be written, as the user has been told. The old one is not meant.
      if (!isChosen && path !== document.known?.path) return;
      try {
        const content = save.content();
        if (!isChosen && (await isChanged(document.known!)) && !(await save.mayReplace(path))) {
          return;
        }
        await replaceFile(path, content);
        document.known = { path, fingerprint: fingerprintOf(content) };
        save.onWritten(document.known);
      } catch (error) {
        if (document.path === path) document.path = document.known?.path;
        throw error;
      }
    });
  }

  /** For what belongs to no document. */
  write(path: string, content: Uint8Array): Promise<void> {
    return this.turns.take([path], () => replaceFile(path, content));
  }

  /** Resolves when all is written that was to be. */
  written(): Promise<void> {
    return this.turns.over();
  }
}

async function isChanged({ fingerprint, path }: KnownFile): Promise<boolean> {
  const found = await stat(path).catch(() => undefined);
  // Where nothing stands, nothing of others can be lost. And what is no file can't be read twice.
  if (!found?.isFile()) return false;
  const hash = createHash("sha256");
  await pipeline(createReadStream(path), hash);
  return hash.digest("base64") !== fingerprint;
}

export function fingerprintOf(content: string | Uint8Array): string {
  return createHash("sha256").update(content).digest("base64");
}
