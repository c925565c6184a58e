import { Component, createRef, type ReactNode } from "react";
import { ComponentPlacement } from "../../../base";
import { Menu, MenuItem } from "../../../controls";
import { type CellCommand, cellCommands, type MenuTarget } from "./cell-commands";

const allCommands = cellCommands.flatMap((command) => [command, ...(command.commands ?? [])]);

/** The context menu of the cells of a grid. */
export class CellMenu extends Component<object, { target?: MenuTarget }> {
  override state: { target?: MenuTarget } = {};

  private readonly menuRef = createRef<Menu>();

  open(event: MouseEvent, target: MenuTarget): void {
    this.close();
    this.setState({ target }, () => this.menuRef.current?.openFor(event));
  }

  close(): void {
    this.menuRef.current?.close();
  }

  override render(): ReactNode {
    return (
      <Menu
        ref={this.menuRef}
        id="cellContextMenu"
        placement={ComponentPlacement.BottomLeft}
        onItemClick={({ id }) => this.run(allCommands.find((command) => command.id === id))}
      >
        {cellCommands.map(this.renderItem)}
      </Menu>
    );
  }

  private run(command?: CellCommand): boolean {
    const { target } = this.state;
    if (target) void command?.run?.(target);
    return true;
  }

  private readonly renderItem = (command: CellCommand, index: number): ReactNode => {
    const { commands, id, isEnabled, title } = command;
    const { target } = this.state;
    return (
      <MenuItem
        key={id || index}
        id={id}
        command={{ command: id, title }}
        disabled={!target || !(isEnabled?.(target) ?? true)}
      >
        {commands?.map(this.renderItem)}
      </MenuItem>
    );
  };
}
