/*
 * Shows what is known of a thread, in the short view from the listed row alone and in the Details
 * tab with three more queries. The tab draws the facts of the row at once and does not wait for
 * its results. When they arrive they replace the listed statement and add the transaction and the
 * connection attributes.
 */
import type { ReactNode } from "react";
import { queryRecords } from "../../../../messaging/shell/query-records";
import { IdPill } from "../id-pill";
import { type ThreadRow, textOf, timeText } from "../process-list";
import type { DetailsTab } from "./details-tab";
import { Facts, factsOf, idFact, Notice, Section, SqlText } from "./parts";
import { type Answer, attributesQuery, threadQueries } from "./queries";

/** What the list knows of a thread. */
export function ListedFacts({ row }: { row: ThreadRow }): ReactNode {
  // The pills get no jump handler here, unlike those that idFact makes for the tab. Empty values
  // keep their label, because Facts leaves out a fact only when its value is undefined.
  return (
    <Facts
      facts={[
        ["Thread ID", <IdPill key="thread" id={textOf(row.THREAD_ID)} kind="thread" />],
        ["Id", <IdPill key="connection" id={textOf(row.PROCESSLIST_ID)} kind="connection" />],
        ["User", textOf(row.PROCESSLIST_USER)],
        ["Host", textOf(row.PROCESSLIST_HOST)],
        ["Database", textOf(row.PROCESSLIST_DB)],
        ["Command", textOf(row.PROCESSLIST_COMMAND)],
        ["Time", timeText(row)],
        ["State", textOf(row.PROCESSLIST_STATE)],
        ["Type", textOf(row.TYPE)],
      ]}
    />
  );
}

interface Properties {
  /**
   * Undefined when the server returned no row for the thread, for instance because it ended after
   * the list was read.
   */
  info?: Answer;
  transaction?: Answer;
  attributes: readonly Answer[];
}

export const propertiesTab: DetailsTab<Properties> = {
  id: "propsTab",
  caption: "Details",
  load: async (backend, { connection, thread }) => {
    // Attributes belong to a connection, the other two to a thread. Without a connection id the
    // attribute query is skipped, as its condition would have nothing to compare with and the SQL
    // would not parse. The inner brackets take the first row of each answer; one failing query
    // fails the whole load.
    const [attributes, [info], [transaction]] = await Promise.all([
      connection ? queryRecords<Answer>(backend, attributesQuery(connection)) : [],
      queryRecords<Answer>(backend, threadQueries.info(thread)),
      queryRecords<Answer>(backend, threadQueries.transaction(thread)),
    ]);
    return { attributes, info, transaction };
  },
  // The statement is taken from the queried row whenever there is one, even if its info is null.
  // Falling back to the listed text in that case would keep showing a statement that has already
  // ended.
  render: (row, results, actions) => {
    // Turns empty text into undefined, so that Facts drops the label as well. The section around
    // these facts is left out when the row has none of the three.
    const optional = (value: unknown) => textOf(value) || undefined;
    return (
      <>
        <Section title="Identity">
          <Facts
            facts={[
              ["Thread Id", idFact(row.THREAD_ID, "thread", actions)],
              ["Name", textOf(row.NAME)],
              ["Type", textOf(row.TYPE)],
              ["User", textOf(row.PROCESSLIST_USER)],
              ["Host", textOf(row.PROCESSLIST_HOST)],
            ]}
          />
        </Section>
        <Section title="Session">
          <Facts
            facts={[
              ["Schema", textOf(row.PROCESSLIST_DB)],
              ["Command", textOf(row.PROCESSLIST_COMMAND)],
              ["Time", timeText(row)],
              ["State", textOf(row.PROCESSLIST_STATE)],
            ]}
          />
        </Section>
        {(row.ROLE || row.INSTRUMENTED || row.PARENT_THREAD_ID) && (
          <Section title="Thread">
            <Facts
              facts={[
                ["Role", optional(row.ROLE)],
                ["Instrumented", optional(row.INSTRUMENTED)],
                [
                  "Parent Thread Id",
                  row.PARENT_THREAD_ID
                    ? idFact(row.PARENT_THREAD_ID, "thread", actions)
                    : undefined,
                ],
              ]}
            />
          </Section>
        )}
        <SqlText
          label="Info"
          caption="Connection Info"
          text={textOf(results?.info ? results.info.info : row.PROCESSLIST_INFO)}
          actions={actions}
        />
        {results?.transaction && (
          <Section title="Transaction">
            <Facts
              facts={factsOf(results.transaction, {
                state: "State",
                elapsedTime: "Elapsed Time",
                accessMode: "Access Mode",
                isolationLevel: "Isolation Level",
              })}
            />
          </Section>
        )}
        <Section title="Connection Attributes">
          {results?.attributes.length ? (
            <Facts
              facts={results.attributes.map(({ name, value }) => [textOf(name), textOf(value)])}
            />
          ) : (
            <Notice text={results ? "No attributes." : "Loading..."} />
          )}
        </Section>
      </>
    );
  },
};
