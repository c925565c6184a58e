import { Component, createRef, type MouseEvent, type ReactNode } from "react";
import { dbTypeToIconMap } from "../../app";
import { commandMenu } from "../../app/commands/command-menu";
import { type Command, commandButtons } from "../../app/commands/commands";
import { ComponentPlacement, type ConnectionDetails, DropdownVariant } from "../../base";
import {
  Assets,
  Button,
  Dropdown,
  DropdownItem,
  Icon,
  IconButton,
  IconGlyph,
  type Menu,
} from "../../controls";
import { connectionTileTags } from "../connections/tags/connection-tags";
import { folderCaptions, folderPathOf } from "../connections/tree/folder-paths";
import { addMenu } from "../documents/commands/workplace-commands";
import type { Workplace } from "../documents/workplace";
import type { Workspace } from "../documents/workspaces";
import { targetText, versionText } from "./connection-texts";
import { RunButton } from "./run-button";
import { StatusArea } from "./status-area";

interface TitleBarProperties {
  workplace: Workplace;
  /** Offered here while the side bar, where it stands otherwise, is hidden. */
  showSideBar?: Command;
}

/** Which workspace, whom it talks to, what goes on, and what can be done. */
export class TitleBar extends Component<TitleBarProperties> {
  private readonly selectorRef = createRef<Dropdown>();
  private readonly addMenuRef = createRef<Menu>();

  override render(): ReactNode {
    const { showSideBar, workplace } = this.props;
    const { workspace } = workplace;
    const details = detailsOf(workspace);
    const tags = details ? connectionTileTags(details) : [];
    return (
      <header
        className={`desktopWorkspaceTitlebar ${details ? "withMetadata" : ""} ${showSideBar ? "sidebarHidden" : "sidebarVisible"}`}
      >
        <div className="desktopWorkspaceTitlebarLeft">
          {showSideBar && sideBarToggle(showSideBar, false)}
          {this.renderSelector()}
          {tags.length > 0 && (
            <div className="desktopWorkspaceSelectorTags">
              {tags.map(({ backgroundColor, caption, foregroundColor }) => (
                <span
                  key={caption}
                  className="desktopWorkspaceSelectorTag"
                  style={{ backgroundColor, color: foregroundColor }}
                >
                  {caption}
                </span>
              ))}
            </div>
          )}
        </div>
        <div className="desktopWorkspaceTitlebarCenter">
          {details && <StatusArea workplace={workplace} details={details} />}
        </div>
        <div className="desktopWorkspaceTitlebarRight">
          {workspace.kind === "connection" && this.renderActions()}
        </div>
      </header>
    );
  }

  private renderSelector(): ReactNode {
    const { workplace } = this.props;
    const { workspace, workspaces } = workplace;
    const details = detailsOf(workspace);
    return (
      <Dropdown
        ref={this.selectorRef}
        id="workspaceSelector"
        aria-label="Workspace"
        // In a narrow window nothing else tells it.
        data-tooltip={[
          workspace.caption,
          ...(details ? [targetText(details), versionText(details)] : []),
        ].join("\n")}
        variant={DropdownVariant.AiryDropdown}
        selection={workspace.id}
        onSelect={(_final, [id]) => id !== undefined && void workplace.show(id)}
      >
        {workspaces.map((each) => {
          const { caption, details, id, kind } = each;
          const picture = <Icon src={iconOf(each)} />;
          const hasNamesake = workspaces.some(
            (other) => other !== each && other.caption === caption,
          );
          return (
            <DropdownItem key={id} id={id} caption={caption} picture={picture}>
              {picture}
              <span className="ellipsis">{caption}</span>
              {hasNamesake && details && <Folder details={details} />}
              {kind === "connection" && (
                <Button
                  id={`closeWorkspace-${id}`}
                  className="closeButton"
                  round
                  tabIndex={undefined}
                  aria-hidden
                  data-tooltip="Close Workspace"
                  onClick={(event) => this.closeWorkspace(event as MouseEvent, each)}
                >
                  <Icon src={IconGlyph.Close} data-tooltip="inherit" />
                </Button>
              )}
            </DropdownItem>
          );
        })}
      </Dropdown>
    );
  }

  /** The list goes first: a question opens in its place. */
  private closeWorkspace(event: MouseEvent, { page, tabs }: Workspace): void {
    event.stopPropagation();
    this.selectorRef.current?.close(true);
    void this.props.workplace.close(tabs, page && [page]);
  }

  private renderActions(): ReactNode {
    const { workplace } = this.props;
    const canAdd = addMenu.some((each) => each !== "-" && each.isEnabled?.(workplace));
    return (
      <>
        {workplace.tab?.document.execute && <RunButton workplace={workplace} />}
        <IconButton
          id="desktopTitlebarAddButton"
          icon={IconGlyph.Add}
          tooltip="New or open"
          className="desktopWorkspaceTitlebarButton desktopWorkspaceCreateButton"
          disabled={!canAdd}
          aria-haspopup="menu"
          onClick={(event) => {
            const byKey = !("clientX" in event);
            const anchor = byKey
              ? event.currentTarget.getBoundingClientRect()
              : new DOMRect(event.clientX, event.clientY, 2, 2);
            this.addMenuRef.current?.open(anchor, byKey);
          }}
        />
        {commandMenu(addMenu, workplace, {
          id: "desktopTitlebarAddMenu",
          ref: this.addMenuRef,
          placement: ComponentPlacement.BottomCenter,
        })}
      </>
    );
  }
}

export function sideBarToggle(command: Command, isOpen: boolean): ReactNode {
  const title = isOpen ? "Hide Sidebar" : "Show Sidebar";
  const icon = isOpen ? IconGlyph.LayoutSidebarLeft : IconGlyph.LayoutSidebarLeftOff;
  return (
    <div id="desktopWorkspaceSidebarToggle">
      {commandButtons([{ ...command, icon, title }], undefined, "desktopWorkspaceTitlebarButton")}
    </div>
  );
}

/** Drawn when the list opens: the connection can have moved since the title bar was drawn. */
function Folder({ details }: { details: ConnectionDetails }): ReactNode {
  return <span className="folder">{folderPathOf(folderCaptions(details.folderPath))}</span>;
}

/** Of the session on the screen, if it has one. */
function detailsOf({ details, page }: Workspace): ConnectionDetails | undefined {
  return page?.connection.sessionDetails ?? details;
}

function iconOf({ details, kind }: Workspace): string | IconGlyph | undefined {
  if (kind === "general") return Assets.misc.scriptingIcon;
  if (kind === "debugger") return IconGlyph.Debug;
  return details ? dbTypeToIconMap.get(details.dbType) : IconGlyph.Home;
}
