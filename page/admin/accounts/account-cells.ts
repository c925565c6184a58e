import { pill } from "../../app/admin-pages/page-frame";
import { type CellComponent, type ColumnDefinition, IconGlyph } from "../../controls";
import {
  type Account,
  compareStringLists,
  compareStrings,
  isPasswordExpired,
  passwordExpirationDaysLeft,
} from "./account";
import { objectGrants, objectLabel, uniqueSortedPrivileges } from "./object-privileges";
import { counted } from "./policy-summary";

const tooltipItemLimit = 15;

const tooltipList = (items: readonly string[]) =>
  [...items.slice(0, tooltipItemLimit), ...(items.length > tooltipItemLimit ? ["..."] : [])].join(
    "\n",
  );

function withTooltip(element: HTMLElement, tooltip: string): HTMLElement {
  if (tooltip) element.dataset.tooltip = tooltip;
  return element;
}

const isLocked = (account: Account) => account.accountLocked || account.temporarilyLocked;

function statusPill(account: Account): HTMLElement {
  if (isLocked(account)) return pill("LOCKED", "alert", IconGlyph.Lock);
  if (isPasswordExpired(account)) return pill("EXPIRED", "alert", IconGlyph.Warning);
  const days = passwordExpirationDaysLeft(account.passwordExpiration);
  return days !== undefined && days <= 30
    ? withTooltip(pill("EXPIRING", "warning", IconGlyph.Warning), `${counted(days, "day")} left`)
    : pill("UNLOCKED", "positive", IconGlyph.Unlock);
}

function tlsPill({ sslOptions }: Account): HTMLElement {
  if (!sslOptions) return pill("Not required", "neutral");
  const { requiresCertificate, sslCipher, x509Issuer, x509Subject } = sslOptions;
  const lines = Object.entries({ issuer: x509Issuer, subject: x509Subject, cipher: sslCipher });
  const tooltip = lines.flatMap(([name, text]) => (text ? `${name}: ${text}` : [])).join("\n");
  return withTooltip(
    requiresCertificate ? pill("CERT REQUIRED", "informational") : pill("REQUIRED", "positive"),
    tooltip,
  );
}

const countPill = (entries: readonly string[]) =>
  withTooltip(
    pill(String(entries.length), entries.length > 0 ? "informational" : "neutral"),
    tooltipList(entries),
  );

interface LabelledGrant {
  label: string;
  privileges: readonly string[];
}

/** Accounts are drawn and sorted again and again, and may have many grants. */
const knownGrants = new WeakMap<Account, LabelledGrant[]>();

function labelledGrants(account: Account): LabelledGrant[] {
  let grants = knownGrants.get(account);
  if (!grants) {
    grants = objectGrants(account)
      .map(({ name, privileges }) => ({ label: objectLabel(name), privileges }))
      .sort((one, other) => compareStrings(one.label, other.label));
    knownGrants.set(account, grants);
  }
  return grants;
}

const privilegeCount = (account: Account) =>
  labelledGrants(account).reduce((count, { privileges }) => count + privileges.length, 0);

/** With partial revokes, global privileges reach objects only as far as nothing else is said. */
function objectPill(account: Account, partialRevokesEnabled: boolean): HTMLElement {
  const global = partialRevokesEnabled ? uniqueSortedPrivileges(account.globalPrivileges) : [];
  const count = privilegeCount(account);
  const texts = [count > 0 || global.length === 0 ? String(count) : "", global[0] && "global"];
  const inherited = [...global.slice(0, 10), ...(global.length > 10 ? ["..."] : [])].join(", ");
  const revokes = partialRevokesEnabled ? Object.entries(account.partialRevokes) : [];
  return withTooltip(
    pill(texts.filter(Boolean).join("+"), count + global.length > 0 ? "informational" : "neutral"),
    tooltipList([
      ...labelledGrants(account).flatMap(({ label, privileges }) =>
        privileges.map((privilege) => `${label}: ${privilege}`),
      ),
      ...(inherited ? [`Inherited from global privileges: ${inherited}`] : []),
      ...revokes
        .sort(([one], [other]) => compareStrings(one, other))
        .map(
          ([schema, privileges]) =>
            `Partially revoked on ${schema}: ${[...privileges].sort(compareStrings).join(", ")}`,
        ),
    ]),
  );
}

const grantsText = (account: Account) =>
  labelledGrants(account)
    .map(({ label, privileges }) => `${label}:${privileges.join(",")}\n`)
    .join("");

const tlsRank = ({ sslOptions }: Account) =>
  sslOptions ? (sslOptions.requiresCertificate ? 2 : 1) : 0;

type Compare = (one: Account, other: Account) => number;

export function accountColumns(hasPartialRevokes: () => boolean): ColumnDefinition[] {
  const column = (
    title: string,
    field: string,
    compare: Compare,
    more: Partial<ColumnDefinition>,
    draw?: (account: Account) => HTMLElement,
  ): ColumnDefinition => ({
    title,
    field,
    sorter: (_one, _other, row, otherRow) =>
      compare(row.getData() as Account, otherRow.getData() as Account),
    ...(draw && { formatter: (cell: CellComponent) => draw(cell.getData() as Account) }),
    ...more,
  });
  const byText =
    (textOf: (account: Account) => string): Compare =>
    (one, other) =>
      compareStrings(textOf(one), textOf(other));
  const name = (minWidth: number) => ({ minWidth, widthShrink: 2 });
  const count = (width: number) => ({ width, minWidth: width, widthShrink: 1 });
  return [
    column(
      "Status",
      "accountLocked",
      byText(({ accountLocked }) => (accountLocked ? "Locked" : "Unlocked")),
      { width: 124, minWidth: 124, widthShrink: 0, hozAlign: "center" },
      statusPill,
    ),
    column(
      "User Name",
      "user",
      byText(({ user }) => user),
      name(90),
    ),
    column(
      "Host",
      "host",
      byText(({ host }) => host),
      name(74),
    ),
    column(
      "Type",
      "plugin",
      byText(({ plugin }) => plugin),
      name(86),
    ),
    column("SSL", "sslOptions", (one, other) => tlsRank(one) - tlsRank(other), name(106), tlsPill),
    column(
      "Roles",
      "roles",
      (one, other) => compareStringLists(one.roles, other.roles),
      count(72),
      ({ roles }) => countPill(roles),
    ),
    column(
      "Global Privileges",
      "globalPrivileges",
      (one, other) => compareStringLists(one.globalPrivileges, other.globalPrivileges),
      count(144),
      ({ globalPrivileges }) => countPill(globalPrivileges),
    ),
    column(
      "Object Privileges",
      "objectPrivileges",
      (one, other) => privilegeCount(one) - privilegeCount(other) || byText(grantsText)(one, other),
      count(144),
      (account) => objectPill(account, hasPartialRevokes()),
    ),
  ];
}
