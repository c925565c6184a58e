import { type Lexer, Token } from "antlr4ng";
import { QueryType } from "../../base/statement-kinds";
import * as Tokens from "./generated/tokens";

/** What the first word of a statement decides alone. */
const statements = new Map<number, QueryType>([
  [Tokens.ANALYZE_, QueryType.AnalyzeTable],
  [Tokens.ATTACH_, QueryType.Attach],
  [Tokens.BEGIN_, QueryType.BeginWork],
  [Tokens.COMMIT_, QueryType.Commit],
  [Tokens.DELETE_, QueryType.Delete],
  [Tokens.DETACH_, QueryType.Detach],
  [Tokens.INSERT_, QueryType.Insert],
  [Tokens.REPLACE_, QueryType.Replace],
  [Tokens.PRAGMA_, QueryType.Pragma],
  [Tokens.REINDEX_, QueryType.ReIndex],
  [Tokens.RELEASE_, QueryType.ReleaseSavePoint],
  [Tokens.SAVEPOINT_, QueryType.SavePoint],
  [Tokens.SELECT_, QueryType.Select],
  [Tokens.UPDATE_, QueryType.Update],
  [Tokens.VACUUM_, QueryType.Vacuum],
]);

/** What the object decides behind a first word. */
const objects = new Map<number, Map<number, QueryType>>([
  [
    Tokens.ALTER_,
    new Map([
      [Tokens.DATABASE_, QueryType.AlterDatabase],
      [Tokens.TABLE_, QueryType.AlterTable],
      [Tokens.VIEW_, QueryType.AlterView],
    ]),
  ],
  [
    Tokens.CREATE_,
    new Map([
      [Tokens.TABLE_, QueryType.CreateTable],
      [Tokens.VIRTUAL_, QueryType.CreateVirtualTable],
      [Tokens.INDEX_, QueryType.CreateIndex],
      [Tokens.UNIQUE_, QueryType.CreateIndex],
      [Tokens.TRIGGER_, QueryType.CreateTrigger],
      [Tokens.VIEW_, QueryType.CreateView],
    ]),
  ],
  [
    Tokens.DROP_,
    new Map([
      [Tokens.INDEX_, QueryType.DropIndex],
      [Tokens.TABLE_, QueryType.DropTable],
      [Tokens.TRIGGER_, QueryType.DropTrigger],
      [Tokens.VIEW_, QueryType.DropView],
    ]),
  ],
]);

/** What kind of statement the lexer's input is. Reads only the few words that decide it. */
export function determineQueryType(lexer: Lexer): QueryType {
  const next = () => {
    let token = lexer.nextToken();
    while (token.channel !== Token.DEFAULT_CHANNEL) token = lexer.nextToken();
    return token.type;
  };
  const first = next();

  if (first === Tokens.ROLLBACK_) {
    const second = next();
    const target = second === Tokens.TRANSACTION_ ? next() : second;
    return target === Tokens.TO_ ? QueryType.RollbackSavePoint : QueryType.RollbackWork;
  }
  const kinds = objects.get(first);
  if (!kinds) return statements.get(first) ?? QueryType.Unknown;

  const second = next();
  if (second === Token.EOF) return QueryType.Ambiguous;
  const isTemporary = second === Tokens.TEMP_ || second === Tokens.TEMPORARY_;
  const object = first === Tokens.CREATE_ && isTemporary ? next() : second;
  return kinds.get(object) ?? QueryType.Unknown;
}
