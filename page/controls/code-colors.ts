import { requisitions } from "../messaging";

/** A stretch of code in one colour. */
export interface CodeRun {
  content: string;
  color?: string;
}

const variables = new Map<string, string>();
let styles: HTMLStyleElement | undefined;

type TokenColorSource = (type: string) => string | undefined;

let themeColorOf: TokenColorSource = () => undefined;

/** The theme manager tells here which colour the theme gives to a type of token. */
export function registerTokenColorSource(source: TokenColorSource): void {
  themeColorOf = source;
  writeStyles();
}

/** The colour of a token type, for a style. It follows the theme. */
export function codeColor(type: string): string {
  if (!variables.has(type)) {
    variables.set(type, `--code-${type.replace(/[^\w]/g, "-")}`);
    writeStyles();
  }
  return `var(${variables.get(type)}, var(--editor-foreground))`;
}

/**
 * Cuts code into its coloured runs, or answers nothing for an unknown language. The tokenizer comes
 * on demand, since most pages show no code outside of the editor.
 */
export async function colorizeCode(text: string, language: string): Promise<CodeRun[] | undefined> {
  const { tokenize } = await import("./code-tokenizer");
  const tokens = await tokenize(text, language);

  return tokens?.map(({ content, type }) => ({
    content,
    color: type && content.trim() ? codeColor(type) : undefined,
  }));
}

function writeStyles(): void {
  const lines = Array.from(variables, ([type, name]) => [name, themeColorOf(type)])
    .filter(([, color]) => color)
    .map(([name, color]) => `${name}: ${color};`);
  styles ??= document.head.appendChild(document.createElement("style"));
  styles.textContent = `:root { ${lines.join(" ")} }`;
}

void requisitions.register("themeChanged", () => {
  writeStyles();
  return false;
});
