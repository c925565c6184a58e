import type { ReactNode } from "react";
import { Button, Label, ValueEditCustom } from "../../../controls";
import { compareStrings } from "../account";
import { counted } from "../policy-summary";
import { Assigned, Offers } from "./offers";

export interface RoleAssignment {
  availableRoles: readonly string[];
  selectedRoles: readonly string[];
  /** Those that work from the login on. */
  defaultRoles: readonly string[];
}

/** The roles of an account. */
export class RoleAssignmentEditor extends ValueEditCustom<RoleAssignment> {
  override render(): ReactNode {
    const { availableRoles = [], defaultRoles = [], selectedRoles = [] } = this.props.values ?? {};
    return (
      <div className="rightsPage">
        <Assigned
          title="Assigned roles"
          note={`${counted(defaultRoles.length, "default role")} will be automatically activated at login.`}
          emptyText="No roles assigned"
          names={selectedRoles}
          isMarked={(role) => defaultRoles.includes(role)}
          renderName={(role) => {
            const isDefault = defaultRoles.includes(role);
            return (
              <Button
                appearance="flat"
                toggled={isDefault}
                data-tooltip={`${isDefault ? "Unset" : "Set"} ${role} as default role`}
                onClick={() =>
                  this.change({
                    defaultRoles: isDefault
                      ? without(defaultRoles, role)
                      : [...defaultRoles, role].sort(compareStrings),
                  })
                }
              >
                {role}
              </Button>
            );
          }}
          onRemove={(role) =>
            this.change({
              selectedRoles: without(selectedRoles, role),
              defaultRoles: without(defaultRoles, role),
            })
          }
        >
          <Label
            className="rightsNote"
            caption="Select assigned roles to set them as default roles for this account."
          />
        </Assigned>
        <Offers
          title="Available roles"
          what="roles"
          columns={["Roles"]}
          offers={availableRoles
            .filter((role) => !selectedRoles.includes(role))
            .map((name) => ({ name }))}
          onAdd={(role) =>
            this.change({ selectedRoles: [...selectedRoles, role].sort(compareStrings) })
          }
        />
      </div>
    );
  }

  private change(part: Partial<RoleAssignment>): void {
    const { onDataChange, values } = this.props;
    if (values) onDataChange?.({ ...values, ...part });
  }
}

const without = (list: readonly string[], entry: string) => list.filter((one) => one !== entry);
