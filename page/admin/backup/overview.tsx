/*
 * Draws the backup page and decides what may be done on it. Status, configuration and the restore
 * run belong to the parent and come in as properties; the component's own state is the selection,
 * the two filters and the open job dialog. Commands from buttons, lists and menus go through the
 * BackupActions members to BackupOperations, which outlives the page: it reads the current place
 * through a callback set on mount, and asks for a redraw through another. New statuses go up
 * through onStatus and return as properties. On unmount the selection is handed to the parent,
 * which can pass it back as view.
 */
import { Component, createRef, type ReactNode } from "react";
import type {
  BackupActivity,
  BackupProfileEntry,
  BackupStatus,
} from "../../../protocol/backup-records";
import { AdministrationPageBody } from "../../app/admin-pages/administration-page-body";
import {
  AdministrationPageFrame,
  AdministrationPageHeading,
  Figure,
  FigureGroup,
} from "../../app/admin-pages/page-frame";
import { CommandMenu, type MenuEntry } from "../../app/commands/command-menu";
import { Assets, Button, IconButton, IconGlyph } from "../../controls";
import {
  type ActivityFilter,
  ActivityList,
  type ActivityRow,
  activityRows,
  isBackupRunning,
  lastSuccessfulBackup,
} from "./activities";
import type { BackupConfiguration, BackupServerInfo } from "./configuration";
import { BackupContentViewer } from "./content-view";
import { JobDialog, type OpenedJob, openJob } from "./job-dialog";
import type { JobMode } from "./job-draft";
import { JobInspector, jobColumns } from "./jobs";
import { EmbeddedLogViewer } from "./log-view";
import { activityCommands, type BackupActions, jobCommands } from "./menus";
import type { BackupOperations, OperationName } from "./operations";
import { BackupRestoreFlow } from "./restore-dialog";
import { RestoreRun } from "./restore-run";
import { RowList } from "./row-list";
import { StorageFigure } from "./storage-bar";
import { ViewerDialog } from "./viewer-dialog";

interface BackupOverviewProperties {
  status: BackupStatus;
  configuration: BackupConfiguration;
  serverInfo: BackupServerInfo;
  moduleSessionId: string | undefined;
  /**
   * Kept apart from a missing session: offline, finished backups can still be restored, while a
   * running server without a session allows neither jobs nor restores.
   */
  isOffline: boolean;
  loadError?: string;
  operations: BackupOperations;
  /** Goes on while another document is shown. */
  restore?: RestoreRun;
  /** What was selected when the overview was last seen. */
  view?: OverviewView;
  onStatus(status: BackupStatus): void;
  onRestore(restore: RestoreRun | undefined): void;
  onConfigure(): void;
  onLeave(view: OverviewView): void;
}

export interface OverviewView {
  /**
   * May name a job that is gone; the page then falls back to the first one.
   */
  selectedJob?: string;
  selectedActivity?: string;
  backupsOnly: boolean;
  selectedProfileOnly: boolean;
}

/**
 * The open dialog is kept out of OverviewView, so it isn't handed over when the page is left.
 */
interface BackupOverviewState extends OverviewView {
  job?: OpenedJob;
}

