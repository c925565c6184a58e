import type { ReactNode } from "react";
import { ValueEditCustom } from "../../../controls";
import { compareStrings } from "../account";
import { formatCategory, type PrivilegeCatalogEntry } from "./catalogues";
import { Assigned, Offers } from "./offers";

export interface GlobalPrivileges {
  catalog: readonly PrivilegeCatalogEntry[];
  selectedPrivileges: readonly string[];
  /** Those that come through roles. They can be granted all the same. */
  inheritedPrivileges: readonly string[];
}

/** What an account may do on the whole server. */
export class GlobalPrivilegeEditor extends ValueEditCustom<GlobalPrivileges> {
  override render(): ReactNode {
    const {
      catalog = [],
      inheritedPrivileges = [],
      selectedPrivileges = [],
    } = this.props.values ?? {};
    return (
      <div className="rightsPage">
        <Assigned
          title="Assigned privileges"
          emptyText="No privileges assigned"
          names={selectedPrivileges}
          onRemove={(name) => this.select(selectedPrivileges.filter((one) => one !== name))}
        />
        <Offers
          title="Available privileges"
          what="privileges"
          columns={["Privilege", "Category"]}
          offers={catalog
            .filter(({ privilege }) => !selectedPrivileges.includes(privilege))
            .map(({ category, privilege }) => ({
              name: privilege,
              category: formatCategory(category),
              isInherited: inheritedPrivileges.includes(privilege),
            }))}
          onAdd={(name) => this.select([...selectedPrivileges, name])}
        />
      </div>
    );
  }

  private select(privileges: readonly string[]): void {
    const { onDataChange, values } = this.props;
    if (!values) return;
    onDataChange?.({ ...values, selectedPrivileges: [...privileges].sort(compareStrings) });
  }
}
