import { languageSwitches } from "../../../app/code-editor/language-records";

/** Which languages the blocks of a text can have. */
export interface BlockLanguages {
  allowed: readonly string[];
  /** That of the first block. */
  start: string;
  /** Stands in for "sql". */
  sqlDialect?: string;
}

/** Some lines in one language, counted from 0. */
export interface TextBlock {
  language: string;
  startLine: number;
  endLine: number;
  /** The first line that is more than a switch to a language. */
  contentStartLine: number;
}

/** The language of a block that nobody has chosen one for. */
export function startLanguage({ allowed, sqlDialect, start }: BlockLanguages): string {
  const language = allowed.length === 0 || allowed.includes(start) ? start : allowed[0];
  return language === "sql" ? (sqlDialect ?? language) : language;
}

/** The language that a line like "\js" switches to. */
function switchedLanguage(
  line: string,
  { allowed, sqlDialect }: BlockLanguages,
): string | undefined {
  const text = line.trim();
  const language = text.startsWith("\\") ? languageSwitches.get(text.slice(1)) : undefined;
  if (!language || !allowed.includes(language)) return undefined;
  return language === "sql" ? (sqlDialect ?? language) : language;
}

/** Divides lines at the switches between languages. Those at the head of a block belong to it. */
export function determineTextBlocks(
  lines: readonly string[],
  language: string,
  languages: BlockLanguages,
): TextBlock[] {
  const blocks: TextBlock[] = [{ language, startLine: 0, endLine: 0, contentStartLine: 0 }];
  let hasContent = false;
  for (const [index, line] of lines.entries()) {
    const block = blocks[blocks.length - 1];
    const switched = switchedLanguage(line, languages);
    if (switched && hasContent) {
      const place = { startLine: index, endLine: index, contentStartLine: index };
      blocks.push({ language: switched, ...place });
      hasContent = false;
      continue;
    }
    block.endLine = index;
    if (switched) block.language = switched;
    else if (!hasContent) {
      block.contentStartLine = index;
      hasContent = true;
    }
  }
  return blocks;
}

/**
 * Divides a text that is opened. The switches have done their work and leave empty lines behind: a
 * block that begins with one would count as a command.
 */
export function divideText(
  text: string,
  languages: BlockLanguages,
): { text: string; blocks: TextBlock[] } {
  const lines = text.split(/\r?\n/);
  const blocks = determineTextBlocks(lines, startLanguage(languages), languages);
  for (const { contentStartLine, endLine, startLine } of blocks) {
    const hasContent = !switchedLanguage(lines[contentStartLine], languages);
    lines.fill("", startLine, hasContent ? contentStartLine : endLine + 1);
  }
  return { text: lines.join("\n"), blocks };
}