/** The jobs of a backup home, and how they went. */
export class BackupOverview
  extends Component<BackupOverviewProperties, BackupOverviewState>
  implements BackupActions
{
  /**
   * Field initializers run after the base constructor, so the properties are already set here.
   * Later changes of view have no effect, as the state is taken from it once.
   */
  override state: BackupOverviewState = this.props.view ?? {
    backupsOnly: false,
    selectedProfileOnly: false,
  };

  private readonly jobMenuRef = createRef<CommandMenu<BackupProfileEntry>>();
  private readonly activityMenuRef = createRef<CommandMenu<ActivityRow>>();
  /**
   * The subject of this menu is the page itself, since its entries read and change the page's
   * state.
   */
  private readonly filterMenuRef = createRef<CommandMenu<BackupOverview>>();
  private readonly shownActivities = new ShownActivities();

  override componentDidMount(): void {
    const { operations } = this.props;
    // Reads the properties at each call, not at mount, so an operation that ends later sees the
    // latest status and session.
    operations.place = () => {
      const { moduleSessionId, onStatus, status } = this.props;
      return { home: this.home, moduleSessionId, status, takeStatus: onStatus };
    };
    // The operations are a mutable object outside React's state, so a change in them redraws
    // nothing by itself.
    operations.onChange = () => this.forceUpdate();
  }

  override componentWillUnmount(): void {
    // Stops redraws of a component that is gone. place stays set on purpose of the running work:
    // it goes on answering with the last properties, so an operation can still deliver its status.
    this.props.operations.onChange = () => {};
    // Takes the dialog out of the state; otherwise it would open again with the returned view.
    const { job: _, ...view } = this.state;
    this.props.onLeave(view);
  }

  override render(): ReactNode {
    const { configuration, isOffline, loadError, onConfigure, status } = this.props;
    return (
      <AdministrationPageFrame>
        <AdministrationPageHeading
          icon={Assets.documents.adminBackupIcon}
          heading="Ostra Ravelin Backup"
          subtitle="Manage local Ostra Ravelin Backup jobs and schedules · Note: Tolm support is currently a preview feature."
          actions={
            <Button
              caption="Configure"
              disabled={!this.canReachServer}
              onClick={() => onConfigure()}
            />
          }
        >
          <FigureGroup caption="Last successful backup">
            <Figure value={lastSuccessfulBackup(status.recentActivity)} />
          </FigureGroup>
          <FigureGroup caption="Backup destination">
            <Figure value={configuration.backupHomePath || "Not configured"} />
          </FigureGroup>
          <StorageFigure status={status} />
        </AdministrationPageHeading>
        <AdministrationPageBody>
          {isOffline && (
            <div className="offlineStrip" role="status">
              <b>The server is not running.</b> Finished backups can still be viewed and restored.
            </div>
          )}
          {loadError && (
            <div className="offlineStrip" role="alert">
              {loadError}
            </div>
          )}
          <div className="backupPage">
            {this.renderJobs()}
            <JobInspector
              job={this.selectedJob}
              mayStart={this.mayStart}
              mayShowMenu={this.mayShowJobMenu}
              onStart={(mode) => this.run(mode, this.selectedJob?.uuid ?? "")}
              onShowMenu={(anchor, byKeyboard) =>
                this.selectedJob && this.showJobMenu(this.selectedJob, anchor, byKeyboard)
              }
            />
            {this.renderActivities()}
          </div>
          {this.renderMenus()}
          {this.renderDialogs()}
        </AdministrationPageBody>
      </AdministrationPageFrame>
    );
  }

  // What may be done.

  get mayChangeJobs(): boolean {
    return this.canReachServer;
  }

  get mayStart(): boolean {
    // The two checks cover different times: isBusy covers the request made from here and a job
    // being deleted, isBackupRunning a backup that the status reports.
    return (
      this.canReachServer &&
      !this.props.operations.isBusy("start", "job") &&
      !isBackupRunning(this.props.status.recentActivity)
    );
  }

  get mayChangeBackups(): boolean {
    // Stricter than mayRestore by one condition: while a restore is under way, no backup may be
    // deleted, verified or changed from the menu.
    return this.mayRestore && !this.props.restore?.isUnderWay;
  }

  /** A server that is down doesn't keep anybody from its backups. */
  private get mayRestore(): boolean {
    const { isOffline, moduleSessionId, operations } = this.props;
    // With the server down and no session this is true, whereas canReachServer is false. With the
    // server up, a session is required for both.
    return (isOffline || moduleSessionId !== undefined) && !operations.isBusy("activity");
  }

  private get canReachServer(): boolean {
    return !this.props.isOffline && this.props.moduleSessionId !== undefined;
  }

  private get mayShowJobMenu(): boolean {
    // Looser than mayStart: the menu also opens while a backup runs. Its start and delete entries
    // are then disabled, but the job can still be configured.
    return this.canReachServer && !this.props.operations.isBusy("job");
  }

  private get home(): string {
    return this.props.configuration.backupHomePath;
  }

  // Doing it.

  run = (operation: OperationName, id: string): Promise<void> =>
    this.props.operations.run(operation, id);

  /**
   * An arrow function field, because the menu and the job list get it as a bare function and call
   * it without the page.
   */
  configureJob = (job: BackupProfileEntry): void => this.openJob("edit", job);

  restore = (activity: BackupActivity): void => {
    const { onRestore, onStatus } = this.props;
    // The run takes the home and onStatus as they are now. It goes to the parent, not into the
    // state, so it survives this component and comes back as the restore property.
    onRestore(new RestoreRun(activity, this.home, onStatus));
  };

  private openJob(mode: JobMode, profile: BackupProfileEntry | null | undefined): void {
    // Opening a row in the list leads here without any button that could be disabled, so the
    // condition is checked again.
    if (this.canReachServer) this.setState({ job: openJob(mode, profile) });
  }

  // The selected job is known by its id: jobs come and go above it.

  private get selectedJob(): BackupProfileEntry | undefined {
    const { profiles = [] } = this.props.status;
    // Falls back to the first job when nothing was selected yet or the selected job was deleted,
    // and is undefined only if there are no jobs. Use this getter rather than the id in the state,
    // which may match nothing.
    return profiles.find(({ uuid }) => uuid === this.state.selectedJob) ?? profiles[0];
  }

  private renderJobs(): ReactNode {
    const { profileTemplate, profiles = [] } = this.props.status;
    return (
      <section className="backupJobs">
        <div className="sectionHeader">
          <h2>Backup Jobs</h2>
          <IconButton
            icon={IconGlyph.Add}
            tooltip="New Job"
            appearance="flat"
            disabled={!this.canReachServer}
            onClick={() => this.openJob("new", profileTemplate)}
          />
        </div>
        {profiles.length > 0 ? (
          <RowList
            isWhole
            rows={profiles}
            columns={jobColumns}
            index={"uuid"}
            selected={this.selectedJob?.uuid}
            onSelect={({ uuid }) => this.setState({ selectedJob: uuid })}
            onOpen={this.configureJob}
            hasMenu={() => this.mayShowJobMenu}
            onShowMenu={this.showJobMenu}
          />
        ) : (
          <p className="emptyList">No backup profiles found.</p>
        )}
      </section>
    );
  }

  private renderActivities(): ReactNode {
    const { recentActivity = [] } = this.props.status;
    const { backupsOnly, selectedActivity, selectedProfileOnly } = this.state;
    // Uses the job that is shown as selected, including the fallback to the first one, so the
    // filter agrees with the inspector. Undefined means no filter by profile.
    const profileId = selectedProfileOnly ? this.selectedJob?.uuid : undefined;
    const rows = this.shownActivities.of(recentActivity, { backupsOnly, profileId });
    // When the filter hides the selected activity, the first visible row stands in. The state
    // keeps the old key, so the former selection returns once the filter lets it through.
    const selected = rows.find(({ key }) => key === selectedActivity) ?? rows[0];
    return (
      <section className="backupActivities">
        <div className="sectionHeader">
          <h2>Recent Activity</h2>
          <IconButton
            icon={IconGlyph.ListFilter}
            tooltip="Filter Recent Activity"
            appearance="flat"
            toggled={backupsOnly || selectedProfileOnly}
            onClick={({ currentTarget, detail }) =>
              this.filterMenuRef.current?.open(this, currentTarget.getBoundingClientRect(), !detail)
            }
          />
        </div>
        {rows.length > 0 ? (
          <ActivityList
            rows={rows}
            selected={selected?.key}
            onSelect={this.selectActivity}
            onOpen={this.showLog}
            onShowMenu={this.showActivityMenu}
          />
        ) : (
          <p className="emptyList">No recent activity.</p>
        )}
      </section>
    );
  }

  /**
   * This and the handlers below are fields, so the lists get the same functions at each render.
   */
  private readonly selectActivity = ({ key }: ActivityRow): void =>
    this.setState({ selectedActivity: key });

  private readonly showLog = ({ activityId }: ActivityRow): void => {
    // Without an id there is no log to ask for, and opening the row does nothing.
    if (activityId) void this.run("viewLog", activityId);
  };

  // Menus.

  private renderMenus(): ReactNode {
    // The page passes itself as BackupActions, so the entries read its getters and start its
    // operations.
    return (
      <>
        <CommandMenu ref={this.jobMenuRef} entriesOf={() => jobCommands(this)} />
        <CommandMenu
          ref={this.activityMenuRef}
          entriesOf={(activity) => activityCommands(activity, this)}
        />
        <CommandMenu ref={this.filterMenuRef} entriesOf={() => filterCommands} />
      </>
    );
  }

  private readonly showJobMenu = (
    job: BackupProfileEntry,
    anchor: DOMRect,
    byKeyboard: boolean,
  ): void => {
    // The list and the inspector both end here, so the rule holds at the moment of opening,
    // whatever was drawn before.
    if (this.mayShowJobMenu) this.jobMenuRef.current?.open(job, anchor, byKeyboard);
  };

  private readonly showActivityMenu = (
    activity: ActivityRow,
    anchor: DOMRect,
    byKeyboard: boolean,
  ): void => {
    // While an activity is worked on, or a log or backup content is being read, its commands would
    // be ignored by run, so the menu stays closed. Starting a backup doesn't block it.
    if (this.props.operations.isBusy("activity", "content", "log")) return;
    this.activityMenuRef.current?.open(activity, anchor, byKeyboard);
  };

  // Dialogs.

  private renderDialogs(): ReactNode {
    const { configuration, moduleSessionId, operations, restore, serverInfo } = this.props;
    const { onRestore, onStatus } = this.props;
    // These live in the operations, not in the state: an answer that arrives while the page is
    // closed is shown when it is mounted again. Closing a viewer clears its own part alone.
    const { content, log } = operations.viewed;
    const { job } = this.state;
    return (
      <>
        {job && (
          <JobDialog
            opened={job}
            home={this.home}
            moduleSessionId={moduleSessionId}
            server={{ ...serverInfo, backupUser: configuration.backupUser }}
            disabled={!this.canReachServer}
            onSaved={(status, label) => {
              // A new job gets its id with the answer.
              const saved = status.profiles.find((profile) => profile.label === label);
              // The saved job is found by its label, since the dialog knows no id for a new one.
              // If no profile bears the label, the selection is cleared and the first job is
              // shown.
              this.setState({ selectedJob: saved?.uuid });
              onStatus(status);
            }}
            onClose={() => this.setState({ job: undefined })}
          />
        )}
        {log && (
          <ViewerDialog caption={log.caption} onClose={() => operations.view({ log: undefined })}>
            <EmbeddedLogViewer {...log.log} />
          </ViewerDialog>
        )}
        {content && (
          <ViewerDialog
            caption={content.caption}
            onClose={() => operations.view({ content: undefined })}
          >
            <BackupContentViewer key={content.id} content={content.content} />
          </ViewerDialog>
        )}
        {restore && (
          <BackupRestoreFlow
            run={restore}
            datadir={serverInfo.datadir}
            disabled={!this.mayRestore}
            onClose={() => onRestore(undefined)}
          />
        )}
      </>
    );
  }
}

