/*
 * Reads which metadata and row locks a thread holds or waits for, and shows them with the other
 * side of each wait. Metadata locks are looked up by thread id, row locks afterwards by connection
 * id. A failure of the first two queries fails the whole tab, while one of the row lock query is
 * kept as text beside the metadata results. The wait on top and the grid of held row locks draw on
 * the same row lock answers, split by their role.
 */
import type { ReactNode } from "react";
import { errorText } from "../../../../base";
import { queryRecords } from "../../../../messaging/shell/query-records";
import { IdPill } from "../id-pill";
import { textOf } from "../process-list";
import type { DetailsActions, DetailsTab } from "./details-tab";
import { AnswerGrid, Facts, idFact, Notice, Section } from "./parts";
import { type Answer, awaitedLocksQuery, heldLocksQuery, rowLocksQuery } from "./queries";

interface Locks {
  held: readonly Answer[];
  /**
   * Ordered by the query with the likeliest blocker first; renderWait shows just that first one.
   */
  awaited: readonly Answer[];
  rowLocks: readonly Answer[];
  /** Why the locks of rows are not known. */
  rowLocksError?: string;
}

export const locksTab: DetailsTab<Locks> = {
  id: "locksTab",
  caption: "Locks",
  failure: "Error looking up metadata lock information error: ",
  load: async (backend, { connection, thread }) => {
    // Neither query depends on the other, so they run together. If one rejects, load rejects and
    // the caller shows the error.
    const [held, awaited] = await Promise.all([
      queryRecords<Answer>(backend, heldLocksQuery(thread)),
      queryRecords<Answer>(backend, awaitedLocksQuery(thread)),
    ]);
    // Only connections lock rows.
    if (!connection) return { held, awaited, rowLocks: [] };
    // The await has to stay inside the try: an unawaited promise put into the result would reject
    // outside this catch, and the metadata locks would be shown without any reason for the missing
    // rows.
    try {
      return { held, awaited, rowLocks: await queryRecords(backend, rowLocksQuery(connection)) };
    } catch (error) {
      return { held, awaited, rowLocks: [], rowLocksError: errorText(error) };
    }
  },
  render: (_row, results, actions) => {
    if (!results) return <Notice text="Loading..." />;
    // For connection 7, a row where 9 waits for 7 has the role "blocking" and is listed in the
    // grid below. A row where 7 waits for 5 has the role "waiting" and is left to renderWait.
    const { held, rowLocks, rowLocksError } = results;
    return (
      <>
        {renderWait(results, actions)}
        <Section title="Held Metadata Locks">
          <AnswerGrid
            rows={held}
            columns={[
              { key: "objectName", title: "Object", minWidth: 90 },
              { key: "lockType", title: "Lock", minWidth: 90 },
              { key: "duration", title: "Duration", minWidth: 90 },
              {
                key: "waitingConnectionId",
                title: "Waiting Connection",
                minWidth: 90,
                kind: "connection",
              },
              { key: "waitingUser", title: "Waiting User", minWidth: 90 },
              { key: "waitingTime", title: "Waiting Time", minWidth: 90 },
            ]}
            empty="No locks."
            actions={actions}
          />
        </Section>
        <Section title="Held Korbe Row Locks">
          <AnswerGrid
            rows={rowLocks.filter(({ role }) => role === "blocking")}
            columns={[
              { key: "lockedTable", title: "Table", minWidth: 90 },
              { key: "lockedIndex", title: "Index", minWidth: 90 },
              { key: "waitAge", title: "Wait Age", minWidth: 90 },
              { key: "waitingPid", title: "Waiting Connection", minWidth: 90, kind: "connection" },
              { key: "waitingQuery", title: "Waiting Query", minWidth: 180 },
            ]}
            empty={rowLocksError ?? "No locks."}
            actions={actions}
          />
        </Section>
      </>
    );
  },
};

/**
 * The holder comes from outer joins, so either id may be missing. A holder with thread 34 but no
 * connection is drawn as its thread part alone, and without a thread id that part is left out.
 */
function holderFact(
  { holderConnectionId, holderThreadId }: Answer,
  actions: DetailsActions,
): ReactNode {
  const thread = textOf(holderThreadId);
  return (
    <>
      {idFact(holderConnectionId, "connection", actions)}
      {thread && (
        <>
          {" (tid: "}
          <IdPill id={thread} kind="thread" />)
        </>
      )}
    </>
  );
}

/** What the connection waits for, and who can end that. */
function renderWait(
  { awaited: [metadata], rowLocks, rowLocksError }: Locks,
  actions: DetailsActions,
): ReactNode {
  // A row lock wait takes precedence: when there is a metadata wait too, it is not drawn. With
  // several blockers, the first row stands for them all.
  const row = rowLocks.find(({ role }) => role === "waiting");
  if (row) {
    return (
      <Section title="Waiting: Korbe Row Lock">
        <Facts
          facts={[
            ["Table", textOf(row.lockedTable)],
            ["Index", textOf(row.lockedIndex)],
            ["Waiting For", textOf(row.waitAge)],
            ["Waiting Connection", idFact(row.waitingPid, "connection", actions)],
            ["Blocking Connection", idFact(row.blockingPid, "connection", actions)],
            ["Blocking Transaction Age", textOf(row.blockingTrxAge)],
            ["Waiting Query", textOf(row.waitingQuery)],
            ["Blocking Query", textOf(row.blockingQuery)],
          ]}
        />
      </Section>
    );
  }
  // Present as soon as a pending lock exists, even if no holder was found; the holder's facts then
  // have no values to show.
  if (metadata) {
    return (
      <Section title="Waiting: Metadata Lock">
        <Facts
          facts={[
            ["Object", textOf(metadata.objectName)],
            ["Duration", textOf(metadata.duration)],
            ["Held By", holderFact(metadata, actions)],
            ["Holder User", textOf(metadata.holderUser)],
            ["Holder Host", textOf(metadata.holderHost)],
            ["Holding Time", textOf(metadata.holderTime)],
            ["Lock", textOf(metadata.lockType)],
            ["Holder State", textOf(metadata.holderState)],
          ]}
        />
      </Section>
    );
  }
  // If the row locks could not be read, the text claims no more than the metadata answer supports
  // and gives the reason for the gap.
  return (
    <Notice
      text={
        rowLocksError
          ? `No metadata lock wait was found. Korbe row lock details are unavailable: ${rowLocksError}`
          : "This connection is not waiting for a metadata or Korbe row lock."
      }
    />
  );
}
