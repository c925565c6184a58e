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
  /** What was read last for each tab, and of which thread. */
  loaded: Readonly<Record<string, { thread: string; results: unknown }>>;
}

/** What the chosen connection is and does: in short, or in tabs. */
export class ConnectionDetails extends Component<
  ConnectionDetailsProperties,
  ConnectionDetailsState
> {
  override state: ConnectionDetailsState = { loaded: {} };

  private loading = new AbortController();
  /** The thread whose failure was told. */
  private failed?: string;

  override componentDidMount(): void {
    void this.load();
  }

  override componentDidUpdate(previous: ConnectionDetailsProperties): void {
    const { reading, row, selectedTab, showDetails } = this.props;
    if (
      reading !== previous.reading ||
      row?.THREAD_ID !== previous.row?.THREAD_ID ||
      selectedTab !== previous.selectedTab ||
      showDetails !== previous.showDetails
    ) {
      void this.load();
    }
  }

  override componentWillUnmount(): void {
    this.loading.abort();
  }

  override render(): ReactNode {
    const { onSelectTab, onShowMore, row, selectedTab, showDetails } = this.props;
    const actions = { jump: this.props.actions.jump, openSql: this.openSql };
    const nobody = <Notice text="Select a connection to show details." />;
    if (showDetails) {
      return (
        <Tabview
          className="connectionTabs"
          stretchTabs={false}
          canReorderTabs={false}
          selectedId={selectedTab}
          onSelectTab={onSelectTab}
          pages={tabs.map((tab) => ({
            id: tab.id,
            caption: tab.caption,
            content: (
              <div className="detailsPage">
                {row ? tab.render(row, this.resultsOf(tab, row), actions) : nobody}
              </div>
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
  private resultsOf({ id }: DetailsTab<unknown>, row: ThreadRow): unknown {
    const loaded = this.state.loaded[id];
    return loaded?.thread === textOf(row.THREAD_ID) ? loaded.results : undefined;
  }

  private readonly openSql = async (text: string, caption: string): Promise<void> => {
    const { actions, backend, row } = this.props;
    actions.openSql(await wholeStatement(backend, textOf(row?.THREAD_ID), text), caption);
  };

  private async load(): Promise<void> {
    const { backend, row, selectedTab, showDetails } = this.props;
    this.loading.abort();
    const tab = tabs.find(({ id }) => id === selectedTab);
    if (!showDetails || !row || !tab) return;

    this.loading = new AbortController();
    const { signal } = this.loading;
    const thread = textOf(row.THREAD_ID);
    try {
      const results = await tab.load(backend, { thread, connection: textOf(row.PROCESSLIST_ID) });
      if (signal.aborted) return;
      this.failed = undefined;
      this.setState(({ loaded }) => ({ loaded: { ...loaded, [tab.id]: { thread, results } } }));
    } catch (error) {
      // The list is read again and again: once is enough.
      if (signal.aborted || this.failed === thread) return;
      this.failed = thread;
      void ui.showErrorMessage(`The details could not be read: ${errorText(error)}`);
    }
  }
}
