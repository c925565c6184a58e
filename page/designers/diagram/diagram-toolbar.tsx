import { createRef, type KeyboardEvent, type MouseEvent, type ReactNode } from "react";
import { ComponentPlacement } from "../../base";
import {
  Assets,
  ComponentBase,
  type ComponentProperties,
  Divider,
  Dropdown,
  DropdownItem,
  IconButton,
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

interface ToolbarButton {
  id: string;
  icon: string;
  tooltip: string;
  isActive?: boolean;
  action: [DiagramAction, string | boolean];
}

function toolButtons({ activeTool }: DiagramState): ToolbarButton[] {
  const tools = [
    ["pointer", Assets.drav.toolPointerIcon, "Select Objects"],
    ["hand", Assets.drav.toolHandIcon, "Move the View"],
    ["zoom", Assets.drav.toolMagnifyIcon, "Zoom In, with Alt Out"],
  ];
  return tools.map(([tool, icon, tooltip]) => ({
    id: `${tool}Button`,
    icon,
    tooltip,
    isActive: tool === activeTool,
    action: [DiagramAction.ActiveTool, tool],
  }));
}

function viewButtons({ gridVisible, locked, rulersVisible }: DiagramState): ToolbarButton[] {
  return [
    {
      id: "resetViewButton",
      icon: Assets.drav.toolViewResetIcon,
      tooltip: "Restore original zoom and position",
      action: [DiagramAction.ResetView, "reset"],
    },
    {
      id: "viewGridButton",
      icon: Assets.drav.toolViewGridIcon,
      tooltip: gridVisible ? "Click to Hide Grid" : "Click to Show Grid",
      isActive: gridVisible,
      action: [DiagramAction.GridVisible, !gridVisible],
    },
    {
      id: "viewRulerButton",
      icon: Assets.drav.toolViewRulerIcon,
      tooltip: rulersVisible ? "Click to Hide Rulers" : "Click to Show Rulers",
      isActive: rulersVisible,
      action: [DiagramAction.RulersVisible, !rulersVisible],
    },
    {
      id: "lockButton",
      icon: Assets.drav.toolViewLockIcon,
      tooltip: locked ? "Click to Unlock Diagram" : "Click to Lock Diagram",
      isActive: locked,
      action: [DiagramAction.Locked, !locked],
    },
  ];
}

/** The tools of a diagram, and what of it is shown. */
export class SchemaDiagramToolbar extends ComponentBase<DiagramToolbarProperties> {
  private readonly menuRef = createRef<Menu>();

  override render(): ReactNode {
    const { state } = this.props;
    return (
      <Toolbar id="schemaDiagramToolbar" dropShadow={false}>
        <Label caption="Tools:" />
        {toolButtons(state).map(this.renderButton)}
        <Divider vertical thickness={1} />
        <Label caption="View:" />
        {viewButtons(state).map(this.renderButton)}
        <Divider vertical thickness={1} />
        <Label caption="Topology:" />
        <Dropdown
          id="topologyDropdown"
          aria-label="Topology"
          selection={state.selectedTopology}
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
        <IconButton
          id="showActionMenu"
          icon={Assets.toolbar.menuIcon}
          tooltip="Page and Logging"
          aria-haspopup="menu"
          onClick={this.openMenu}
        />
        {this.renderMenu()}
      </Toolbar>
    );
  }

  private readonly renderButton = ({ action, icon, id, isActive, tooltip }: ToolbarButton) => (
    <IconButton
      key={id}
      id={id}
      icon={icon}
      tooltip={tooltip}
      className={`diagramViewButton ${isActive ? "active" : ""}`}
      toggled={isActive}
      aria-pressed={isActive}
      onClick={() => this.report(...action)}
    />
  );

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
