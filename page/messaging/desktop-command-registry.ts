import type { DesktopCommandState } from "../../protocol/host-messages";
import type { End } from "../base";

/** A module whose commands the host shows in its menus. */
export interface DesktopCommandProvider {
  getCommands(): DesktopCommandState[];
  /** Resolves with true when the command was the provider's and has run. */
  execute(id: string): Promise<boolean>;
}

/** Collects the commands of all providers for the host's menus and runs those the user chooses. */
export class DesktopCommandRegistry {
  private readonly providers = new Set<DesktopCommandProvider>();

  registerProvider(provider: DesktopCommandProvider): End {
    this.providers.add(provider);
    this.notifyHostStateChanged();
    return () => this.unregisterProvider(provider);
  }

  unregisterProvider(provider: DesktopCommandProvider): void {
    this.providers.delete(provider);
    this.notifyHostStateChanged();
  }

  /** A later provider's command takes the place of an earlier one with the same id. */
  getState(): DesktopCommandState[] {
    const commands = [...this.providers].flatMap((provider) => provider.getCommands());
    return [...new Map(commands.map((command) => [command.id, command])).values()];
  }

  async execute(id: string): Promise<boolean> {
    let handled = false;
    try {
      for (const provider of this.providers) {
        handled = await provider.execute(id);
        if (handled) break;
      }
    } finally {
      this.notifyHostStateChanged();
    }
    return handled;
  }

  notifyHostStateChanged(): void {
    if (typeof window === "undefined") return;
    window.hostBridge?.postMessage({
      source: "app",
      command: "desktopCommandStateChanged",
      data: { commands: this.getState() },
    });
  }
}

/** The page's one registry. */
export const desktopCommandRegistry = new DesktopCommandRegistry();
