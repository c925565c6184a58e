import type { languages } from "monaco-editor";

/**
 * Highlights the text of an element as code, in the colours of the code editor's current theme.
 * The editor comes on demand, since most pages show no code outside of it.
 */
export async function colorizeElement(element: HTMLElement, language: string): Promise<void> {
  const text = element.textContent ?? "";
  if (!text) {
    return;
  }

  const { editor, languages } = await import("monaco-editor");
  if (language === "json" && !knowsJson) {
    // The editor loads its own rules for JSON only with the first JSON document.
    languages.setMonarchTokensProvider("json", jsonTokens);
    knowsJson = true;
  }
  const markup = await editor.colorize(text, language, { tabSize: 4 });

  // Another text may have come meanwhile, with a highlighting of its own under way.
  if (element.textContent !== text) {
    return;
  }

  element.innerHTML = markup;
  if (element.lastElementChild?.tagName === "BR") {
    element.lastElementChild.remove();
  }
  for (const part of element.querySelectorAll("*")) {
    part.setAttribute("data-tooltip", "inherit");
  }
}

let knowsJson = false;

const jsonTokens: languages.IMonarchLanguage = {
  tokenPostfix: ".json",
  tokenizer: {
    root: [
      [/"(?:[^"\\]|\\.)*"(?=\s*:)/, "string.key"],
      [/"(?:[^"\\]|\\.)*"?/, "string.value"],
      [/-?\d+(?:\.\d+)?(?:[eE][+-]?\d+)?/, "number"],
      [/true|false|null/, "keyword"],
      [/[{}]/, "delimiter.bracket"],
      [/[[\]]/, "delimiter.array"],
      [/:/, "delimiter.colon"],
      [/,/, "delimiter.comma"],
    ],
  },
};
