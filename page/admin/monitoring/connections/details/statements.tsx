/*
 * Loads and shows the statement a connection is running and those it ran before. Each tab first
 * asks which columns its table has and then builds its query from them, so the two steps cannot
 * run together. Threads without a connection id get an empty result without any query. In both
 * renders undefined means that nothing has arrived yet, while an empty object or list means that
 * there is nothing to show.
 */
import { Pill } from "../../../../app/admin-pages/page-frame";
import { queryRecords } from "../../../../messaging/shell/query-records";
import { textOf } from "../process-list";
import type { DetailsTab } from "./details-tab";
import { AnswerGrid, Facts, factsOf, Notice, Section, SqlText } from "./parts";
import {
  type Answer,
  columnsOf,
  currentStatementQuery,
  statementHistoryQuery,
  warningCounters,
} from "./queries";

export const statementTab: DetailsTab<Answer | undefined> = {
  id: "currentStatementTab",
  caption: "Statement",
  load: async (backend, { connection }) => {
    // An empty object, not undefined, which would leave the tab at "Loading..." for good. It has
    // no isActive and is therefore shown as "Idle"; the same goes for a connection that the query
    // no longer finds.
    if (!connection) return {};
    const columns = await columnsOf(backend, "events_statements_current");
    return (
      (await queryRecords<Answer>(backend, currentStatementQuery(connection, columns)))[0] ?? {}
    );
  },
  // Counters that the server lacks arrive as NULL, which Number turns into 0, so they get no pill.
  // A noIndexUsed of 1 is shown as "No Index Used 1".
  render: (_row, statement, actions) => (
    <Section title="Current Statement">
      {textOf(statement?.isActive) !== "1" || !statement ? (
        <Notice text={statement ? "Idle" : "Loading..."} />
      ) : (
        <>
          <div className="statementWarnings">
            {Object.entries(warningCounters).map(
              ([key, label]) =>
                Number(statement[key]) > 0 && (
                  <Pill key={key} text={`${label} ${textOf(statement[key])}`} tone="warning" />
                ),
            )}
          </div>
          <Facts
            facts={factsOf(statement, {
              startTime: "Start Time",
              elapsedTime: "Time Elapsed",
              lockTime: "Lock Time",
              warnings: "Warnings",
              maxControlledMemory: "Max Controlled Memory",
              maxTotalMemory: "Max Total Memory",
              executionEngine: "Execution Engine",
            })}
          />
          <SqlText
            label="SQL Text"
            caption="Current Statement"
            text={textOf(statement.sqlText)}
            actions={actions}
          />
        </>
      )}
    </Section>
  ),
};

export const historyTab: DetailsTab<readonly Answer[]> = {
  id: "statementHistoryTab",
  caption: "History",
  load: async (backend, { connection }) => {
    // An empty list makes the grid say that there is no history, whereas undefined would read as
    // still loading.
    if (!connection) return [];
    const columns = await columnsOf(backend, "events_statements_history");
    return queryRecords<Answer>(backend, statementHistoryQuery(connection, columns));
  },
  // No column holds ids that lead to a connection, so the grid is given no jump action.
  render: (_row, rows) => (
    <Section title="Statement History">
      <AnswerGrid
        rows={rows}
        columns={[
          { key: "startTime", title: "Start Time", minWidth: 208 },
          { key: "elapsedTime", title: "Time Elapsed", minWidth: 118 },
          { key: "sqlText", title: "SQL Text", minWidth: 220 },
          { key: "error", title: "Error", minWidth: 180 },
        ]}
        empty={rows ? "No statement history." : "Loading..."}
      />
    </Section>
  ),
};
