import { Lexer } from "antlr4ng";
import * as Tokens from "./generated/tokens";
import { isSqliteReservedKeyword, SqliteKeywordDialect } from "./keywords";

/** Tells for the generated lexer what a token may be used for. */
export abstract class SQLiteBaseLexer extends Lexer {
  static isRelation(type: number): boolean {
    return type === Tokens.SCOL || isOperatorSign(type);
  }

  isNumber(type: number): boolean {
    return type === Tokens.NUMERIC_LITERAL;
  }

  isDelimiter(type: number): boolean {
    return type === Tokens.SCOL || type === Tokens.DOT || type === Tokens.COMMA;
  }

  isOperator(type: number): boolean {
    return type === Tokens.OPEN_PAR || type === Tokens.CLOSE_PAR || isOperatorSign(type);
  }

  isKeyword(type: number): boolean {
    return type >= Tokens.ABORT_ && type <= Tokens.STRICT_;
  }

  /** Whether a token can stand for a name. Keywords can, unless they are reserved. */
  isIdentifier(type: number): boolean {
    if (type === Tokens.IDENTIFIER) return true;
    if (!this.isKeyword(type)) return false;
    const word = this.vocabulary.getSymbolicName(type)!.slice(0, -1);
    return !isSqliteReservedKeyword(word, SqliteKeywordDialect.Standard);
  }
}

const isOperatorSign = (type: number) => type >= Tokens.ASSIGN && type <= Tokens.JSON_VALUE;
