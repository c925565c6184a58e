import type { editor, IPosition } from "monaco-editor";
import type { ResultStoreName } from "../../../app/results/application-db";
import { Lifetime } from "../../../base/lifetime";
import { requisitions } from "../../../messaging";
import { sqlModesFromText } from "../../../parsing/ostra/sql-modes";
import { PresentationInterface } from "../results/presentation-interface";
import { noResult, type ResultData } from "../results/result-data";
import { followEdit, type Place } from "./block-edits";
import type { BlockText } from "./block-text";
import { ExecutionContext } from "./execution-context";
import { type CheckScript, ScriptExecutionContext } from "./script-execution-context";
import { SQLExecutionContext, type SqlSurroundings } from "./sql-execution-context";
import {
  type BlockLanguages,
  determineTextBlocks,
  startLanguage,
  type TextBlock,
} from "./text-blocks";

/** A text that tells when it changes. */
export type LiveText = BlockText &
  Pick<editor.ITextModel, "getAlternativeVersionId" | "getLinesContent" | "onDidChangeContent">;

export interface ContextsOptions extends Partial<SqlSurroundings> {
  /** The document, under whose id the rows of the results are stored. */
  tabId: string;
  store?: ResultStoreName;
  /** For a text in several languages. Without them the text is one block in its own language. */
  languages?: BlockLanguages;
  language: string;
  /** When they are known already. */
  blocks?: readonly TextBlock[];
  /** Finds the mistakes in blocks of JavaScript and TypeScript. */
  checkScript?: CheckScript;
}

/** The blocks of a text, in order. */
type Layout = readonly {
  block: ExecutionContext;
  endLine: number;
  /** Of a block whose text the next edit has made another one. */
  result?: ResultData;
}[];

/** For servers that do not tell their version. */
const defaultVersion = 80200;

/** The blocks of a text, in order. They cover all its lines, and follow its edits, shown or not. */
export class ExecutionContexts implements Iterable<ExecutionContext> {
  readonly content: ExecutionContext[] = [];
  /** Where the caret was last. */
  cursorPosition: IPosition = { lineNumber: 1, column: 1 };
  readonly surroundings: SqlSurroundings;
  readonly languages?: BlockLanguages;

  /** Blocks or results have come, gone or changed. There while the text is on the screen. */
  onChange?: () => void;
  /** A block that one goes on from has run. There while the text is on the screen, too. */
  onRunEnd?: (block: ExecutionContext) => void;

  /** By the version of the text: after undoing, its blocks are as they were with it. */
  private readonly layouts = new Map<number, Layout>();
  private version = 0;
  private readonly lifetime = new Lifetime();

  constructor(
    private readonly text: LiveText,
    private readonly options: ContextsOptions,
  ) {
    const { currentSchema = "", dbVersion = defaultVersion, spName = "", sqlMode = "" } = options;
    this.surroundings = { currentSchema, dbVersion, spName, sqlMode, isShown: false };
    this.languages = options.languages;
    const listener = text.onDidChangeContent(this.follow);
    this.lifetime.own(() => listener.dispose());
    if (options.blocks) this.replaceAll(options.blocks);
    else this.divide();
  }

  [Symbol.iterator](): Iterator<ExecutionContext> {
    return this.content[Symbol.iterator]();
  }

  get count(): number {
    return this.content.length;
  }

  get last(): ExecutionContext {
    return this.content[this.content.length - 1];
  }

  contextIndexFromPosition(position?: IPosition | null): number {
    if (!position) return -1;
    const { lineNumber } = position;
    return this.content.findIndex(
      ({ endLine, startLine }) => startLine <= lineNumber && lineNumber <= endLine,
    );
  }

  contextFromPosition(position?: IPosition | null): ExecutionContext | undefined {
    return this.content[this.contextIndexFromPosition(position)];
  }

  contextWithId(id: string): ExecutionContext | undefined {
    return this.content.find((context) => context.id === id);
  }

