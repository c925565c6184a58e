import { Component, type ReactNode } from "react";
import type { BackupSetupState, BackupStatus } from "../../../protocol/backup-records";
import { AdministrationPageBody } from "../../app/admin-pages/administration-page-body";
import {
  AdministrationPageFrame,
  AdministrationPageHeading,
} from "../../app/admin-pages/page-frame";
import { poll } from "../../app/tasks/tasks";
import { deepEqualWithMatchers, type End, errorText } from "../../base";
import { Assets, Button, Icon, IconGlyph, ProgressIndicator } from "../../controls";
import type { ConnectionEntryImpl } from "../../main/connections/tree/connection-entry";
import { ShellInterface } from "../../messaging";
import {
  type BackupConfiguration,
  type BackupServerInfo,
  normalizeBackupConfiguration,
  settledConfiguration,
} from "./configuration";
import { BackupOperations } from "./operations";
import { BackupOverview, type OverviewView } from "./overview";
import { defaultOstrabackupPath } from "./paths";
import type { RestoreRun } from "./restore-run";
import { BackupSetupDialog } from "./setup/setup-dialog";
import { BackupSetupWizard } from "./setup/setup-wizard";
import { isLocalConnection, type SurfaceFacts, surfaceOf, targetText } from "./surface";
import "./backup.css";

declare module "../../main/documents/open-document" {
  interface RememberedViews {
    ravelinBackup?: RavelinBackupState;
  }
}

/** What is known at once when the page is opened again. */
export interface RavelinBackupState {
  status?: BackupStatus;
  setupState?: BackupSetupState;
  configuration?: BackupConfiguration;
  /** Both go on while the page is closed. */
  operations?: BackupOperations;
  restore?: RestoreRun;
  view?: OverviewView;
}

interface RavelinBackupPageProperties {
  connection: Pick<ConnectionEntryImpl, "details" | "isOffline"> & {
    backend: { moduleSessionId: string | undefined };
    userConnectionId?: number;
  };
  savedState: RavelinBackupState;
  onStateChange(part: RavelinBackupState): void;
  /** Asks for the password when the server refuses the known one. */
  signedIn<Result>(ask: () => Promise<Result>): Promise<Result>;
  /** Gives the connection a new session in place of the one that went down with the server. */
  reconnect(): Promise<void>;
}

interface RavelinBackupPageState extends RavelinBackupState {
  configuration: BackupConfiguration;
  operations: BackupOperations;
  isLoading: boolean;
  loadError?: string;
  /** Why what is shown may be out of date, until it is read again. */
  statusError?: string;
  /** What the user wants of the first setup. */
  setup: SurfaceFacts["setup"];
  isConfiguring: boolean;
}

const pollSeconds = 2;

/** The backup tool of a server on this machine: its setup, jobs and backups. */
export class RavelinBackupPage extends Component<
  RavelinBackupPageProperties,
  RavelinBackupPageState
