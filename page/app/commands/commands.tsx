import type { ReactNode } from "react";
import { IconButton, type IconGlyph } from "../../controls";
import type { DesktopCommandProvider } from "../../messaging";
import { runTask } from "../tasks/tasks";

/** Something the user can do with a target, wherever it is offered. */
export interface Command<Target = void> {
  id: string;
  title: string;
  icon?: string | IconGlyph;
  accelerator?: string;
  isEnabled?(target: Target): boolean;
  /** Why it cannot be run, where that is not plain to see. Stands in place of the title. */
  refusal?(target: Target): string | undefined;
  /** For what is on or off. */
  isChecked?(target: Target): boolean;
  run(target: Target): unknown;
}

/** A command for an entry of a tree. */
export interface TreeCommand<Entry> extends Command<Entry> {
  /** Stands before what went wrong. */
  failure?: string;
  /** Resolves with the entries whose children are to be loaded again. */
  run(entry: Entry): Promise<readonly Entry[] | undefined>;
}

/** By id. Any feature may bring one. */
export type CommandTable<Each extends Command<never>> = ReadonlyMap<string, Each>;

/** What no feature has brought is shown, but cannot be chosen. */
export function offered<Target>(
  commands: CommandTable<Command<Target>>,
  title: string,
  id: string,
  icon?: string | IconGlyph,
): Command<Target> {
  const missing = { run: () => {}, isEnabled: () => false };
  return { ...(commands.get(id) ?? missing), id, title, icon };
}

export function isEnabled<Target>(command: Command<Target>, target: Target): boolean {
  return command.isEnabled?.(target) ?? true;
}

/** Does what the user has chosen. A failure is shown under the command's name. */
export async function runCommand<Target>(command: Command<Target>, target: Target): Promise<void> {
  if (!isEnabled(command, target)) return;
  await runTask(command.title.replace(/(\.{3}|…)$/, ""), async () => command.run(target));
}

/** Offers commands to the host's menus. Their target is what the user sees at that moment. */
export function hostCommands<Target>(
  commands: readonly Command<Target>[],
  target: () => Target,
  /** Resolves when the user sees what he has asked for before. */
  ready?: () => Promise<unknown> | undefined,
): DesktopCommandProvider {
  return {
    getCommands: () =>
      commands.map((command) => ({
        id: command.id,
        label: command.title,
        accelerator: command.accelerator,
        enabled: isEnabled(command, target()),
        checked: command.isChecked?.(target()),
      })),
    execute: async (id) => {
      const command = commands.find((each) => each.id === id);
      await ready?.();
      if (command) await runCommand(command, target());
      return command !== undefined;
    },
  };
}

/** The same commands as toolbar buttons. */
export function commandButtons<Target>(
  commands: readonly Command<Target>[],
  target: Target,
  className?: string,
): ReactNode[] {
  return commands.map((command) => (
    <IconButton
      key={command.id}
      id={command.id}
      icon={command.icon}
      aria-label={command.title}
      tooltip={command.refusal?.(target) ?? command.title}
      className={className}
      disabled={!isEnabled(command, target)}
      toggled={command.isChecked?.(target)}
      onClick={() => void runCommand(command, target)}
    />
  ));
}
