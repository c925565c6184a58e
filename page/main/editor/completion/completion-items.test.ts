import { expect, it } from "vitest";
import { CompletionKind } from "../../../parsing/common/service-enums";
import { snippetOf, suggestName } from "./completion-items";
import { replacedColumn } from "./replaced-range";

it.each([
  [CompletionKind.Procedure, "close_day", false, "close_day() 09.close_day()"],
  [CompletionKind.Library, "sums", false, "sums 23.sums"],
  [CompletionKind.Table, "order items", false, "`order items` 05.order items"],
  [CompletionKind.Table, "order items", true, "order items 05.order items"],
  [CompletionKind.Function, "a`b", false, "`a``b`() 08.a`b()"],
  [CompletionKind.Column, "größe", false, "größe 02.größe"],
  [CompletionKind.UserVariable, "day", false, "@day 03.@day"],
  [CompletionKind.SystemVariable, "@@version", true, "@@version 22.@@version"],
])("offers a name of kind %i, %j (between quotes: %s) as %j", (kind, name, isQuoted, expected) => {
  const { insertText, sortText } = suggestName(kind, name, isQuoted);
  expect(`${insertText} ${sortText}`).toBe(expected);
});

it.each([
  ["COUNT()", false, "COUNT($0)"],
  ["COUNT()", true, "COUNT"],
  ["NOW()", false, "NOW()"],
  ["`a$b}`", false, "`a\\$b\\}`"],
])("puts %j in as a snippet (before a parenthesis: %s)", (text, hasParentheses, expected) => {
  expect(snippetOf(text, hasParentheses)).toBe(expected);
});

it.each(["SELECT |pro", "t.|na", "count(|am", "SET |@@ver", "a |", "`|ord", "x+|größe"])(
  "replaces only the name before the caret in %j",
  (marked) => {
    const line = marked.replace("|", "");
    expect(replacedColumn(line, line.length + 1)).toBe(marked.indexOf("|") + 1);
  },
);
