import type { languages } from "monaco-editor";
import { quoteIdentifier } from "../../../base/sql-names";
import { CompletionKind } from "../../../parsing/common/service-enums";

/** A suggestion, before the editor component's own numbers and ranges are put in. */
export interface Suggestion {
  label: string;
  insertText: string;
  /** Also the order: first by kind, then by name. */
  sortText: string;
  /**
   * What is compared with the typed word, where that is not the label. The editor prefers what is
   * written in the same case. Words of the dialect are therefore given in upper case, whatever they
   * look like: so "n" means a column "name" first, then NULL, and only then "nullif()".
   */
  filterText?: string;
  /** Whether it is the one meant before a word is begun, wherever it stands in the list. */
  preselect?: boolean;
  documentation: string;
  /** Tells more, in Markdown, once the user looks at the suggestion. */
  symbol?: { readonly description?: string };
  icon: keyof typeof languages.CompletionItemKind;
}

type Row = [order: string, documentation: string, icon: Suggestion["icon"]];

const kinds: Record<CompletionKind, Row> = {
  [CompletionKind.Keyword]: ["01", "Keyword", "Keyword"],
  [CompletionKind.Column]: ["02", "Column", "Field"],
  [CompletionKind.UserVariable]: ["03", "User Variable", "Variable"],
  [CompletionKind.Label]: ["04", "Label", "Text"],
  [CompletionKind.Table]: ["05", "Table", "Constant"],
  [CompletionKind.View]: ["06", "View", "Constant"],
  [CompletionKind.Schema]: ["07", "Schema", "Struct"],
  [CompletionKind.Function]: ["08", "Stored Function", "Function"],
  [CompletionKind.Procedure]: ["09", "Stored Procedure", "Function"],
  [CompletionKind.Udf]: ["10", "User Defined Function", "Function"],
  [CompletionKind.Trigger]: ["11", "Trigger", "Interface"],
  [CompletionKind.Index]: ["12", "Index", "Field"],
  [CompletionKind.Event]: ["13", "Event", "Event"],
  [CompletionKind.User]: ["14", "User", "User"],
  [CompletionKind.Engine]: ["15", "Table Engine", "File"],
  [CompletionKind.Plugin]: ["16", "Server Plugin", "Module"],
  [CompletionKind.LogfileGroup]: ["17", "Logfile Group", "File"],
  [CompletionKind.Tablespace]: ["18", "Tablespace", "File"],
  [CompletionKind.Charset]: ["19", "Charset", "Enum"],
  [CompletionKind.Collation]: ["20", "Collation", "Enum"],
  [CompletionKind.SystemFunction]: ["21", "System Function", "Function"],
  [CompletionKind.SystemVariable]: ["22", "System Variable", "Variable"],
  [CompletionKind.Library]: ["23", "Library", "Function"],
};

const { Column, Function: StoredFunction, Procedure, SystemFunction, Udf } = CompletionKind;
const called = new Set([StoredFunction, Procedure, SystemFunction, Udf]);

/** Kinds whose names the user has chosen, so that anything can be in them. */
const chosenNames = new Set([
  Column,
  StoredFunction,
  Procedure,
  Udf,
  CompletionKind.Schema,
  CompletionKind.Table,
  CompletionKind.View,
  CompletionKind.Index,
  CompletionKind.Trigger,
  CompletionKind.Event,
  CompletionKind.Library,
]);

/** Called without arguments, or mostly so. */
const complete =
  /^(connection_id|cur(date|time)|current_(date|role|time|timestamp|user)|database|found_rows|last_insert_id|now|pi|rand|random|row_count|row_number|schema|(session|system)?_?user|sysdate|uuid|utc_(date|time|timestamp)|version|(dense_|percent_)?rank|cume_dist|changes|last_insert_rowid)\(\)$/i;

/** Behind these words a routine is named, not called. */
const beforeName = /\b(function|procedure)\s+(if\s+exists\s+)?([^\s.]+\.)?$/i;

/** Whether a routine comes with parentheses: not where some stand already. */
export const isCallAt = (line: string, startColumn: number, column: number) =>
  line[column - 1] !== "(" && !beforeName.test(line.slice(0, startColumn - 1));

/** What the editor puts in, as a snippet: the caret goes between the parentheses of a call. */
export function snippetOf(insertText: string, isCall: boolean): string {
  const escaped = insertText.replace(/[\\$}]/g, "\\$&");
  if (!escaped.endsWith("()")) return escaped;
  if (!isCall) return escaped.slice(0, -2);
  return complete.test(insertText) ? escaped : `${escaped.slice(0, -1)}$0)`;
}

const plainName = /^[\p{L}_$][\p{L}\p{N}_$]*$/u;

/** How a name of some kind is offered. Between quotes it goes in as it is. */
export function suggestName(kind: CompletionKind, name: string, isQuoted: boolean): Suggestion {
  const [order, documentation, icon] = kinds[kind];
  const sign = kind === CompletionKind.UserVariable && !name.startsWith("@") ? "@" : "";
  const needsQuotes = !isQuoted && chosenNames.has(kind) && !plainName.test(name);
  const label = `${sign}${name}${called.has(kind) ? "()" : ""}`;
  return {
    label,
    insertText: needsQuotes ? label.replace(name, () => quoteIdentifier(name)) : label,
    sortText: `${order}.${label}`,
    documentation,
    icon,
  };
}

export function suggestKeyword(keyword: string, upperCase: boolean): Suggestion {
  const label = upperCase ? keyword : keyword.toLowerCase();
  const [order, documentation, icon] = kinds[CompletionKind.Keyword];
  // A blank ends the word: "IS " is no start of LOCK IN SHARE MODE.
  const filterText = keyword.replaceAll(" ", "_");
  const sortText = `${order}.${label}`;
  return { label, insertText: label, sortText, filterText, documentation, icon };
}

/** A function that the grammar knows. It comes with its parentheses. */
export function suggestFunction(call: string): Suggestion {
  const label = call.toLowerCase();
  const sortText = `08.${label}`;
  const filterText = label.toUpperCase();
  const documentation = "Function";
  return { label, insertText: label, sortText, filterText, documentation, icon: "Keyword" };
}
