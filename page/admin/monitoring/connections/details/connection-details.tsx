/*
 * Draws the details of one thread row, either as a short list of facts with its statement or as a
 * set of tabs that load their own results. Changes in the properties start a load for the selected
 * tab; its outcome goes into state under the tab's id, tagged with the thread it was read for.
 * Rendering takes results back only when that tag matches the current row, so switching rows never
 * shows another thread's data. A tab with a failure text is loaded before the parent hears of the
 * choice, while the others are selected at once and fill in later.
 */
import { Component, type ReactNode } from "react";
import { errorText, ui } from "../../../../base";
import { Button, Tabview } from "../../../../controls";
import { type ThreadRow, textOf } from "../process-list";
import type { DetailsActions, DetailsTab } from "./details-tab";
import { locksTab } from "./locks";
import { Notice, SqlText } from "./parts";
import { ListedFacts, propertiesTab } from "./properties";
import { type Backend, wholeStatement } from "./queries";
import { historyTab, statementTab } from "./statements";
import { summaryTab } from "./summary";

/**
 * The cast drops each tab's own result type. It holds because results are stored under the id of
 * the tab that loaded them and go back to that tab's render alone, so ids must differ.
 */
const tabs = [propertiesTab, summaryTab, locksTab, statementTab, historyTab] as ReadonlyArray<
  DetailsTab<unknown>
>;

interface ConnectionDetailsProperties {
  backend: Backend;
  row?: ThreadRow;
  /** Changes whenever the list was read anew. */
  reading: object;
  showDetails: boolean;
  selectedTab: string;
  actions: DetailsActions;
  onSelectTab(id: string): void;
  onShowMore(): void;
}

interface ConnectionDetailsState {
  /** What was read last for each tab, and of which thread, or why there is nothing. */
  loaded: Readonly<Record<string, { thread: string; results?: unknown; error?: string }>>;
}

/** What the chosen connection is and does: in short, or in tabs. */
export class ConnectionDetails extends Component<
  ConnectionDetailsProperties,
  ConnectionDetailsState
