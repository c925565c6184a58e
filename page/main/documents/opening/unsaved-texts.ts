// Not from the index of the folder: that needs a page.
import type { EntityType } from "../../../app/entries/entity-types";
import { errorText, sleep, ui, uuid } from "../../../base";
import { webSession } from "../../../messaging";
import type { ConnectionPage, DocumentContent, DocumentFile, DocumentTab } from "../open-document";
import type { ConnectionDocumentEntry } from "../open-document-entry";
import type { TextFormat } from "./text-format";
import { textPlaces } from "./text-places";

/** All that is needed to open a text again. */
interface KeptText {
  id: string;
  connectionId: number;
  type: EntityType.Notebook | EntityType.Script;
  caption: string;
  number?: number;
  language?: string;
  content: Omit<DocumentContent, "text"> & { text: string | Blob };
  format?: TextFormat;
  /** When it was written here, in milliseconds. */
  time?: number;
  /** Several users can share a computer. */
  userId: number;
  /** The window that it is open in. A lock of this name tells that it is still there. */
  owner: string;
}

type OpenedText = KeptText & { content: DocumentContent };

/** To write longer ones, as dumps are, takes so long that who types would feel it. */
const longText = 1_000_000;

/** In milliseconds: nobody may be at the screen when the window comes back. */
const oneWeek = 7 * 24 * 60 * 60_000;

/**
 * Keeps unsaved texts on disk while they are open. They come back when the window has ended without
 * a question: killed, crashed, or with the machine.
 */
export class UnsavedTexts {
  private readonly owner = uuid();
  private isOwnerKnown = false;
  /** By document, what is on disk and its place there. */
  private readonly kept = new Map<string, { state: string; place: string }>();
  private readonly writing = new Set<string>();
  /** What they tell while they end is no news. */
  private readonly closed = new WeakSet<DocumentTab>();
  private pause = 1000;
  private hasEnded = false;
  /** There is no room for these. The user knows, and is not told again with every key. */
  private readonly failing = new Set<string>();
  private latestUserId = -1;
  /** Ends when what was told of texts from former windows no longer holds. */
  private told = new AbortController();
  /** Connections that somebody tried to open in vain: the password can be lost, or the server gone. */
  private readonly unreachable = new Set<number>();

  /** Texts of a connection that was deleted or does not open are offered with the next one. */
  constructor(private readonly nameOf: (connectionId: number) => Promise<string | undefined>) {}

  notOpened(connectionId: number): void {
    this.unreachable.add(connectionId);
  }

  /** To be called at every change. Writes a moment later, and only what is new. */
  note(tab: DocumentTab, page: ConnectionPage): void {
    const { file } = tab.document;
    const { id } = tab.entry;
    if (!file || this.hasEnded || this.closed.has(tab) || this.writing.has(id)) return;
    const isSaved = file.version === file.savedVersion;
    if (isSaved ? !this.kept.has(id) : stateOf(file) === this.kept.get(id)?.state) return;
    this.writing.add(id);
    setTimeout(() => void this.keep(tab, page), this.pause);
  }

  /** The window has no texts any more. What is on disk stays there for the next one. */
  end(): void {
    this.hasEnded = true;
  }

  async close(tabs: readonly DocumentTab[]): Promise<void> {
    for (const tab of tabs) this.closed.add(tab);
    await this.forget(tabs.map(({ entry }) => entry.id));
  }

  /** They were saved, or the user does without them. */
  async forget(ids: Iterable<string> = this.kept.keys()): Promise<void> {
    for (const id of [...ids]) {
      this.writing.delete(id);
      this.failing.delete(id);
      const place = this.kept.get(id)?.place;
      this.kept.delete(id);
      if (place) await textPlaces.delete(place);
    }
  }

  /** Whether `reopen` will find something. */
  async hasLost(connectionId: number): Promise<boolean> {
    return (await this.findLost(connectionId)).length > 0;
  }

  /** Opens what was not saved when a window with this connection ended. */
  async reopen(page: ConnectionPage, open: (text: OpenedText) => Promise<DocumentTab>) {
    const { details } = page.connection;
    let texts = await this.findLost(details.id);
    const others = texts.filter(({ connectionId }) => connectionId !== details.id);
    if (others.length > 0) {
      // What was meant for a test server could be run on the real one.
      const names = await this.namesOf(others, "a deleted connection");
      const question = `Unsaved texts of ${names} were kept. Do you want to open them in "${details.caption}"?`;
      if ((await ui.confirm(question, "Open", "Cancel")) !== "Open") {
        texts = texts.filter((text) => !others.includes(text));
      }
      // Whoever opens many connections is asked once.
      this.unreachable.clear();
    }
    // As they stood there, and on top what was written last.
    texts.sort((a, b) => (a.number ?? 0) - (b.number ?? 0));
    const latest = Math.max(...texts.map(({ time = 0 }) => time));
    // Else the user has asked for a document of its own, which is there already.
    const isEmpty = page.tabs.length === 0;
    for (const { place, ...text } of texts) {
      // From now on it is ours, so that no further page of the connection opens it too.
      this.kept.set(text.id, { state: "", place });
      await this.write(place, text);
      try {
        const { content } = text;
        const whole = typeof content.text === "string" ? content.text : await content.text.text();
        const tab = await open({ ...text, content: { ...content, text: whole } });
        const { file } = tab.document;
        if (file) Object.assign(file, { format: text.format, savedVersion: -1 });
        if (isEmpty && (text.time ?? 0) === latest) page.active = tab;
        tab.changed();
      } catch (error) {
        void ui.showErrorMessage(`${text.caption}: ${errorText(error)}`);
      }
    }
    // Others may still be waiting.
    if (texts.length > 0) void this.announce();
  }

