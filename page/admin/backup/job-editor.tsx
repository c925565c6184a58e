import { Component, type ReactNode } from "react";
import { CheckState, TabPosition } from "../../base";
import {
  Checkbox,
  Divider,
  Dropdown,
  DropdownItem,
  Input,
  Radiobutton,
  Tabview,
} from "../../controls";
import { type BackupProfileDraft, incrementalBases } from "./job-draft";
import { type JobTab, tableFilterError } from "./job-rules";
import { joinUnderHome, relativeToHome } from "./paths";
import { ScheduleTimeInput } from "./schedule-input";

interface BackupProfileEditorProperties {
  activeTab: JobTab;
  backupHomePath: string;
  draft: BackupProfileDraft;
  onChange(part: Partial<BackupProfileDraft>): void;
  onTabChange(tab: JobTab): void;
  onConfirm(): void;
}

const transportChoices = {
  0: "No",
  1: "Yes, with minimal locking",
  2: "Yes, with full locking",
};

const restoreWithTablespaces = "https://docs.example.com/ravelin-backup/restore-with-tts";

/** What a job backs up, where to and when. */
export function BackupProfileEditor(properties: BackupProfileEditorProperties): ReactNode {
  const { activeTab, backupHomePath, draft, onChange, onConfirm, onTabChange } = properties;
  const directory = relativeToHome(backupHomePath, draft.destination) || ".";
  return (
    <div className="jobEditor">
      <div className="setupField">
        <label htmlFor="backupProfileName">Backup Profile Name</label>
        <Input
          id="backupProfileName"
          autoFocus
          spellCheck={false}
          value={draft.label}
          onChange={(_event, { value = "" }) => onChange({ label: value })}
          onConfirm={onConfirm}
        />
      </div>
      <dl className="jobSummary">
        <div>
          <dt>Backup type</dt>
          <dd>{typeSummary(draft)}</dd>
        </div>
        <div>
          <dt>Scheduling</dt>
          <dd>{scheduleSummary(draft)}</dd>
        </div>
        <div>
          <dt>Backup directory</dt>
          <dd className="ellipsis" data-tooltip={directory}>
            {directory}
          </dd>
        </div>
      </dl>
      <Tabview
        tabPosition={TabPosition.Top}
        selectedId={activeTab}
        onSelectTab={(id) => onTabChange(id as JobTab)}
        pages={(
          [
            ["contents", "Contents", renderContents(properties)],
            ["schedule", "Schedule", renderSchedules(properties)],
            [
              "storage",
              "Storage",
              <StorageDirectory
                key="storage"
                home={backupHomePath}
                destination={draft.destination}
                onChange={(destination) => onChange({ destination, storageType: "local" })}
              />,
            ],
            ["options", "Options", renderOptions(properties)],
            [
              "comments",
              "Comments",
              <div key="comments" className="setupField">
                <label htmlFor="backupComments">Comments</label>
                <Input
                  id="backupComments"
                  multiLine
                  multiLineCount={8}
                  value={draft.comments}
                  onChange={(_event, { value = "" }) => onChange({ comments: value })}
                />
              </div>,
            ],
          ] as const
        ).map(([id, caption, content]) => ({
          id,
          caption,
          content: <div className="jobTab">{content}</div>,
        }))}
      />
    </div>
  );
}

function typeSummary({ partialMode, usingTts }: BackupProfileDraft): string {
  if (partialMode === "full") return "Full Data";
  return usingTts === "0" ? "Partial Data" : "TTS Partial Data";
}

function scheduleSummary({ fullSchedule, incSchedule }: BackupProfileDraft): string {
  if (fullSchedule.enabled && incSchedule.enabled) return "Full + Incremental";
  if (fullSchedule.enabled) return "Full Only";
  return incSchedule.enabled ? "Incr. Only" : "Not Scheduled";
}

type PageProperties = Pick<BackupProfileEditorProperties, "draft" | "onChange">;