  /** Says whether the text is on the screen. */
  set isShown(isShown: boolean) {
    this.surroundings.isShown = isShown;
  }

  set currentSchema(name: string) {
    this.surroundings.currentSchema = name;
  }

  /** Where it changes what ends a quoted text, everything is read anew. The modes that dumps set do not. */
  set sqlMode(mode: string) {
    const former = this.surroundings.sqlMode;
    if (mode === former) return;
    this.surroundings.sqlMode = mode;
    const [before, now] = [former, mode].map(sqlModesFromText);
    if (before.size === now.size && [...now].every((each) => before.has(each))) return;
    for (const context of this.content) context.start();
  }

  /** Makes the last lines a block, which `edit` has to add to the text. */
  addContext(language: string, edit: () => void): ExecutionContext {
    const { endLine } = this.last;
    edit();
    return this.divideLast(endLine + 1, language);
  }

  /** Makes a block of the lines from one on, which have belonged to the last one. */
  divideLast(startLine: number, language: string): ExecutionContext {
    const { codeLength, endLine } = this.last;
    this.last.endLine = startLine - 1;
    const rangeOffset = this.last.codeLength;
    this.last.length = rangeOffset + 1;
    this.last.edit([{ rangeOffset, rangeLength: codeLength - rangeOffset, text: "" }]);
    const context = this.createContext(language, { startLine, endLine });
    this.content.push(context);
    context.start();
    this.noteLayout();
    return context;
  }

  /** Another language needs another kind of block. It takes the place of the old one, without result. */
  async switchContextLanguage(index: number, language: string, isWithText = false): Promise<void> {
    const old = this.content[index];
    if (!old || old.language === language) return;
    old.end();
    const { linkId, presentation } = old;
    const context = this.createContext(language, old, presentation);
    context.linkId = linkId;
    this.content[index] = context;
    // Undoing a text takes the language away that came with it, and leaves one that the user has chosen.
    for (const layout of isWithText ? [] : new Set(this.layouts.values())) {
      for (const place of layout) if (place.block === old) place.block = context;
    }
    context.start();
    this.noteLayout();
    await presentation.removeResult();
  }

  /** Divides a block at the switches of language in its lines. Resolves with the lines of these. */
  divideContext(index: number): number[] {
    const { languages } = this;
    const block = this.content[index];
    if (!languages || !block) return [];
    const { startLine } = block;
    const parts = determineTextBlocks(block.code.split("\n"), block.language, languages);
    const switches = parts.flatMap(({ contentStartLine, startLine: first }) =>
      Array.from({ length: contentStartLine - first }, (_, line) => startLine + first + line),
    );
    const [head, ...rest] = parts;
    if (rest.length === 0 && head.language === block.language) return switches;
    block.end();
    const contexts = parts.map(({ endLine, language, startLine: first }, part) => {
      const lines = { startLine: startLine + first, endLine: startLine + endLine };
      const presentation = part === 0 ? block.presentation : undefined;
      return this.createContext(language, lines, presentation);
    });
    contexts[0].linkId = block.linkId;
    this.content.splice(index, 1, ...contexts);
    for (const context of contexts) context.start();
    this.noteLayout();
    return switches;
  }

  /** Takes other blocks in place of those that there are. Their lines count from 0. */
  replaceAll(blocks: readonly Omit<TextBlock, "contentStartLine">[]): void {
    for (const context of this.content.splice(0)) context.end();
    for (const { endLine, language, startLine } of blocks) {
      const lines = { startLine: startLine + 1, endLine: endLine + 1 };
      this.content.push(this.createContext(language, lines));
    }
    for (const context of this.content) context.start();
    this.noteLayout();
  }

  async removeAllResults(): Promise<void> {
    await Promise.all(this.content.map(({ presentation }) => presentation.removeResult()));
  }

  /** Before the text itself ends. */
  dispose(): void {
    this.lifetime.end();
    for (const context of this.content.splice(0)) context.end();
    this.layouts.clear();
  }

