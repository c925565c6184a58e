import type { ReactNode } from "react";
import { dbTypeToIconMap, homeWorkspaceId } from "../../app";
import { commandButtons } from "../../app/commands/commands";
import { DropdownVariant } from "../../base";
import { Assets, Button, Dropdown, DropdownItem, Icon, IconGlyph, Label } from "../../controls";
import type { Workplace } from "./workplace";
import { executeCommand, newScriptCommand, stopCommand } from "./workplace-commands";

/** Which workspace, whom it talks to, what goes on, and what can be done. */
export function TitleBar({ workplace }: { workplace: Workplace }): ReactNode {
  const { page, pages } = workplace;
  const { isBusy = false } = page?.active?.document.status ?? {};
  const main = isBusy ? stopCommand : executeCommand;
  return (
    <header className="desktopWorkspaceTitlebar">
      <Dropdown
        id="workspaceSelector"
        variant={DropdownVariant.AiryDropdown}
        selection={page?.entry.id ?? homeWorkspaceId}
        onSelect={(_final, [id]) =>
          void workplace.select(pages.find(({ entry }) => entry.id === id))
        }
      >
        {[
          <DropdownItem
            key="home"
            id={homeWorkspaceId}
            caption="Home"
            picture={<Icon src={IconGlyph.Home} />}
          />,
          ...pages.map(({ connection, entry }) => (
            <DropdownItem
              key={entry.id}
              id={entry.id}
              caption={entry.caption}
              picture={<Icon src={dbTypeToIconMap.get(connection.details.dbType)} />}
            />
          )),
        ]}
      </Dropdown>
      {page && (
        <div className="desktopStatusArea">
          <Label caption={page.connection.details.versionComment ?? page.entry.caption} />
          <Label caption={isBusy ? "Executing SQL" : "Connected"} />
        </div>
      )}
      {page && (
        <div className="desktopWorkspaceTitlebarRight">
          <Button
            id="desktopTitlebarRunButton"
            isDefault={!isBusy}
            disabled={!main.isEnabled?.(workplace)}
            onClick={() => void main.run(workplace)}
          >
            <Icon src={isBusy ? IconGlyph.DebugStop : Assets.toolbar.executeIcon} />
            {isBusy ? "Stop" : "Run"}
          </Button>
          {commandButtons([newScriptCommand], workplace, "desktopWorkspaceTitlebarButton")}
        </div>
      )}
    </header>
  );
}