/**
 * Defined after the class that uses it, which works because it is read at render time, when the
 * module has been evaluated.
 */
const filterCommands: ReadonlyArray<MenuEntry<BackupOverview>> = [
  {
    id: "tolm.activityFilter.backupsOnly",
    title: "Backups Only",
    isChecked: ({ state }) => state.backupsOnly,
    // The updater form toggles the latest state, so two quick toggles cancel out instead of both
    // starting from the same old value.
    run: (page) => page.setState(({ backupsOnly }) => ({ backupsOnly: !backupsOnly })),
  },
  {
    id: "tolm.activityFilter.selectedProfileOnly",
    title: "Selected Profile Only",
    isChecked: ({ state }) => state.selectedProfileOnly,
    // Without any profile there is no id to filter by, so the entry would change nothing in the
    // list.
    isEnabled: ({ props }) => (props.status.profiles ?? []).length > 0,
    run: (page) =>
      page.setState(({ selectedProfileOnly }) => ({ selectedProfileOnly: !selectedProfileOnly })),
  },
];

/** The activities that pass the filter: the same list as long as nothing changes. */
class ShownActivities {
  /**
   * Starts empty, so the first call finds a difference at index 0 and computes the rows.
   */
  private from: readonly unknown[] = [];
  private rows: readonly ActivityRow[] = [];

  of(activities: readonly BackupActivity[], filter: ActivityFilter): readonly ActivityRow[] {
    // Compared by position with the previous call. Whatever activityRows reads from the filter
    // must be listed here, or a change of it would leave the old rows in place.
    const from = [activities, filter.backupsOnly, filter.profileId];
    // Compares by identity: a new status with a new array computes the rows anew even if its
    // entries are equal, while a redraw for another reason, such as a selected row, returns the
    // same array.
    if (from.some((value, index) => value !== this.from[index])) {
      this.from = from;
      this.rows = activityRows(activities, filter);
    }
    return this.rows;
  }
}
