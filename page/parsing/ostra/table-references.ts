import { CommonTokenStream, type ParserRuleContext, PredictionMode } from "antlr4ng";
import { unquote } from "../../base/sql-names";
import { CharacterStream } from "../common/character-stream";
import type { TableReference } from "../common/completion-context";
import { SteadyPrediction } from "../common/steady-prediction";
import { nodesOfRule } from "../common/tree-search";
import { OstraKaloLexer } from "./generated/OstraKaloLexer";
import { OstraKaloParser, type SingleTableContext } from "./generated/OstraKaloParser";

/** Reads the tables that a FROM clause names, with which a text begins. */
export function readFromClause(text: string, like: OstraKaloParser): TableReference[] {
  return tablesIn(parserOf(text, like).fromClause());
}

/** Reads the tables behind the first word of a statement that changes them. */
export function readTables(text: string, like: OstraKaloParser): TableReference[] {
  const options = /^(?:(?:low_priority|high_priority|delayed|quick|ignore)\s+)*/i;
  return tablesIn(parserOf(text.replace(options, ""), like).tableReferenceList());
}

/** The tables of a clause, also those joined and in parentheses, but none of a subquery. */
function tablesIn(node: ParserRuleContext): TableReference[] {
  const { RULE_identifier, RULE_singleTable, RULE_subquery } = OstraKaloParser;
  const namesIn = (part: ParserRuleContext | null) =>
    part ? [...nodesOfRule(part, RULE_identifier)].map((name) => unquote(name.getText())) : [];
  const tables = [...nodesOfRule(node, RULE_singleTable, RULE_subquery)] as SingleTableContext[];
  return tables.flatMap((each) => {
    const names = namesIn(each.tableRef());
    const table = names.pop();
    const [schema = ""] = names;
    const [alias = ""] = namesIn(each.tableAlias());
    return table ? [{ schema, table, alias }] : [];
  });
}

/** A parser for a part of the statement that another one has read. */
function parserOf(text: string, like: OstraKaloParser): OstraKaloParser {
  const lexer = new OstraKaloLexer(new CharacterStream(text));
  const parser = new OstraKaloParser(new CommonTokenStream(lexer));
  SteadyPrediction.install(parser);
  lexer.serverVersion = parser.serverVersion = like.serverVersion;
  lexer.sqlModes = parser.sqlModes = like.sqlModes;
  lexer.removeErrorListeners();
  parser.removeErrorListeners();
  // Only so is the text behind a clause taken for what may follow it.
  parser.interpreter.predictionMode = PredictionMode.SLL;
  return parser;
}
