import type { ReactNode } from "react";
import { Button, Icon, type IconGlyph } from "../../controls";
import type { DesktopCommandProvider } from "../../messaging";

/** Something the user can do with a target, wherever it is offered. */
export interface Command<Target = void> {
  id: string;
  title: string;
  icon?: string | IconGlyph;
  accelerator?: string;
  isEnabled?(target: Target): boolean;
  run(target: Target): unknown;
}

/** Offers commands to the host's menus. Their target is what the user sees at that moment. */
export function hostCommands<Target>(
  commands: readonly Command<Target>[],
  target: () => Target,
): DesktopCommandProvider {
  const isEnabled = (command: Command<Target>) => command.isEnabled?.(target()) ?? true;
  return {
    getCommands: () =>
      commands.map((command) => ({
        id: command.id,
        label: command.title,
        accelerator: command.accelerator,
        enabled: isEnabled(command),
      })),
    execute: async (id) => {
      const command = commands.find((each) => each.id === id);
      if (command && isEnabled(command)) await command.run(target());
      return command !== undefined;
    },
  };
}

/** The same commands as toolbar buttons. */
export function commandButtons<Target>(
  commands: readonly Command<Target>[],
  target: Target,
): ReactNode[] {
  return commands.map(({ icon, id, isEnabled, run, title }) => (
    <Button
      key={id}
      id={id}
      className="desktopWorkspaceTitlebarButton"
      imageOnly
      disabled={!(isEnabled?.(target) ?? true)}
      data-tooltip={title}
      onClick={() => void run(target)}
    >
      <Icon src={icon} />
    </Button>
  ));
}