function renderContents({ draft, onChange }: PageProperties): ReactNode {
  const isFull = draft.partialMode === "full";
  const filterError = tableFilterError(draft);
  const expression = (field: "includeTables" | "excludeTables", caption: string) => (
    <div className="setupField">
      <label htmlFor={field}>{caption}</label>
      <Input
        id={field}
        spellCheck={false}
        value={draft[field]}
        onChange={(_event, { value = "" }) => onChange({ [field]: value })}
      />
    </div>
  );
  return (
    <>
      <Radiobutton
        name="backupContents"
        caption="Backup all contents of this Ostra instance"
        checkState={isFull ? CheckState.Checked : CheckState.Unchecked}
        onChange={() => onChange({ partialMode: "full", usingTts: "0" })}
      />
      <p className="help">
        Full backups include the whole Ostra instance and are the safest base for restore,
        point-in-time recovery, and later incremental backups. Server metadata and system tables are
        included as part of the instance backup.
      </p>
      <Radiobutton
        name="backupContents"
        caption="Select objects to be included/excluded"
        checkState={isFull ? CheckState.Unchecked : CheckState.Checked}
        onChange={() => onChange({ partialMode: "filters" })}
      />
      <p className="help">
        Partial backups include only matching objects. They are useful for focused data protection,
        but they are not a complete instance backup. System tables are not added automatically;
        include them only when the selected restore workflow requires them.
      </p>
      {!isFull && (
        <div className="tableFilters">
          {expression("includeTables", "Tables to Include")}
          {expression("excludeTables", "Tables to Exclude")}
          {filterError && (
            <p className="fieldError" role="alert">
              {filterError}
            </p>
          )}
          <p className="hint">
            Use regexes matched against fully qualified table names, for example{" "}
            <code>{"^sales\\.orders$"}</code> or <code>{"^sales\\."}</code>
            <br />
            Include is applied first; exclude removes matching tables from that set.
          </p>
        </div>
      )}
      <div className="labelledChoice">
        <span>Use Transportable Tablespaces</span>
        <Choice
          label="Use Transportable Tablespaces"
          choices={transportChoices}
          chosen={draft.usingTts}
          onChoose={(usingTts) => onChange({ usingTts })}
        />
      </div>
      <p className="help">
        Non-TTS table-level restores require matching target tables to already exist. Enable TTS
        when selected tables must be restored into a target where those tables do not already exist.
        TTS applies only to full backups; incremental backups run without TTS.{" "}
        <a href={restoreWithTablespaces} target="_blank" rel="noopener noreferrer">
          Read more
        </a>
      </p>
    </>
  );
}

function renderSchedules({ draft, onChange }: PageProperties): ReactNode {
  const { fullSchedule, incSchedule } = draft;
  return (
    <>
      <ScheduleTimeInput
        caption="Perform full backups"
        schedule={fullSchedule}
        onChange={(part) => onChange({ fullSchedule: { ...fullSchedule, ...part } })}
      />
      <ScheduleTimeInput
        caption="Perform incremental backups"
        schedule={incSchedule}
        onChange={(part) => onChange({ incSchedule: { ...incSchedule, ...part } })}
      />
    </>
  );
}

interface StorageDirectoryProperties {
  home: string;
  destination: string;
  onChange(destination: string): void;
}

/** Shows what the user types as it is typed, blanks and all, while that is what is meant. */
class StorageDirectory extends Component<
  StorageDirectoryProperties,
  { typed?: string; meant?: string }
