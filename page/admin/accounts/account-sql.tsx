/*
 * Fetches the statements that describe an account and shows them in a dialog. `accountStatements`
 * queries the server and joins the answers into one text, `createUserAccountSqlDialogValues` wraps
 * that text as a dialog value, and `UserAccountSqlViewer` displays it read-only with a button to
 * copy it.
 */
import type { ReactNode } from "react";
import { quoteIdentifier } from "../../base";
import { CopyButton, type DialogValues, Input, ValueEditCustom } from "../../controls";
import type { ShellInterfaceSqlEditor } from "../../messaging";
import { queryRecords } from "../../messaging/shell/query-records";
import type { Account } from "./account";

/** In quotes that nothing in the name can end, whatever SQL mode holds. */
export const sqlStringLiteral = (text: string) =>
  text.includes("\\") ? quoteIdentifier(text) : `'${text.replaceAll("'", "''")}'`;

/** The statements that would make an account again. */
export async function accountStatements(
  backend: Pick<ShellInterfaceSqlEditor, "executeService">,
  { host, user }: Account,
): Promise<string> {
  // Each half is quoted by itself: `ann` and `%` give `'ann'@'%'`.
  const name = `${sqlStringLiteral(user)}@${sqlStringLiteral(host)}`;
  const parts: string[] = [];
  for (const statement of [`SHOW CREATE USER ${name}`, `SHOW GRANTS FOR ${name}`]) {
    // The queries run one after the other; if one is rejected, the call fails without a partial
    // text.
    const rows = await queryRecords(backend, statement);
    // Takes the first column by position, since its heading contains the account's name. SHOW
    // GRANTS can give several rows, which become a line each.
    const lines = rows.map((row) => String(Object.values(row)[0] ?? ""));
    parts.push(`-- ${statement}\n${lines.join("\n")}`);
  }
  return parts.join("\n\n");
}

export const createUserAccountSqlDialogValues = (statements: string): DialogValues => ({
  id: "viewUserAccountSql",
  sections: new Map([
    [
      "statements",
      {
        values: {
          statements: {
            type: "custom",
            value: { statements },
            horizontalSpan: 8,
            component: <UserAccountSqlViewer />,
          },
        },
      },
    ],
  ]),
});

export class UserAccountSqlViewer extends ValueEditCustom<{ statements: string }> {
  override render(): ReactNode {
    // As long as there are no values, the button and the field both get empty text.
    const { statements = "" } = this.props.values ?? {};
    return (
      <div className="accountSql">
        <CopyButton value={statements} />
        <Input
          className="code"
          aria-label="SQL"
          multiLine
          multiLineCount={16}
          readOnly
          spellCheck={false}
          value={statements}
        />
      </div>
    );
  }
}
