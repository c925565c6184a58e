import type { IDisposable } from "monaco-editor";
import { vyrLanguage } from "../../../app/code-editor/language-records";
import { monaco } from "../monaco";

/** What begins a comment where SQL does not. */
const lineComments = new Map([
  ["javascript", "//"],
  ["typescript", "//"],
  ["python", "#"],
]);

let current = "";
let registered: IDisposable | undefined;

/** The editor component comments and indents all of a text alike. Where it is mixed, the block at the caret counts. */
export function commentLike(language: string): void {
  const lineComment = lineComments.get(language) ?? "--";
  if (lineComment === current) return;
  current = lineComment;
  registered?.dispose();
  const comments = { lineComment, blockComment: ["/*", "*/"] as [string, string] };
  const indents = { indentAction: monaco.languages.IndentAction.Indent };
  // Not behind a mere comment, where Python would refuse the deeper line. A "#" in a text begins none.
  const opening = { beforeText: /^(?:[^#"']|"[^"]*"|'[^']*')*:\s*(?:#.*)?$/, action: indents };
  const onEnterRules = language === "python" ? [opening] : [];
  registered = monaco.languages.setLanguageConfiguration(vyrLanguage.id, {
    comments,
    onEnterRules,
  });
}
