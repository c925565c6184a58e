import { createRef, type KeyboardEvent, type MouseEvent, type ReactNode } from "react";
import { ComponentPlacement } from "../../base";
import {
  Assets,
  Button,
  ComponentBase,
  type ComponentProperties,
  Divider,
  Dropdown,
  DropdownItem,
  Icon,
  Label,
  Menu,
  MenuItem,
  type MenuItemProperties,
  Toolbar,
} from "../../controls";
import type { DiagramState } from "./diagram-model";

export enum DiagramAction {
  ActiveTool = 0,
  GridVisible = 1,
  RulersVisible = 2,
  MarginsVisible = 3,
  PageBordersVisible = 4,
  Locked = 5,
  SelectedTopology = 6,
  ResetView = 7,
  DebugLogging = 8,
}

interface DiagramToolbarProperties extends ComponentProperties {
  /** Whoever hears of the actions changes it. */
  state: DiagramState;
  onAction?(action: DiagramAction, value: string | boolean): void;
}

const tools = [
  ["pointer", "pointerButton", Assets.drav.toolPointerIcon, "Select Objects"],
  ["hand", "handButton", Assets.drav.toolHandIcon, "Move the View"],
  ["zoom", "zoomButton", Assets.drav.toolMagnifyIcon, "Zoom In, with Alt Out"],
] as const;

/** The tools of a diagram, and what of it is shown. */
export class SchemaDiagramToolbar extends ComponentBase<DiagramToolbarProperties> {
  private readonly menuRef = createRef<Menu>();

  override render(): ReactNode {
    const { activeTool, gridVisible, locked, rulersVisible, selectedTopology } = this.props.state;
    return (
      <Toolbar id="schemaDiagramToolbar" dropShadow={false}>
        <Label caption="Tools:" />
        {tools.map(([tool, id, icon, tooltip]) =>
          this.renderButton(id, icon, tooltip, DiagramAction.ActiveTool, tool, tool === activeTool),
        )}
        <Divider vertical thickness={1} />
        <Label caption="View:" />
        {this.renderButton(
          "resetViewButton",
          Assets.drav.toolViewResetIcon,
          "Restore original zoom and position",
          DiagramAction.ResetView,
          "reset",
        )}
        {this.renderButton(
          "viewGridButton",
          Assets.drav.toolViewGridIcon,
          gridVisible ? "Click to Hide Grid" : "Click to Show Grid",
          DiagramAction.GridVisible,
          !gridVisible,
          gridVisible,
        )}
        {this.renderButton(
          "viewRulerButton",
          Assets.drav.toolViewRulerIcon,
          rulersVisible ? "Click to Hide Rulers" : "Click to Show Rulers",
          DiagramAction.RulersVisible,
          !rulersVisible,
          rulersVisible,
        )}
        {this.renderButton(
          "lockButton",
          Assets.drav.toolViewLockIcon,
          locked ? "Click to Unlock Diagram" : "Click to Lock Diagram",
          DiagramAction.Locked,
          !locked,
          locked,
        )}
        <Divider vertical thickness={1} />
        <Label caption="Topology:" />
        <Dropdown
          id="topologyDropdown"
          selection={selectedTopology}
          data-tooltip="Components to Show"
          onSelect={(accepted, selection) => {
            const [id] = selection;
            if (accepted && id) this.report(DiagramAction.SelectedTopology, id);
          }}
        >
          <DropdownItem id="logical" caption="Logical - All Components" />
          <DropdownItem id="pyhsical" caption="Physical" />
        </Dropdown>
        <div className="expander" />
        <Divider vertical thickness={1} />
        <Button
          id="showActionMenu"
          imageOnly
          aria-haspopup="menu"
          data-tooltip="Page and Logging"
          onClick={this.openMenu}
        >
          <Icon src={Assets.toolbar.menuIcon} />
        </Button>
        {this.renderMenu()}
      </Toolbar>
    );
  }

  private renderButton(
    id: string,
    icon: string,
    tooltip: string,
    action: DiagramAction,
    value: string | boolean,
    isActive?: boolean,
  ): ReactNode {
    return (
      <Button
        key={id}
        id={id}
        className={`diagramViewButton ${isActive ? "active" : ""}`}
        imageOnly
        toggled={isActive}
        aria-pressed={isActive}
        data-tooltip={tooltip}
        onClick={() => this.report(action, value)}
      >
        <Icon src={icon} />
      </Button>
    );
  }

  private renderMenu(): ReactNode {
    return (
      <Menu
        ref={this.menuRef}
        id="actionMenu"
        placement={ComponentPlacement.BottomLeft}
        onItemClick={this.handleMenuItem}
      >
        <MenuItem
          id="diagramShowPageBordersMenuItem"
          command={{ title: "Toggle Page Borders", command: "diagramShowPageBorders" }}
        />
        <MenuItem
          id="diagramShowPageMarginsMenuItem"
          command={{ title: "Toggle Page Margins", command: "diagramShowPageMargins" }}
        />
        <MenuItem
          id="schemaDiagramToolbarSeparator"
          disabled
          command={{ title: "-", command: "" }}
        />
        <MenuItem
          id="debugMenuItem"
          command={{ title: "Toggle Logging", command: "toggleDebugLog" }}
        />
      </Menu>
    );
  }

  private report(action: DiagramAction, value: string | boolean): void {
    this.props.onAction?.(action, value);
    this.forceUpdate();
  }

  private openMenu = (event: MouseEvent | KeyboardEvent): void => {
    event.stopPropagation();
    const { current: menu } = this.menuRef;
    if ("clientX" in event) {
      menu?.close();
      menu?.open(new DOMRect(event.clientX, event.clientY, 2, 2), false);
    } else menu?.open((event.currentTarget as Element).getBoundingClientRect(), true);
  };

  private handleMenuItem = ({ command }: Readonly<MenuItemProperties>): boolean => {
    const { debugLogging, marginsVisible, pageBordersVisible } = this.props.state;
    const actions: Record<string, [DiagramAction, boolean]> = {
      diagramShowPageBorders: [DiagramAction.PageBordersVisible, !pageBordersVisible],
      diagramShowPageMargins: [DiagramAction.MarginsVisible, !marginsVisible],
      toggleDebugLog: [DiagramAction.DebugLogging, !debugLogging],
    };
    const chosen = actions[command?.command ?? ""];
    if (chosen) this.report(...chosen);
    return true;
  };
}
