import type { ReactNode } from "react";
import type { CheckStatus } from "../../../../protocol/backup-records";
import { Icon, IconGlyph } from "../../../controls";

const icons: Readonly<Record<CheckStatus["tone"], IconGlyph>> = {
  ok: IconGlyph.PassFilled,
  warn: IconGlyph.Warning,
  info: IconGlyph.Info,
};

/** How a check stands, with a text of its own or parts that say more. */
export function ValidationStatusLine(properties: {
  status: CheckStatus;
  children?: ReactNode;
}): ReactNode {
  const { children, status } = properties;
  return (
    <div className={`statusLine ${status.tone}`} role="status">
      <Icon src={icons[status.tone] ?? IconGlyph.Info} />
      <span>{children ?? status.message}</span>
    </div>
  );
}
