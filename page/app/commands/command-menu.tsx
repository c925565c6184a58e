import { Component, createRef, type ReactElement, type ReactNode, type Ref } from "react";
import { ComponentPlacement, sleep } from "../../base";
import {
  type IconGlyph,
  Menu,
  MenuItem,
  type MenuItemProperties,
  type MenuProperties,
} from "../../controls";
import { type Command, isEnabled, runCommand } from "./commands";

/** A command, a line, or a menu of its own. */
export type MenuEntry<Target> = Command<Target> | "-" | SubMenu<Target>;

export interface SubMenu<Target> {
  title: string;
  icon?: string | IconGlyph;
  entries: readonly MenuEntry<Target>[];
}

interface CommandMenuProperties<Target> {
  id?: string;
  /** Asked at each opening. */
  entriesOf(target: Target): readonly MenuEntry<Target>[];
  /** Runs what was chosen; without it the command runs as it stands. */
  run?(command: Command<Target>, target: Target): unknown;
}

/** The context menu of whatever the user points at. */
export class CommandMenu<Target> extends Component<
  CommandMenuProperties<Target>,
  { opened?: { target: Target } }
> {
  override state: { opened?: { target: Target } } = {};

  private readonly menuRef = createRef<Menu>();

  /** By keyboard, the first entry is the current one at once. */
  open(target: Target, anchor: DOMRect, byKeyboard = false): void {
    if (this.props.entriesOf(target).length === 0) return;
    this.setState({ opened: { target } }, () => this.menuRef.current?.open(anchor, byKeyboard));
  }

  override render(): ReactNode {
    const { opened } = this.state;
    return (
      <Menu
        ref={this.menuRef}
        id={this.props.id}
        placement={ComponentPlacement.BottomRight}
        onItemClick={this.handleItem}
      >
        {opened && menuItems(this.props.entriesOf(opened.target), opened.target)}
      </Menu>
    );
  }

  private handleItem = ({ command: chosen }: Readonly<MenuItemProperties>): boolean => {
    const { opened } = this.state;
    const entries = opened ? this.props.entriesOf(opened.target) : [];
    return opened !== undefined && runChosen(entries, opened.target, chosen, this.props.run);
  };
}

/** The menu of a button. */
export function commandMenu<Target>(
  entries: readonly MenuEntry<Target>[],
  target: Target,
  properties: MenuProperties & { ref?: Ref<Menu> },
): ReactElement<MenuProperties> {
  return (
    <Menu {...properties} onItemClick={({ command }) => runChosen(entries, target, command)}>
      {menuItems(entries, target)}
    </Menu>
  );
}

function runChosen<Target>(
  entries: readonly MenuEntry<Target>[],
  target: Target,
  chosen: MenuItemProperties["command"],
  run: (command: Command<Target>, target: Target) => unknown = runCommand,
): boolean {
  const command = find(entries, chosen?.command);
  // A closing menu gives the focus back. A dialog must open after that, to know who had it.
  if (command) void sleep(20).then(() => run(command, target));
  return command !== undefined;
}

function menuItems<Target>(entries: readonly MenuEntry<Target>[], target: Target): ReactNode[] {
  return entries.map((entry, index) => {
    const key = `${index}`;
    if (entry === "-") return <MenuItem key={key} command={{ title: "-", command: "" }} />;
    if ("entries" in entry) {
      return (
        <MenuItem key={key} icon={entry.icon} command={{ title: entry.title, command: "" }}>
          {menuItems(entry.entries, target)}
        </MenuItem>
      );
    }
    const { accelerator, icon, id, isChecked, title } = entry;
    return (
      <MenuItem
        key={key}
        id={id}
        icon={icon}
        accelerator={accelerator}
        checked={isChecked?.(target)}
        disabled={!isEnabled(entry, target)}
        command={{ title, command: id }}
      />
    );
  });
}

function find<Target>(
  entries: readonly MenuEntry<Target>[],
  id: string | undefined,
): Command<Target> | undefined {
  for (const entry of entries) {
    if (entry === "-") continue;
    const found = "entries" in entry ? find(entry.entries, id) : entry.id === id && entry;
    if (found) return found;
  }
  return undefined;
}
