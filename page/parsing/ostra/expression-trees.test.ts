/*
 * Parses small expressions, joins and queries and compares the shape of their trees with bracketed
 * texts, so that a grammar change which shifts precedence or associativity shows as a readable
 * difference. Each case gets a new lexer and parser from parserFor, calls one parser rule, and has
 * grouping turn the resulting tree into text. Since grouping writes out the tokens too, a rule
 * that stops before the end of its input also fails the comparison.
 */
import { CommonTokenStream, ParserRuleContext, type ParseTree } from "antlr4ng";
import { expect, it } from "vitest";
import { CharacterStream } from "../common/character-stream";
import { OstraKaloLexer } from "./generated/OstraKaloLexer";
import { OstraKaloParser } from "./generated/OstraKaloParser";

/** The rules whose nodes show as parentheses when they hold more than one part. */
const shown = new Set([
  OstraKaloParser.RULE_expr,
  OstraKaloParser.RULE_boolPri,
  OstraKaloParser.RULE_predicate,
  OstraKaloParser.RULE_bitExpr,
  OstraKaloParser.RULE_simpleExpr,
  OstraKaloParser.RULE_tableReference,
  OstraKaloParser.RULE_joinedTable,
  OstraKaloParser.RULE_queryExpression,
  OstraKaloParser.RULE_queryExpressionBody,
]);

function grouping(node: ParseTree): string {
  if (!(node instanceof ParserRuleContext)) return node.getText();
  const parts = node.children.map(grouping);
  const text = parts.join(" ");
  // A node with one part adds no brackets, so the chain of rules around a lone name vanishes. For
  // "a < b < c" the inner node gives "[a < b]" and the outer one "[[a < b] < c]".
  return parts.length > 1 && shown.has(node.ruleIndex) ? `[${text}]` : text;
}

function parserFor(sql: string, sqlMode: string): OstraKaloParser {
  const lexer = new OstraKaloLexer(new CharacterStream(sql));
  const parser = new OstraKaloParser(new CommonTokenStream(lexer));
  // The token stream reads nothing until the parser asks for tokens, so a version and modes set
  // here still apply to the first token.
  lexer.serverVersion = 90500;
  parser.serverVersion = 90500;
  lexer.sqlModeFromString(sqlMode);
  parser.sqlModes = lexer.sqlModes;
  return parser;
}

it.each([
  ["a OR b AND c", "[a OR [b AND c]]"],
  ["a OR b XOR c XOR d", "[a OR [[b XOR c] XOR d]]"],
  ["NOT a = b", "[NOT [a = b]]"],
  ["NOT a = b", "[[NOT a] = b]", "HIGH_NOT_PRECEDENCE"],
  ["a NOT BETWEEN 1 AND 2 AND b", "[[a NOT BETWEEN 1 AND 2] AND b]"],
  ["a < b < c", "[[a < b] < c]"],
  ["a IS NOT NULL = 0", "[[a IS NOT NULL] = 0]"],
  ["a ^ b * c", "[[a ^ b] * c]"],
  ["a - b - c * d", "[[a - b] - [c * d]]"],
  ["a | b & c << d", "[a | [b & [c << d]]]"],
  ["a + INTERVAL 1 DAY + b", "[a + [INTERVAL 1 DAY + b]]"],
  ["a * b + INTERVAL 1 DAY", "[[a * b] + INTERVAL 1 DAY]"],
  ["-a * b", "[[- a] * b]"],
  ["a || b COLLATE x", "[a || [b COLLATE x]]", "PIPES_AS_CONCAT"],
  ["-a || b", "[- [a || b]]", "PIPES_AS_CONCAT"],
  ["a || b = c", "[a || [b = c]]"],
])("groups %s as %s", (sql, expected, sqlMode = "") => {
  expect(grouping(parserFor(sql, sqlMode).expr())).toBe(expected);
});

// Without ON a join takes the following one into its right side; an ON belongs to the nearest join
// still without one.
it.each([
  ["a JOIN b JOIN c", "[a [JOIN [b [JOIN c]]]]"],
  ["a JOIN b ON x JOIN c ON y", "[a [JOIN b ON x] [JOIN c ON y]]"],
  ["a JOIN b JOIN c ON x ON y", "[a [JOIN [b [JOIN c ON x]] ON y]]"],
])("joins %s as %s", (sql, expected) => {
  expect(grouping(parserFor(sql, "").tableReference())).toBe(expected);
});

it.each([
  ["SELECT a UNION SELECT b LIMIT 1", "[[SELECT a UNION SELECT b] LIMIT 1]"],
  ["SELECT a UNION ALL SELECT b EXCEPT SELECT c", "[SELECT a UNION ALL SELECT b EXCEPT SELECT c]"],
  ["(SELECT a LIMIT 1) ORDER BY b", "[( [SELECT a LIMIT 1] ) ORDER BY b]"],
])("reads the query %s as %s", (sql, expected) => {
  expect(grouping(parserFor(sql, "").queryExpression())).toBe(expected);
});
