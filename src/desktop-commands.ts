import type { DesktopCommandState } from "../protocol/host-messages";

export type DesktopCommandStates = ReadonlyMap<string, DesktopCommandState>;

/** What the main page last said of its commands. */
export class DesktopCommands {
  private current: DesktopCommandStates = new Map();
  private fingerprint = "[]";

  /** `onChanged` is not called for a report that says nothing new. */
  constructor(private readonly onChanged: () => void) {}

  get states() {
    return this.current;
  }

  report(data: unknown) {
    const { commands } = Object(data);
    const named = (Array.isArray(commands) ? commands : []).filter(
      (command) => typeof command?.id === "string",
    );
    const fingerprint = JSON.stringify(named);
    if (fingerprint === this.fingerprint) return;
    this.fingerprint = fingerprint;
    this.current = new Map(named.map((command) => [command.id, command]));
    this.onChanged();
  }

  clear() {
    this.current = new Map();
    this.fingerprint = "[]";
  }
}
