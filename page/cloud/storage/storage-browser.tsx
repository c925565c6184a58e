import type { ReactNode } from "react";
import { CheckState } from "../../base";
import { Dropdown, DropdownItem, IconButton, IconGlyph, Label, Toolbar } from "../../controls";
import { Pane } from "../tarnpool/pane";
import type { TarnpoolState } from "../tarnpool/tarnpool-state";
import { deleteStored } from "./deletion";
import { type StorageChoice, StorageGrid } from "./storage-grid";

/** The object storage of a cloud profile, in which the user chooses where to, or what. */
export function StorageBrowser({
  checkOf,
  onToggle,
  state,
}: StorageChoice & { state: TarnpoolState }): ReactNode {
  const { profile, profiles } = state.view;
  return (
    <Pane heading="Object Storage Browser">
      <Toolbar dropShadow={false}>
        <Label caption="Nimbra Profile:" />
        <Dropdown
          aria-label="Nimbra Profile"
          placeholder="Profile"
          selection={profile?.profile}
          onSelect={(_final, [name]) => {
            const chosen = profiles?.find((each) => each.profile === name);
            if (chosen) state.setProfile(chosen);
          }}
        >
          {(profiles ?? []).map(({ profile: name }) => (
            <DropdownItem key={name} id={name} caption={name} />
          ))}
        </Dropdown>
        <span className="expander" />
        <IconButton
          icon={IconGlyph.Refresh}
          aria-label="Refresh"
          tooltip="Refresh the object storage"
          onClick={() => void state.refreshStorage()}
        />
      </Toolbar>
      {profiles?.length ? (
        <StorageGrid
          tree={state.storage}
          checkOf={checkOf}
          onToggle={onToggle}
          onDelete={(item) => void deleteStored(state, item)}
        />
      ) : (
        profiles && (
          <p className="pageNotice">
            Please add your Nimbra configuration to the Halvex Cloud Infrastructure sidebar.
          </p>
        )
      )}
    </Pane>
  );
}

export const checkIf = (isChecked: boolean) =>
  isChecked ? CheckState.Checked : CheckState.Unchecked;
