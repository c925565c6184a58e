import { Component, type ReactNode } from "react";
import { Figure } from "../../../app/admin-pages/page-frame";
import { poll } from "../../../app/tasks/tasks";
import { formatBytes } from "../../../base";
import { GraphHost } from "../../../main/results/graphs/graph-host";
import type { IXYDatum } from "../../../main/results/graphs/graph-options";
import { queryValues } from "../../../messaging/shell/query-records";
import { cellText, toNumber } from "../values";
import type { Backend } from "./reading";

/** The state of the engine for stored programs in other languages. */
export interface QelSample {
  status?: string;
  /** Percent of the heap. */
  used: number;
  heapSize: number;
}

/** Nothing when the server has no such engine. */
export async function readQel(backend: Backend): Promise<QelSample | undefined> {
  const [status, variables] = await Promise.all([
    queryValues(
      backend,
      "show global status where variable_name in ('qel_memory_used', 'qel_status')",
    ),
    queryValues(backend, "show global variables like 'qel.memory_max'"),
  ]);
  const heapSize = variables.get("qel.memory_max");
  if (status.size === 0 || !heapSize) return undefined;
  return {
    status: status.get("qel_status"),
    used: Math.min(100, Math.trunc(toNumber(status.get("qel_memory_used")))),
    heapSize: toNumber(heapSize),
  };
}

const secondsBetween = 3;
const shownSamples = 50;
/** Of the used heap in both graphs, and of the rest. */
const colors = ["#42BECC", "#FF8C00"];

interface QelStatusState {
  last?: QelSample;
  points: IXYDatum[];
}

/** How much of its heap the engine uses, now and in the last minutes. */
export class QelStatus extends Component<{ backend: Backend }, QelStatusState> {
  override state: QelStatusState = { points: [] };

  private sampling?: ReturnType<typeof poll>;

  override componentDidMount(): void {
    const { backend } = this.props;
    this.sampling = poll(secondsBetween, async (signal, isRepeated) => {
      // Who did not sign in is not asked for each point.
      const isClosed = isRepeated && !backend.hasSession;
      const last = isClosed ? undefined : await readQel(backend).catch(() => undefined);
      if (signal.aborted) return;
      // Without an answer the line has a gap.
      const point = { xValue: Date.now(), yValue: last?.used };
      this.setState(({ points }) => ({
        last,
        points: [...points, point].slice(-shownSamples - 1),
      }));
    });
  }

  override componentWillUnmount(): void {
    this.sampling?.end();
  }

  override render(): ReactNode {
    const { last, points } = this.state;
    const now = Date.now();
    const highest = Math.max(0, ...points.map(({ yValue = 0 }) => yValue));
    const viewport = { width: 400, height: 300 };
    return (
      <div className="report graphs">
        <figure>
          <h2>Heap Usage vs Unused heap</h2>
          <GraphHost
            options={{
              viewport,
              colors,
              series: [
                {
                  id: "qelHeapUsage",
                  type: "pie",
                  radius: [70, 150],
                  transformation: viewport,
                  showValues: false,
                  data: last && [
                    { name: "Heap usage", value: last.used / 100 },
                    { name: "Unused heap", value: 1 - last.used / 100 },
                  ],
                  tooltip: {
                    format: ({ name, value }) => `${name}: ${(100 * value).toFixed(2)}%`,
                  },
                },
              ],
            }}
          />
          <Figure label="Qel status" value={cellText(last?.status)} tooltip="Qel status" />
          <Figure
            label="Qel max heap size"
            value={last ? formatBytes(last.heapSize) : "-"}
            tooltip="Qel max heap size"
          />
        </figure>
        <figure>
          <h2>Qel Heap utilization</h2>
          <GraphHost
            options={{
              viewport,
              colors,
              series: [
                {
                  id: "qelHeapUtilization",
                  type: "line",
                  data: points,
                  strokeWidth: 2,
                  curve: "Linear",
                  marginLeft: 80,
                  xDomain: [now - shownSamples * secondsBetween * 1000, now],
                  yDomain: [0, heapScale(highest)],
                  yTickCount: 6,
                  yFormat: (value) => `${value}%`,
                  tooltip: {
                    format: ({ xValue, yValue }) =>
                      yValue === undefined
                        ? ""
                        : `${ageText(Date.now() - Number(xValue))}\n${yValue}%`,
                    position: { left: 200, top: 20 },
                  },
                },
              ],
            }}
          />
          <Figure
            label="Current Heap Usage"
            value={last ? `${last.used}%` : "-"}
            tooltip="Current Heap Usage"
          />
        </figure>
      </div>
    );
  }
}

/** Grows by doubling, so that the line doesn't jump at every sample. */
const heapScale = (highest: number) => (highest > 0 ? 2 ** Math.ceil(Math.log2(highest)) : 10);

/** As in "3m 5s ago". */
export function ageText(milliseconds: number): string {
  const seconds = Math.floor(milliseconds / 1000);
  if (seconds < 1) return "now";
  if (seconds < 120) return `${seconds}s ago`;
  const minutes = Math.floor(seconds / 60);
  const [large, small] =
    minutes < 60
      ? [`${minutes}m`, seconds % 60 && `${seconds % 60}s`]
      : [`${Math.floor(minutes / 60)}h`, minutes % 60 && `${minutes % 60}m`];
  return `${small ? `${large} ${small}` : large} ago`;
}
