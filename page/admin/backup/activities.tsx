import { createRef, PureComponent, type ReactNode } from "react";
import type { BackupActivity } from "../../../protocol/backup-records";
import { pill, type Tone } from "../../app/admin-pages/page-frame";
import { type CellComponent, type ColumnDefinition, cellElement, IconGlyph } from "../../controls";
import { relativeTime } from "./relative-time";
import { RowList, twoLines } from "./row-list";

/** An activity with a key that none of the others has. */
export interface ActivityRow extends BackupActivity {
  key: string;
}

export interface ActivityFilter {
  backupsOnly: boolean;
  /** The uuid of the one job to show. */
  profileId?: string;
}

/** Those without an id keep their key as long as nothing is added behind them. */
export function activityRows(
  activities: readonly BackupActivity[],
  { backupsOnly, profileId }: ActivityFilter,
): ActivityRow[] {
  return activities
    .map((activity, index) => ({
      ...activity,
      key: activity.activityId || `${activity.time} ${activities.length - index}`,
    }))
    .filter(
      (row) =>
        (!backupsOnly || row.isBackup) && (profileId === undefined || row.profileId === profileId),
    );
}

/** True while there is something that can be looked at or changed. */
function isActionable({ activityId, status }: BackupActivity): boolean {
  return Boolean(activityId) && status !== "Running" && status !== "Backup missing";
}

export function isRestorable(activity: BackupActivity): boolean {
  return isActionable(activity) && activity.status === "Completed OK";
}

export function isLogApplicable(activity: BackupActivity): boolean {
  return isActionable(activity) && activity.status === "apply-log pending";
}

export function hasMenu(activity: BackupActivity): boolean {
  if (activity.isBackup) return isActionable(activity);
  return Boolean(activity.activityId) && activity.status !== "Running";
}

export function isBackupRunning(activities: readonly BackupActivity[] = []): boolean {
  return activities.some(({ status }) => status === "Running");
}

export function lastSuccessfulBackup(activities: readonly BackupActivity[] = []): string {
  const last = activities.find(({ isBackup, status }) => isBackup && status === "Completed OK");
  return last?.time ?? "No successful backups";
}

const tones: Readonly<Record<string, [Tone, IconGlyph]>> = {
  ok: ["positive", IconGlyph.PassFilled],
  warn: ["warning", IconGlyph.Warning],
};

const activityOf = (cell: CellComponent) => cell.getData() as ActivityRow;

const columns: ColumnDefinition[] = [
  {
    title: "Date",
    field: "time",
    width: 146,
    formatter: (cell) => {
      const { time } = activityOf(cell);
      const age = relativeTime(time, new Date());
      if (!age) return twoLines(time, undefined);
      const element = cellElement("age", age);
      element.dataset.time = time;
      return twoLines(element, time);
    },
  },
  {
    title: "Type",
    field: "backupType",
    width: 116,
    formatter: (cell) => cellElement("ellipsis", activityOf(cell).backupType || "--"),
  },
  {
    title: "Profile",
    field: "profile",
    minWidth: 84,
    widthGrow: 1,
    formatter: (cell) => {
      const { profile, title } = activityOf(cell);
      return cellElement("ellipsis", profile || title);
    },
  },
  {
    title: "Status",
    field: "status",
    minWidth: 150,
    widthGrow: 2,
    formatter: (cell) => {
      const { detail, status, tone = "" } = activityOf(cell);
      const [shade, icon] = tones[tone] ?? ["neutral", IconGlyph.Info];
      const more = status && detail !== status ? detail : undefined;
      const element = twoLines(pill(status || detail, shade, icon), more);
      if (more) element.dataset.tooltip = more;
      return element;
    },
  },
  {
    title: "Size",
    field: "size",
    width: 80,
    hozAlign: "right",
    formatter: (cell) => activityOf(cell).size || "--",
  },
];

interface ActivityListProperties {
  rows: readonly ActivityRow[];
  selected?: string;
  onSelect(row: ActivityRow): void;
  onOpen(row: ActivityRow): void;
  onShowMenu(row: ActivityRow, anchor: DOMRect, byKeyboard: boolean): void;
}

/** What the tool has done, the newest first. */
export class ActivityList extends PureComponent<ActivityListProperties> {
  private readonly hostRef = createRef<HTMLDivElement>();
  private timer?: ReturnType<typeof setInterval>;

  override componentDidMount(): void {
    this.timer = setInterval(this.updateAges, 20_000);
  }

  override componentWillUnmount(): void {
    clearInterval(this.timer);
  }

  override render(): ReactNode {
    return (
      <div ref={this.hostRef} className="activityRows">
        <RowList<ActivityRow>
          {...this.props}
          index="key"
          columns={columns}
          hasMenu={hasMenu}
          menuTitle="Activity Actions"
        />
      </div>
    );
  }

  /** In place: the rows themselves haven't changed. */
  private readonly updateAges = (): void => {
    const now = new Date();
    for (const element of this.hostRef.current?.querySelectorAll<HTMLElement>(".age") ?? []) {
      const age = relativeTime(element.dataset.time ?? "", now);
      if (age && age !== element.textContent) element.textContent = age;
    }
  };
}
