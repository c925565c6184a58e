import type { ReactNode } from "react";
import { Icon, Label, ValueEditCustom } from "../../../controls";
import { counted } from "../policy-summary";
import {
  assignedTo,
  mergeLoadedTargets,
  type ObjectRights,
  type ObjectTarget,
  revokeInherited,
  updateAssigned,
} from "./object-rights";
import { iconOf, ObjectTree } from "./object-tree";
import { Assigned, Offers } from "./offers";

/** What an account may do with schemas and what is in them. */
export class ObjectPrivilegeEditor extends ValueEditCustom<ObjectRights> {
  private current?: ObjectRights;

  override render(): ReactNode {
    const { values } = this.props;
    this.current = values;
    if (!values || values.targets.length === 0) {
      return <Label className="rightsNote" caption="No schemas available" />;
    }
    const { privileges, selectedTargetId, targets } = values;
    const selected = targets.find(({ id }) => id === selectedTargetId) ?? targets[0];
    const withGrants = Object.values(privileges)
      .flatMap((map) => [...map.values()])
      .filter((list) => list.length > 0);
    return (
      <div className="rightsPage objects">
        <Label
          className="rightsNote"
          caption={`${counted(withGrants.length, "target")} with grants`}
        />
        <div className="objectPanes">
          <ObjectTree
            rights={values}
            selected={selected}
            onSelect={({ id }) => this.change((rights) => ({ ...rights, selectedTargetId: id }))}
            onLoaded={(parent, loaded) =>
              this.change((rights) => mergeLoadedTargets(rights, parent, loaded))
            }
          />
          {this.renderTarget(values, selected)}
        </div>
      </div>
    );
  }

  private renderTarget(rights: ObjectRights, target: ObjectTarget): ReactNode {
    const { catalogues, inheritance, partialRevokesEnabled, revoked } = rights;
    const { available, label, name } = target;
    const assigned = assignedTo(rights, target);
    const inherited = inheritance.on(name, revoked);
    const fixed = name.kind === "schema" ? [] : inheritance.inForceOn(name, revoked);
    const revocable =
      partialRevokesEnabled && name.kind === "schema"
        ? inheritance.ownIn(name.schema, revoked)
        : [];
    const assign = (list: readonly string[]) =>
      this.change((current) => updateAssigned(current, target, list));
    return (
      <div className="objectPanel">
        <h2>
          <Icon src={iconOf(name)} />
          <span>{label}</span>
          {!available && <small>Currently granted, unavailable</small>}
        </h2>
        <Assigned
          title="Assigned privileges"
          emptyText="No privileges assigned"
          names={assigned}
          refusalOf={(privilege) =>
            fixed.includes(privilege)
              ? "Inherited global privileges can be restricted only at schema scope."
              : undefined
          }
          onRemove={(privilege) => assign(assigned.filter((one) => one !== privilege))}
        />
        <Offers
          title="Available privileges"
          what="privileges"
          columns={["Privileges"]}
          note={
            partialRevokesEnabled
              ? "Inherited global privileges can be partially revoked."
              : undefined
          }
          refusal={
            available ? undefined : "This unavailable object cannot be granted new privileges."
          }
          catalogue={catalogues[name.kind]}
          offers={catalogues[name.kind]
            .filter(({ privilege }) => !assigned.includes(privilege))
            .map(({ privilege }) => ({
              name: privilege,
              isInherited: inherited.includes(privilege),
              ...(revocable.includes(privilege) && {
                onRevoke: () =>
                  this.change((current) => revokeInherited(current, name.schema, privilege)),
              }),
            }))}
          onAdd={(privilege) => assign([...assigned, privilege])}
        />
      </div>
    );
  }

  /** Several answers can come before the next drawing: each is added to what the others have made. */
  private change(edit: (rights: ObjectRights) => ObjectRights): void {
    if (!this.current) return;
    this.current = edit(this.current);
    this.props.onDataChange?.(this.current);
  }
}
