import { queryRecords } from "../../../messaging/shell/query-records";
import { percentText, toNumber } from "../values";
import type { Backend } from "./reading";

interface WaitView {
  title: string;
  caption: string;
  from: string;
  label: string;
  /** Rows of these views are sums, with the single events below. */
  isGrouped?: true;
}

export const waitViews = {
  classes: {
    title: "Wait Classes",
    caption: "Event Class",
    from: "sys.x$wait_classes_global_by_latency",
    label: "event_class",
  },
  events: {
    title: "All Events",
    caption: "Event",
    from: "sys.x$waits_global_by_latency",
    label: "events",
  },
  host: {
    title: "By Host",
    caption: "Host / Event",
    from: "sys.x$waits_by_host_by_latency",
    label: "host",
    isGrouped: true,
  },
  user: {
    title: "By User",
    caption: "User / Event",
    from: "sys.x$waits_by_user_by_latency",
    label: "user",
    isGrouped: true,
  },
} as const satisfies Record<string, WaitView>;

export type WaitViewId = keyof typeof waitViews;

/** Latencies come as numbers to sort by, and as the server writes them. */
export interface WaitRow {
  id: string;
  label: string | null;
  total?: unknown;
  total_latency?: unknown;
  total_text?: string;
  avg_latency?: unknown;
  avg_text?: string;
  min_latency?: unknown;
  min_text?: string;
  max_latency?: unknown;
  max_text?: string;
  children?: WaitRow[];
  /** Says something in place of an event. */
  isMessage?: true;
  isOpen?: boolean;
  /** Its events are here, or on their way. */
  isAsked?: boolean;
}

const plain = { total: "total_latency", avg: "avg_latency", max: "max_latency" };

/** The names of the answer hide those of the view, unless these say whose they are. */
function columnsOf(latencies: Record<string, string>): string {
  return Object.entries(latencies)
    .map(
      ([name, column]) =>
        `w.${column} as ${name}_latency, sys.format_time(w.${column}) as ${name}_text`,
    )
    .join(", ");
}

function waitsQuery(viewId: WaitViewId): string {
  const { from, label, ...view } = waitViews[viewId];
  if ("isGrouped" in view) {
    const average = "ifnull(sum(w.total_latency) / nullif(sum(w.total), 0), 0)";
    return (
      `select w.${label} as label, sum(w.total) as total, sum(w.total_latency) as total_latency, ` +
      `sys.format_time(sum(w.total_latency)) as total_text, ${average} as avg_latency, ` +
      `sys.format_time(${average}) as avg_text, max(w.max_latency) as max_latency, ` +
      `sys.format_time(max(w.max_latency)) as max_text from ${from} w group by w.${label} ` +
      "order by sum(w.total_latency) desc limit 20"
    );
  }
  const latencies = viewId === "classes" ? { ...plain, min: "min_latency" } : plain;
  return (
    `select w.${label} as label, w.total as total, ${columnsOf(latencies)} ` +
    `from ${from} w order by w.total_latency desc limit 100`
  );
}

export interface Waits {
  view: WaitViewId;
  classes: WaitRow[];
  rows: WaitRow[];
}

export async function readWaits(backend: Backend, view: WaitViewId): Promise<Waits> {
  const read = async (id: WaitViewId) => {
    const rows = await queryRecords<WaitRow>(backend, waitsQuery(id));
    return rows.map((row, index) => ({ ...row, id: `${index}` }));
  };
  const classes = read("classes");
  const [classRows, rows] = await Promise.all([classes, view === "classes" ? classes : read(view)]);
  const isGrouped = "isGrouped" in waitViews[view];
  return {
    view,
    classes: classRows,
    rows: isGrouped ? rows.map((row) => withMessage(row, "Expand to load wait events")) : rows,
  };
}

export const withMessage = (row: WaitRow, text: string): WaitRow => ({
  ...row,
  children: [{ id: `${row.id}.message`, label: text, isMessage: true }],
});

/** The row with its events, or with what has come of asking for them. */
export async function withEvents(
  backend: Backend,
  view: WaitViewId,
  row: WaitRow,
): Promise<WaitRow> {
  const { from, label } = waitViews[view];
  try {
    const events = await queryRecords<WaitRow>(
      backend,
      `select w.event as label, w.total as total, ${columnsOf(plain)} from ${from} w ` +
        `where w.${label} <=> ? order by w.total_latency desc limit 50`,
      [row.label],
    );
    if (events.length === 0) return withMessage(row, "No timed wait events found");
    return {
      ...row,
      children: events.map((event, index) => ({ ...event, id: `${row.id}.${index}` })),
    };
  } catch (error) {
    return withMessage(row, `Unable to load wait events: Error: ${(error as Error).message}`);
  }
}

/** What part of all waiting time each class has. */
export function shareTexts(classes: readonly WaitRow[]): string[] {
  const latencies = classes.map(({ total_latency }) => toNumber(total_latency));
  const total = latencies.reduce((sum, latency) => sum + latency, 0);
  return latencies.map((latency) => {
    const share = total > 0 ? (100 * latency) / total : 0;
    return share > 0 && share < 0.1 ? "<0.1%" : `${percentText(share)}%`;
  });
}