  /** Tells the user where to find what was not saved. */
  async announce(): Promise<void> {
    this.told.abort();
    this.told = new AbortController();
    const { signal } = this.told;
    const lost = await this.findLost();
    const names = await this.namesOf(lost, "any connection");
    if (!names || signal.aborted) return;
    void ui.showInformationMessage(
      `Unsaved texts were kept when the window ended. Open ${names} to continue.`,
      { timeout: oneWeek, until: signal },
    );
  }

  /** The session forgets its user while there is no backend. */
  private get userId(): number {
    if (webSession.userId >= 0) this.latestUserId = webSession.userId;
    return this.latestUserId;
  }

  private write(place: string, text: Omit<KeptText, "owner">): Promise<void> {
    // Held for as long as the window lives.
    if (!this.isOwnerKnown) void navigator.locks.request(this.owner, () => new Promise(() => {}));
    this.isOwnerKnown = true;
    return textPlaces.write(place, { ...text, owner: this.owner });
  }

  private async namesOf(texts: readonly KeptText[], deleted: string): Promise<string> {
    const names = texts.map(async ({ connectionId }) => {
      const name = await this.nameOf(connectionId);
      return name === undefined ? deleted : `"${name}"`;
    });
    return [...new Set(await Promise.all(names))].join(", ");
  }

  private async findLost(connectionId?: number): Promise<(KeptText & { place: string })[]> {
    try {
      const all = await textPlaces.readAll<KeptText>();
      const texts = Array.from(all, ([place, text]) => ({ ...text, place }));
      const { held = [] } = await navigator.locks.query();
      const owners = new Set(held.map(({ name }) => name));
      const lost = texts.filter(
        ({ owner, userId }) => !owners.has(owner) && userId === this.userId,
      );
      if (connectionId === undefined) return lost;
      const isHere = await Promise.all(
        lost.map(
          async (text) =>
            text.connectionId === connectionId ||
            this.unreachable.has(text.connectionId) ||
            (await this.nameOf(text.connectionId)) === undefined,
        ),
      );
      return lost.filter((_text, index) => isHere[index]);
    } catch (error) {
      // Connections are opened all the same.
      void ui.showErrorMessage(`Unsaved texts could not be read: ${errorText(error)}`);
      return [];
    }
  }

  private async keep(tab: DocumentTab, page: ConnectionPage): Promise<void> {
    const { id, caption, language, type } = tab.entry as ConnectionDocumentEntry;
    // Closed before its time came.
    if (this.hasEnded || !this.writing.has(id)) return;
    const file = tab.document.file!;
    try {
      if (file.version === file.savedVersion) return await this.forget([id]);
      const { state, text } = await this.read(file);
      // Closed in the meantime.
      if (!this.writing.has(id)) return;
      const place = this.kept.get(id)?.place ?? textPlaces.newName();
      this.kept.set(id, { state, place });
      await this.write(place, {
        id,
        connectionId: page.connection.details.id,
        type: type as KeptText["type"],
        caption,
        number: tab.number,
        language,
        content: { text, fileName: file.fileName, fingerprint: file.fingerprint },
        format: file.format,
        time: Date.now(),
        userId: this.userId,
      });
      this.failing.delete(id);
    } catch (error) {
      if (this.hasEnded) return;
      // Tried again until there is room for it.
      const kept = this.kept.get(id);
      if (kept) kept.state = "";
      const advice = "Save your texts soon: they would be lost if the client ended by itself.";
      // The browser would name whatever it has no room for.
      const isFull = error instanceof DOMException && error.name === "QuotaExceededError";
      const reason = isFull ? "The disk is full." : errorText(error);
      if (this.failing.size === 0) void ui.showWarningMessage(`${advice} ${reason}`);
      this.failing.add(id);
    } finally {
      if (this.writing.delete(id)) this.note(tab, page);
    }
  }

  /** The text, and which one it is. A long one is worth a second look once nobody types any more. */
  private async read(file: DocumentFile): Promise<{ state: string; text: string | Blob }> {
    const { version } = file;
    const state = stateOf(file);
    const begin = performance.now();
    const text = await textOf(file);
    // A notebook with many rows takes its time, which must not be felt while typing.
    this.pause = Math.min(5000, Math.max(1000, 20 * (performance.now() - begin)));
    const length = typeof text === "string" ? text.length : text.size;
    if (length <= longText || (await typingRests(file)) === version) return { state, text };
    return { state: stateOf(file), text: await textOf(file) };
  }
}

const textOf = async (file: DocumentFile) => (await file.copy?.()) ?? file.content();

const stateOf = ({ answers, version }: DocumentFile) => `${version}:${answers}`;

/** Resolves with the version of a text that nobody has changed for a moment, or after ten seconds. */
async function typingRests(file: DocumentFile): Promise<number> {
  for (let tries = 0; tries < 20; tries++) {
    const { version } = file;
    await sleep(500);
    if (file.version === version) break;
  }
  return file.version;
}
