import { expect, it } from "vitest";
import { CompletionKind } from "../../../parsing/common/service-enums";
import { isCallAt, snippetOf, suggestName } from "./completion-items";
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
  ["COUNT()", "SELECT |", "COUNT($0)"],
  ["COUNT()", "SELECT |(*)", "COUNT"],
  ["p()", "DROP PROCEDURE IF EXISTS shop.|;", "p"],
  ["NOW()", "SELECT |", "NOW()"],
  ["`a$b}`", "SELECT |", "`a\\$b\\}`"],
])("puts %j into %j as the snippet %j", (text, line, expected) => {
  const column = line.indexOf("|") + 1;
  expect(snippetOf(text, isCallAt(line.replace("|", ""), column, column))).toBe(expected);
});

it.each(["SELECT |pro", "t.|na", "count(|am", "SET |@@ver", "a |", "`|ord", "x+|größe"])(
  "replaces only the name before the caret in %j",
  (marked) => {
    const line = marked.replace("|", "");
    expect(replacedColumn(line, line.length + 1)).toBe(marked.indexOf("|") + 1);
  },
);
