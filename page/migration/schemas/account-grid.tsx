import { memo, type ReactNode } from "react";
import { CheckState } from "../../base";
import { Checkbox } from "../../controls";
import { FilterTable } from "./filter-table";

interface AccountRow {
  caption: string;
  isIncluded: boolean;
  onToggle(): void;
}

/** The accounts of the source, each with a tick while it is migrated. */
export function UserFilterGrid({ accounts }: { accounts: readonly AccountRow[] }): ReactNode {
  return (
    <FilterTable
      className="account-filter-grid-table"
      header={<span role="columnheader">Account</span>}
      count={accounts.length}
      renderRow={(index) => <AccountCell {...accounts[index]} />}
    />
  );
}

/** Drawn again only when its tick changes: until then, an older way to toggle it does the same. */
const AccountCell = memo(
  ({ caption, isIncluded, onToggle }: AccountRow): ReactNode => (
    <span role="cell">
      <Checkbox
        className="account-filter-exclude-account"
        caption={caption}
        checkState={isIncluded ? CheckState.Checked : CheckState.Unchecked}
        onChange={onToggle}
      />
    </span>
  ),
  (before, after) => before.caption === after.caption && before.isIncluded === after.isIncluded,
);
