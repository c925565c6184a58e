import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { render } from "vitest-browser-react";
import { ProfileState } from "../../../app/profile/profile-state";
import { TooltipProvider } from "../../../controls";
import { PerformanceDashboard, type RememberedReports } from "./performance-dashboard";

type Row = Record<string, unknown>;

/** What the server answers to a statement that contains a text. The first one holds. */
let answers: Array<[part: string, rows: Row[]]>;
let asked: Array<{ sql: string; params?: unknown[] }>;

const backend = {
  hasSession: true,
  getPerformanceReportCapabilities: async () => undefined,
  executeService: async (sql: string, params?: unknown[]) => {
    asked.push({ sql, params });
    const rows = answers.find(([part]) => sql.includes(part))?.[1] ?? [];
    const names = Object.keys(rows[0] ?? {});
    return {
      columns: names.map((name) => ({ name, type: "STRING", length: 0 })),
      rows: rows.map((row) => names.map((name) => row[name])),
    };
  },
};

async function show(report: string) {
  const onRemember = vi.fn<(reports: RememberedReports) => void>();
  await render(
    <div style={{ display: "flex", width: 1100, height: 700 }}>
      <PerformanceDashboard
        backend={backend as never}
        remembered={{ report, memoryView: "thread", waitView: "host", slowQueryGroup: "latency" }}
        onRemember={onRemember}
        openSql={() => {}}
      />
      <TooltipProvider showDelay={50} />
    </div>,
  );
  return onRemember;
}

beforeEach(() => {
  answers = [];
  asked = [];
  vi.spyOn(ProfileState, "get").mockReturnValue(true);
});
afterEach(() => vi.restoreAllMocks());

it("reads what hosts have waited for when they are opened", async () => {
  const latencies = { total: 3, total_latency: 9007199254740993n, total_text: "2.5 h" };
  answers = [
    ["<=> ?", [{ label: "wait/io/file/sql", ...latencies }]],
    ["x$waits_by_host", [{ label: null, ...latencies }]],
    ["x$wait_classes", [{ label: "wait/io", ...latencies }]],
  ];
  await show("waits");
  await expect.element(page.getByText("100%")).toBeVisible();
  const host = page.getByRole("gridcell", { name: "-", exact: true }).first();
  await expect.element(host).toBeVisible();
  host.element().querySelector<HTMLElement>(".treeToggle")?.click();
  await expect.element(page.getByText("wait/io/file/sql")).toBeVisible();
  expect(asked.filter(({ sql }) => sql.includes("<=> ?"))).toEqual([
    { sql: expect.any(String), params: [null] },
  ]);
});

it("shows the details of the chosen statement, also without a schema", async () => {
  answers = [
    ["summary_by_digest", [{ count_star: 7, sum_timer_wait: "12 s", quantile_95: "3 s" }]],
    [
      "statement_analysis",
      [
        { db: "shop", digest: "a", query: "SELECT ?" },
        { db: null, digest: "b", query: "DELETE FROM `t`" },
      ],
    ],
  ];
  const onRemember = await show("slowQueries");
  await expect.element(page.getByText("3 s", { exact: true })).toBeVisible();
  await page.getByRole("gridcell", { name: /DELETE/ }).click();
  await expect.poll(() => asked.at(-1)?.params).toEqual([null, "b"]);
  await page.getByRole("tab", { name: "Activity" }).click();
  await expect.poll(() => onRemember.mock.lastCall?.[0].slowQueryGroup).toBe("activity");
});

it("tells the size of the table under the pointer, and shows a schema alone", async () => {
  const size = { data_bytes: 1536, index_bytes: 512, row_estimate: null, engine: "Korbe" };
  answers = [
    [
      "information_schema.tables",
      ["shop", "crm"].map((schema) => ({ schema, table: "a", ...size })),
    ],
  ];
  await show("tableSizes");
  const map = page.getByRole("img", { name: "Table sizes treemap" });
  await expect.element(map).toHaveTextContent(/crm.*shop/);
  const { height, width } = map.element().getBoundingClientRect();
  await userEvent.hover(map, { position: { x: width / 4, y: height / 2 } });
  await expect.element(page.getByText(/crm\.a\s*Total: 2\.00 KB/)).toBeVisible();
  await map.click({ position: { x: width / 4, y: height / 2 } });
  await expect.element(map).not.toHaveTextContent("shop");
  await page.getByRole("button", { name: "< Back" }).click();
  await expect.element(map).toHaveTextContent("shop");
});

it("explains a report once, whether the explanation is read to its end or not", async () => {
  vi.spyOn(ProfileState, "get").mockReturnValue(false);
  vi.spyOn(ProfileState, "set").mockReturnValue();
  const save = vi.spyOn(ProfileState, "saveState").mockResolvedValue();
  answers = [["histogram_global", [{ low: 0, high: 1e8, count: 3 }]]];
  await show("statementHistogram");
  await expect.element(page.getByText("1 of 2")).toBeVisible();
  await userEvent.keyboard("{Escape}");
  await expect.element(page.getByText("1 of 2")).not.toBeInTheDocument();
  expect(ProfileState.set).toHaveBeenCalledWith("general.statementHistogramExplainerSeen", true);
  expect(save).toHaveBeenCalled();
});
