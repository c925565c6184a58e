import { Component, type ReactNode } from "react";
import type { BackupConfiguration } from "../configuration";
import { BackupSetup, type SetupPart } from "./backup-setup";

interface SetupChecksProperties {
  /** What the setup begins with. */
  configuration: BackupConfiguration;
  moduleSessionId: string | undefined;
  /** Nothing may be asked or changed. */
  backupCommandsDisabled: boolean;
  shown: readonly SetupPart[];
  children(setup: BackupSetup): ReactNode;
}

/** Keeps a setup for as long as it is shown, and has checked what the user is looking at. */
export class SetupChecks extends Component<SetupChecksProperties> {
  private isMounted = false;

  private readonly setup = new BackupSetup(
    this.props.configuration,
    this.props.moduleSessionId,
    () => this.isMounted && this.forceUpdate(),
  );

  override componentDidMount(): void {
    this.isMounted = true;
    this.check();
  }

  override componentDidUpdate({ configuration, moduleSessionId }: SetupChecksProperties): void {
    const { props, setup } = this;
    if (props.moduleSessionId !== moduleSessionId) setup.changeSession(props.moduleSessionId);
    // What the page has learnt by now. The home may have been chosen here meanwhile.
    for (const key of ["backupUser", "ostrabackupPath"] as const) {
      const value = props.configuration[key];
      if (value && value !== configuration[key]) setup.configure({ [key]: value });
    }
    this.check();
  }

  override componentWillUnmount(): void {
    this.isMounted = false;
  }

  override render(): ReactNode {
    return this.props.children(this.setup);
  }

  private check(): void {
    if (!this.props.backupCommandsDisabled) this.setup.checkWhatIsDue(this.props.shown);
  }
}