> {
  override state: ConnectionDetailsState = { loaded: {} };

  /** The latest reading of each tab. */
  private readonly loading = new Map<string, AbortController>();
  /** Chosen by the user, and shown once it is loaded. */
  private chosenTab?: string;
  /** The thread whose failure was told. */
  private failed?: string;

  override componentDidMount(): void {
    void this.load();
  }

  override componentDidUpdate(previous: ConnectionDetailsProperties): void {
    const { reading, row, selectedTab, showDetails } = this.props;
    // `reading` is compared by identity, so the parent has to pass a new object for each reading
    // of the list. This reloads even a tab that has results; they stay on screen until the new
    // ones replace them.
    const isOld =
      reading !== previous.reading ||
      row?.THREAD_ID !== previous.row?.THREAD_ID ||
      showDetails !== previous.showDetails;
    // Keeps a tab that chooseTab has just loaded from being read a second time when the parent
    // passes the new selection back.
    const isOther = selectedTab !== previous.selectedTab && !this.isLoaded(tabOf(selectedTab));
    if (isOld || isOther) void this.load();
  }

  override componentWillUnmount(): void {
    // The signal is not handed to the queries. Aborting marks a reading as outdated, so that its
    // outcome is dropped before it reaches setState.
    for (const reading of this.loading.values()) reading.abort();
  }

  override render(): ReactNode {
    const { onShowMore, row, selectedTab, showDetails } = this.props;
    // Tabs get the local openSql, which completes a cut statement before it passes the text on to
    // the parent's action.
    const actions = { jump: this.props.actions.jump, openSql: this.openSql };
    const nobody = <Notice text="Select a connection to show details." />;
    if (showDetails) {
      return (
        <Tabview
          stretchTabs={false}
          canReorderTabs={false}
          selectedId={selectedTab}
          onSelectTab={this.chooseTab}
          pages={tabs.map((tab) => ({
            id: tab.id,
            caption: tab.caption,
            content: (
              <div className="detailsPage">{row ? this.renderTab(tab, row, actions) : nobody}</div>
            ),
          }))}
        />
      );
    }
    if (!row) return nobody;
    return (
      <div className="detailsPage">
        <ListedFacts row={row} />
        <SqlText
          label="Info"
          caption="Connection Info"
          text={textOf(row.PROCESSLIST_INFO)}
          actions={actions}
        />
        <Button className="showMore" caption="Show More Details" onClick={onShowMore} />
      </div>
    );
  }

  /** What came late, for another thread, is not of this one. */
  private loadedOf({ id }: DetailsTab<unknown>, row?: ThreadRow) {
    const loaded = this.state.loaded[id];
    return loaded?.thread === textOf(row?.THREAD_ID) ? loaded : undefined;
  }

  /**
   * A stored error counts as loaded too, so going back to a failed tab does not read it again
   * until the list's next reading.
   */
  private isLoaded(tab: DetailsTab<unknown> | undefined): boolean {
    return tab !== undefined && this.loadedOf(tab, this.props.row) !== undefined;
  }

  private renderTab(tab: DetailsTab<unknown>, row: ThreadRow, actions: DetailsActions): ReactNode {
    const { error, results } = this.loadedOf(tab, row) ?? {};
    return error ? <Notice text={error} /> : tab.render(row, results, actions);
  }

  private readonly chooseTab = async (id: string): Promise<void> => {
    const { onSelectTab, row } = this.props;
    this.chosenTab = id;
    const tab = tabOf(id);
    // The wait ends on failure as well, since load catches errors itself; the tab is then selected
    // and shows the error text.
    if (row && tab?.failure && !this.isLoaded(tab)) await this.load(tab);
    // Meanwhile the user may have gone on to another tab or connection.
    const isWanted = this.chosenTab === id && this.props.row?.THREAD_ID === row?.THREAD_ID;
    if (isWanted) onSelectTab(id);
  };

  private readonly openSql = async (text: string, caption: string): Promise<void> => {
    // The row is taken before the wait, so the text is completed from the thread that was clicked
    // even if another row is chosen meanwhile.
    const { actions, backend, row } = this.props;
    actions.openSql(await wholeStatement(backend, textOf(row?.THREAD_ID), text), caption);
  };

  private async load(tab = tabOf(this.props.selectedTab)): Promise<void> {
    const { backend, row, showDetails } = this.props;
    if (!showDetails || !row || !tab) return;

    // A newer reading of the same tab outdates the earlier one, so a slow old answer cannot
    // overwrite a fresh one. Readings of different tabs run side by side.
    this.loading.get(tab.id)?.abort();
    const reading = new AbortController();
    this.loading.set(tab.id, reading);
    const thread = textOf(row.THREAD_ID);
    // Merges into the latest state, so that two tabs finishing close together keep both entries.
    // The thread is the one from the start of the load, not the row shown at its end.
    const keep = (loaded: { results?: unknown; error?: string }) =>
      this.setState((state) => ({
        loaded: { ...state.loaded, [tab.id]: { thread, ...loaded } },
      }));
    try {
      const results = await tab.load(backend, { thread, connection: textOf(row.PROCESSLIST_ID) });
      if (reading.signal.aborted) return;
      // After a success, the next failure is news again and will be told.
      if (tab.failure) this.failed = undefined;
      keep({ results });
    } catch (error) {
      if (reading.signal.aborted) return;
      // What was shown stays.
      if (!this.loadedOf(tab, row)?.results) keep({ error: errorText(error) });
      // The list is read again and again: once is enough.
      if (!tab.failure || this.failed === thread) return;
      // Holds one thread: if 51 fails on every refresh it is told once, but if 52 fails in
      // between, 51 is told again.
      this.failed = thread;
      void ui.showErrorMessage(tab.failure + errorText(error));
    }
  }
}

const tabOf = (wanted: string) => tabs.find(({ id }) => id === wanted);