  private divide({ language, languages } = this.options): void {
    const { text } = this;
    const blocks = languages
      ? determineTextBlocks(text.getLinesContent(), startLanguage(languages), languages)
      : [{ language, startLine: 0, endLine: text.getLineCount() - 1 }];
    this.replaceAll(blocks);
  }

  private createContext(
    language: string,
    lines: Pick<Place, "startLine" | "endLine">,
    presentation?: PresentationInterface,
  ): ExecutionContext {
    const { surroundings, text } = this;
    const area = presentation ?? this.createPresentation();
    const { checkScript } = this.options;
    const isSql = language === "ostra" || language === "sql";
    const isScript = language === "javascript" || language === "typescript";
    const context = isSql
      ? new SQLExecutionContext(text, language, area, lines, surroundings, noteValidated)
      : isScript && checkScript
        ? new ScriptExecutionContext(text, language, area, lines, checkScript)
        : new ExecutionContext(text, language, area, lines);
    area.onRunStateChange = () => {
      this.onChange?.();
      void requisitions.execute("editorContextStateChanged", context.id);
    };
    return context;
  }

  private createPresentation(): PresentationInterface {
    const { store, tabId } = this.options;
    const presentation = new PresentationInterface(tabId, store);
    this.lifetime.own(presentation.subscribe(() => this.onChange?.()));
    return presentation;
  }

  /** After every change of the blocks. */
  private noteLayout(): void {
    const { content, layouts } = this;
    const former = layouts.get(this.version) ?? [];
    // Most keys leave the lines of all blocks as they were: one layout serves many versions.
    const isSame =
      former.length === content.length &&
      former.every(({ block, endLine }, at) => block === content[at] && endLine === block.endLine);
    const layout = isSame ? former : content.map((block) => ({ block, endLine: block.endLine }));
    this.version = this.text.getAlternativeVersionId();
    layouts.set(this.version, layout);
    this.onChange?.();
  }

  private readonly follow = (event: editor.IModelContentChangedEvent): void => {
    const { content, layouts } = this;
    if (event.isFlush) {
      layouts.clear();
      this.divide();
      return;
    }
    const former = [...content];
    const { edits, gone, grown } = followEdit(content, event.changes);
    // Undoing leaves a block with the text that has answered.
    if (!event.isUndoing && gone.some(({ length }) => length > 1)) this.dropResults(grown);
    const isBack = event.isUndoing || event.isRedoing;
    const layout = isBack && layouts.get(this.text.getAlternativeVersionId());
    if (layout) this.restore(layout, grown);
    const present = new Set(content);
    for (const block of former) if (!present.has(block)) block.end();
    for (const block of content) {
      const own = edits.get(block);
      if (grown.has(block)) block.start();
      else if (own) block.edit(own);
    }
    this.noteLayout();
  };

  /**
   * What a block has answered no longer fits when others have been joined to it, unless these were
   * empty. The stored rows stay for the time when the edit is undone.
   */
  private dropResults(grown: ReadonlySet<ExecutionContext>): void {
    const { layouts, version } = this;
    const layout = layouts.get(version)!.map((place) => {
      const { data } = place.block.presentation;
      return grown.has(place.block) ? { ...place, result: data } : place;
    });
    layouts.set(version, layout);
    for (const { presentation } of grown) presentation.setResult(noResult);
  }

  /** Puts the blocks back to where they were with this text, and notes those that have another one now. */
  private restore(layout: Layout, changed: Set<ExecutionContext>): void {
    const present = new Set(this.content);
    let startLine = 1;
    for (const { block, endLine } of layout) {
      if (!present.has(block) || block.startLine !== startLine || block.endLine !== endLine) {
        Object.assign(block, { startLine, endLine });
        block.length = block.codeLength + 1;
        changed.add(block);
      }
      startLine = endLine + 1;
    }
    this.content.splice(0, this.content.length, ...layout.map(({ block }) => block));
    for (const { block, result } of layout) if (result) block.presentation.setResult(result);
  }
}

function noteValidated(id: string): void {
  void requisitions.execute("editorValidationDone", id);
}
