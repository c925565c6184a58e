import type { ReactNode } from "react";
import { Figure, FigureGroup } from "../../app/admin-pages/page-frame";
import { Button, Icon, IconGlyph } from "../../controls";
import { type Account, isPasswordExpired } from "./account";
import {
  authentication,
  changes,
  expiration,
  reuse,
  type ServerPolicy,
  secureTransport,
  validation,
} from "./policy-summary";

/** What the server asks of accounts and passwords, and how many have not kept up. */
export function PolicyFigures(properties: {
  accounts: readonly Account[];
  policy: ServerPolicy;
  plugins: readonly string[];
  expiredOnly: boolean;
  onToggleExpired(): void;
}): ReactNode {
  const { accounts, expiredOnly, onToggleExpired, plugins, policy } = properties;
  const expired = accounts.filter(isPasswordExpired).length;
  const count = `${expired} of ${accounts.length}`;
  return (
    <section className="figureGroups" aria-label="Server authentication overview">
      <FigureGroup caption="Expired Accounts">
        <Button
          appearance="flat"
          aria-label={`Expired Accounts: ${count}`}
          toggled={expiredOnly}
          disabled={expired === 0 && !expiredOnly}
          data-tooltip={`${count} accounts currently have expired passwords. Select to filter the account list.`}
          onClick={onToggleExpired}
        >
          {count}
          <Icon src={IconGlyph.ListFilter} data-tooltip="inherit" />
        </Button>
      </FigureGroup>
      <FigureGroup caption="Password Policy">
        <Figure label="Expiration" {...expiration(policy)} />
        <Figure label="Validation" {...validation(policy)} />
        <Figure label="Reuse" {...reuse(policy)} />
        <Figure label="Changes" {...changes(policy)} />
        <Figure label="Authentication" {...authentication(policy, plugins)} />
      </FigureGroup>
      <FigureGroup caption="TLS Required">
        <Figure {...secureTransport(policy)} />
      </FigureGroup>
    </section>
  );
}
