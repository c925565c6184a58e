import { Parser } from "antlr4ng";
import type { SqlMode } from "./sql-modes";

/** What the predicates of the generated parser read. */
export abstract class OstraBaseRecognizer extends Parser {
  /** Major × 10000 + minor × 100 + patch; 0 admits the grammar of the oldest servers only. */
  serverVersion = 0;
  sqlModes = new Set<SqlMode>();
  /** Whether the statements on REST services are accepted. */
  supportKalo = true;
  /** Whether stored programs may be written in another language. */
  supportQel = true;

  isSqlModeActive(mode: SqlMode): boolean {
    return this.sqlModes.has(mode);
  }
}