> {
  override state: { typed?: string; meant?: string } = {};

  override render(): ReactNode {
    const { destination, home } = this.props;
    const { meant, typed } = this.state;
    const relative = relativeToHome(home, destination);
    const fullPath = (relative ? joinUnderHome(home, relative) : home.trim()) || "Not configured";
    return (
      <>
        <div className="setupField">
          <label htmlFor="backupStorage">Backup Storage Directory (in backup home)</label>
          <Input
            id="backupStorage"
            spellCheck={false}
            value={meant === destination ? typed : relative}
            onChange={(_event, { value = "" }) => this.take(value)}
          />
          <p className="ellipsis" data-tooltip={fullPath}>
            Full path: {fullPath}
          </p>
        </div>
        <p className="hint">
          Backups are written in the specified backup storage directory. A timestamped subdirectory
          is created for each backup.
        </p>
      </>
    );
  }

  private take(typed: string): void {
    const meant = joinUnderHome(this.props.home, typed);
    this.setState({ typed, meant });
    this.props.onChange(meant);
  }
}

function renderOptions({ draft, onChange }: PageProperties): ReactNode {
  const { compress, compressLevel, compressMethod } = draft;
  const flag = (
    field: "compress" | "applyLog" | "skipUnusedPages" | "incrementalWithRedoLogOnly",
    caption: string,
    help?: string,
  ) => (
    <>
      <Checkbox
        caption={caption}
        checkState={draft[field] ? CheckState.Checked : CheckState.Unchecked}
        onChange={(state) => onChange({ [field]: state === CheckState.Checked })}
      />
      {help && <p className="help">{help}</p>}
    </>
  );
  return (
    <>
      {flag("compress", "Compress backup")}
      <div className="labelledChoice indented">
        <span>Method:</span>
        <Choice
          label="Method"
          choices={{ lz4: "lz4", lzma: "lzma", zlib: "zlib" }}
          chosen={compressMethod}
          disabled={!compress}
          onChoose={(method) => onChange({ compressMethod: method })}
        />
        <span>Level:</span>
        <Choice
          label="Level"
          choices={compressionLevels}
          chosen={String(compressLevel)}
          disabled={!compress || compressMethod === "lz4"}
          onChoose={(level) => onChange({ compressLevel: level })}
        />
      </div>
      <p className="help">
        Compression applies to full and regular incremental backups. Redo-log-only incremental
        backups run without compression.
      </p>
      <Divider thickness={1} />
      {flag(
        "applyLog",
        "Apply log after backup (backup-and-apply-log)",
        "After a backup is done, an apply-log operation is needed before it can be recovered. That may be done right after backup, before recovery, or at any other time.",
      )}
      {flag(
        "skipUnusedPages",
        "Skip Unused Pages",
        "Use this option to reduce backup size by removing unused pages usually generated by bulk deletes. It can increase restore time because removed unused pages must be added back.",
      )}
      <Divider thickness={1} />
      <div className="labelledChoice">
        <span>Incremental Backup Base</span>
        <Choice
          label="Incremental Backup Base"
          choices={incrementalBases}
          chosen={draft.incrementalBase}
          onChoose={(incrementalBase) => onChange({ incrementalBase })}
        />
      </div>
      <p className="help">
        Select whether incremental backups are based on the latest backup, full or incremental, or
        always on the latest full backup.
      </p>
      {flag(
        "incrementalWithRedoLogOnly",
        "Incremental Backups Using Only the Redo Log",
        "Specifies that an incremental backup is created using only the redo log.",
      )}
    </>
  );
}

const compressionLevels = Object.fromEntries(
  Array.from({ length: 9 }, (_, index) => [index + 1, String(index + 1)]),
);

interface ChoiceProperties {
  label: string;
  /** Captions by id. */
  choices: Readonly<Record<string, string>>;
  chosen: string;
  disabled?: boolean;
  onChoose(id: string): void;
}

function Choice({ choices, chosen, disabled, label, onChoose }: ChoiceProperties): ReactNode {
  return (
    <Dropdown
      aria-label={label}
      selection={chosen}
      disabled={disabled}
      onSelect={(_final, [id]) => id && onChoose(id)}
    >
      {Object.entries(choices).map(([id, caption]) => (
        <DropdownItem key={id} id={id} caption={caption} />
      ))}
    </Dropdown>
  );
}