> {
  override state: RavelinBackupPageState = {
    ...this.props.savedState,
    configuration: initialConfiguration(this.props),
    operations: this.props.savedState.operations ?? new BackupOperations(),
    isLoading: true,
    setup: undefined,
    isConfiguring: false,
  };

  /** The server and home as they were last read. */
  private loadKey = "";
  /** Only the latest load counts. */
  private loading = new AbortController();
  private polling?: { home: string; end: End };
  /** Grows with every status, so that an older answer is known by its number. */
  private statusNumber = 0;
  private shownStatus?: BackupStatus;

  override componentDidMount(): void {
    this.props.onStateChange({ operations: this.state.operations });
    this.followChanges();
  }

  override componentDidUpdate(): void {
    this.followChanges();
  }

  override componentWillUnmount(): void {
    this.loading.abort();
    this.polling?.end();
  }

  override render(): ReactNode {
    const { connection } = this.props;
    const { configuration, isConfiguring, loadError, operations } = this.state;
    const { restore, setupState, status, statusError, view } = this.state;
    const { moduleSessionId } = this;
    const setupProperties = {
      backupCommandsDisabled: connection.isOffline || moduleSessionId === undefined,
      configuration,
      connection,
      moduleSessionId,
      serverInfo: this.serverInfo,
      setupState,
      onApplied: this.takeSetup,
    };
    switch (this.surface) {
      case "unavailable":
        return (
          <PlainPage
            heading="Tolm support not available for this connection"
            subtitle="Connect to a Ostra Server running on localhost to configure Ravelin Backup support."
          >
            <div className="statusLine warn backupNotice" role="status">
              <Icon src={IconGlyph.Warning} />
              <span>
                <b>Tolm support is available only for Ostra servers running on localhost.</b>
                <br />
                Current connection target: {targetText(connection.details)}
              </span>
            </div>
          </PlainPage>
        );

      case "loading":
        return (
          <PlainPage
            heading="Loading Ravelin Backup"
            subtitle="Checking the configured backup home for this connection."
          >
            <ProgressIndicator linear indicatorWidth={160} indicatorHeight={2} />
          </PlainPage>
        );

      case "unconfigured":
        return (
          <PlainPage
            heading="Tolm support not configured"
            subtitle="Manage local Ostra Ravelin Backup jobs and schedules. Note: Tolm support is currently a preview feature."
            actions={
              <Button
                caption="Configure"
                disabled={setupProperties.backupCommandsDisabled}
                onClick={this.beginSetup}
              />
            }
          />
        );

      case "setup":
        return (
          <AdministrationPageFrame>
            <AdministrationPageBody>
              <BackupSetupWizard
                {...setupProperties}
                expectedOstrabackupPath={
                  setupState?.ostrabackupPath ||
                  defaultOstrabackupPath(this.serverInfo.ostraBasedir)
                }
                loadError={loadError}
                onCancel={() => this.setState({ setup: "dismissed" })}
              />
            </AdministrationPageBody>
          </AdministrationPageFrame>
        );

      case "jobs":
        return (
          <>
            <BackupOverview
              status={status!}
              configuration={configuration}
              serverInfo={this.serverInfo}
              moduleSessionId={moduleSessionId}
              isOffline={connection.isOffline}
              loadError={loadError ?? statusError}
              operations={operations}
              restore={restore}
              view={view}
              onStatus={this.takeStatus}
              onRestore={this.takeRestore}
              onConfigure={() => this.setState({ isConfiguring: true })}
              onLeave={this.keepView}
            />
            {isConfiguring && (
              <BackupSetupDialog
                {...setupProperties}
                onClose={() => this.setState({ isConfiguring: false })}
              />
            )}
          </>
        );
    }
  }

  private get moduleSessionId(): string | undefined {
    return this.props.connection.backend.moduleSessionId;
  }

  private get isAvailable(): boolean {
    const { details, isOffline } = this.props.connection;
    return isOffline || isLocalConnection(details);
  }

  private get surface() {
    return surfaceOf({ ...this.state, isAvailable: this.isAvailable });
  }

  private get serverInfo(): BackupServerInfo {
    const { setupState, status } = this.state;
    const known = (field: keyof BackupServerInfo) => status?.[field] || setupState?.[field];
    return {
      ostraVersion: known("ostraVersion") ?? "Unknown",
      ostraEdition: known("ostraEdition") ?? "Unknown",
      datadir: known("datadir") ?? "Unknown",
      ostraBasedir: known("ostraBasedir") ?? "",
    };
  }

  /** Reads anew when the server or its session is another one, and keeps an eye on the jobs. */
  private followChanges(): void {
    const { isOffline, userConnectionId } = this.props.connection;
    // A session is there before the user has signed in.
    const key = [isOffline, this.moduleSessionId, userConnectionId, this.isAvailable].join(":");
    if (key !== this.loadKey) {
      // Why a session has ended stays there to be read.
      const isReadable = isOffline || this.moduleSessionId || !this.loadKey;
      this.loadKey = key;
      if (this.isAvailable && isReadable) void this.load();
    }
    const isNeeded = this.surface === "jobs" || this.state.loadError !== undefined;
    const home = isNeeded ? this.state.configuration.backupHomePath : "";
    if (home !== (this.polling?.home ?? "")) {
      this.polling?.end();
      this.polling = home ? { home, end: this.startPolling(home) } : undefined;
    }
  }

  private async load(): Promise<void> {
    this.loading.abort();
    this.loading = new AbortController();
    const { signal } = this.loading;
    const { configuration } = this.state;
    const home = configuration.backupHomePath || undefined;
    this.setState({ isLoading: true, loadError: undefined, statusError: undefined });
    try {
      if (this.props.connection.isOffline) {
        const status: BackupStatus = await ShellInterface.tolm.getStatus(home);
        if (!signal.aborted) this.takeStatus(status);
      } else {
        const setupState: BackupSetupState = await this.props.signedIn(async () => {
          const { moduleSessionId } = this;
          if (moduleSessionId) return ShellInterface.tolm.getSetupState(moduleSessionId, home);
          throw new Error("Open a Ostra connection before configuring Ravelin Backup.");
        });
        if (!signal.aborted) this.takeSetupState(configuration, setupState);
        // It tells when the home is only away.
        if (setupState.needsSetup && home) await ShellInterface.tolm.getStatus(home);
      }
    } catch (error) {
      // A restore needs a server that is down, and so does the way to it.
      const status = await ShellInterface.tolm.getStatus(home).catch(() => undefined);
      if (signal.aborted) return;
      if (status?.configured) this.takeStatus(status);
      this.setState({ loadError: errorText(error) });
    } finally {
      if (!signal.aborted) this.setState({ isLoading: false });
    }
  }

  /** The first time after a while: what is shown has just been read. */
  private startPolling(home: string): End {
    let isFresh = true;
    return poll(pollSeconds, async (signal) => {
      if (isFresh) {
        isFresh = false;
        return;
      }
      const { statusNumber } = this;
      const status = await ShellInterface.tolm.getStatus(home).catch((error) => {
        if (!signal.aborted) this.setState({ statusError: errorText(error) });
      });
      if (!status || signal.aborted || statusNumber !== this.statusNumber) return;
      if (this.state.statusError) this.setState({ statusError: undefined });
      if (this.surface === "jobs") this.takeStatus(status);
      // The disk that it lies on is back.
      else if (status.configured) await this.load();
    }).end;
  }

  private readonly takeStatus = (status: BackupStatus): void => {
    this.statusNumber++;
    // Most of the time nothing has happened, and nothing needs to be drawn.
    if (deepEqualWithMatchers(status, this.shownStatus)) return;
    this.shownStatus = status;
    this.setState({ status });
    this.props.onStateChange({ status });
  };

  private takeSetupState(former: BackupConfiguration, setupState: BackupSetupState): void {
    this.statusNumber++;
    const status = setupState.status ?? undefined;
    this.shownStatus = status;
    const configuration = settledConfiguration(former, setupState);
    this.setState({ setupState, status, configuration });
    this.props.onStateChange({ setupState, status, configuration });
  }

  private readonly takeSetup = (
    configuration: BackupConfiguration,
    reply: BackupSetupState,
  ): void => {
    this.loading.abort();
    this.takeSetupState(configuration, reply);
    this.setState({ isLoading: false, loadError: undefined, setup: undefined });
    // What was set up is there, whether the reply tells of it or not.
    if (!reply.status) void this.load();
  };

  private readonly takeRestore = (restore: RestoreRun | undefined): void => {
    const hasRestored = this.state.restore?.phase === "done";
    this.setState({ restore });
    this.props.onStateChange({ restore });
    if (hasRestored) void this.returnToServer();
  };

  private readonly keepView = (view: OverviewView): void => {
    this.setState({ view });
    this.props.onStateChange({ view });
  };

  /** A restore starts the server again. */
  private async returnToServer(): Promise<void> {
    this.setState({ loadError: undefined });
    try {
      await this.props.reconnect();
      await this.load();
    } catch (error) {
      this.setState({ loadError: errorText(error) });
    }
  }

  private readonly beginSetup = (): void => {
    this.setState({ setup: "wanted" });
    void this.load();
  };
}

function initialConfiguration({
  connection,
  savedState,
}: RavelinBackupPageProperties): BackupConfiguration {
  const stored = connection.details.settings?.ravelinBackup as
    | Partial<BackupConfiguration>
    | undefined;
  return normalizeBackupConfiguration(
    savedState.configuration ?? {
      ostrabackupPath: stored?.ostrabackupPath ?? "",
      backupHomePath: stored?.backupHomePath ?? "~/backups",
      backupUser: stored?.backupUser ?? "ostrabackup@localhost",
    },
  );
}

function PlainPage(properties: {
  heading: string;
  subtitle: string;
  actions?: ReactNode;
  children?: ReactNode;
}): ReactNode {
  const { children, ...heading } = properties;
  return (
    <AdministrationPageFrame>
      <AdministrationPageHeading icon={Assets.documents.adminBackupIcon} {...heading} />
      <AdministrationPageBody>{children}</AdministrationPageBody>
    </AdministrationPageFrame>
  );
}
