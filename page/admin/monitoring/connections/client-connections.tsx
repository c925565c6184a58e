import { Component, createRef, type ReactNode } from "react";
import { AdministrationPageBody } from "../../../app/admin-pages/administration-page-body";
import {
  AdministrationPageFrame,
  AdministrationPageHeading,
  Figure,
  FigureGroup,
} from "../../../app/admin-pages/page-frame";
import { CommandMenu } from "../../../app/commands/command-menu";
import { type Command, commandButtons } from "../../../app/commands/commands";
import { DialogHost } from "../../../app/dialogs/dialog-host";
import { poll } from "../../../app/tasks/tasks";
import { DialogResponseClosure, DialogType, errorText, ui } from "../../../base";
import {
  Assets,
  Divider,
  Dropdown,
  DropdownItem,
  IconButton,
  IconGlyph,
  Input,
  Label,
  Orientation,
  SplitContainer,
  Toolbar,
} from "../../../controls";
import type { ToolbarItems } from "../../../main/documents/open-document";
import type { ShellInterfaceSqlEditor } from "../../../messaging";
import { queryRecords } from "../../../messaging/shell/query-records";
import { ConnectionGrid } from "./connection-grid";
import { type Counters, readCounters } from "./counters";
import { ConnectionDetails } from "./details/connection-details";
import { step, visit } from "./jump-history";
import {
  findRow,
  type IdKind,
  identityText,
  jumpTarget,
  type ListOptions,
  listQuery,
  type ThreadRow,
  textOf,
} from "./process-list";
import { firstView, type RememberedConnections } from "./remembered";
import "./client-connections.css";

export interface ClientConnectionsProperties {
  backend: Pick<
    ShellInterfaceSqlEditor,
    "executeService" | "hasSession" | "isPerformanceSchemaAvailable"
  >;
  toolbar: Pick<ToolbarItems, "navigation" | "auxiliary">;
  remembered?: RememberedConnections;
  onRemember(view: RememberedConnections): void;
  openSql(text: string, caption: string): Promise<void>;
}

interface ClientConnectionsState {
  view: RememberedConnections;
  /** Nothing until the first list has come. */
  rows?: readonly ThreadRow[];
  counters?: Counters;
  /** Seconds; 0 reads only when asked. */
  refreshRate: number;
  updatedAt?: Date;
  /** The last reading has failed: what is shown is old. */
  isOutdated: boolean;
  /** Beside the details, the list would have no room to tell what connections do. */
  isNarrow: boolean;
  /** Of the details while they stand below the list. */
  detailsHeight: number;
}

const narrowWidth = 1200;

const refreshRates = [1, 2, 3, 4, 5, 10, 15, 30, 0];

const optionTitles: Readonly<Record<keyof ListOptions, string>> = {
  hideSleepingConnections: "Hide Sleeping Connections",
  showBackgroundThreads: "Show Background Threads",
  showFullInfoColumn: "Show Full Info Column",
};

const displayOptions = Object.entries(optionTitles).map(
  ([option, title]): Command<ClientConnections> => ({
    id: option,
    title,
    isChecked: ({ state }) => state.view[option as keyof ListOptions],
    run: (page) => page.toggleOption(option as keyof ListOptions),
  }),
);

const navigation: ReadonlyArray<Command<ClientConnections>> = [
  {
    id: "back",
    title: "Back",
    icon: IconGlyph.ArrowLeft,
    isEnabled: (page) => page.historyStep(-1) !== undefined,
    run: (page) => page.go(-1),
  },
  {
    id: "next",
    title: "Next",
    icon: IconGlyph.ArrowRight,
    isEnabled: (page) => page.historyStep(1) !== undefined,
    run: (page) => page.go(1),
  },
];

const actions: ReadonlyArray<Command<ClientConnections>> = [
  {
    id: "killQuery",
    title: "Kill Query",
    icon: IconGlyph.DebugStop,
    isEnabled: (page) => page.canKill,
    refusal: (page) => page.refusalToKill,
    run: (page) => page.kill("QUERY"),
  },
  {
    id: "killConnection",
    title: "Kill Connection",
    icon: IconGlyph.DebugDisconnect,
    isEnabled: (page) => page.canKill,
    refusal: (page) => page.refusalToKill,
    run: (page) => page.kill("CONNECTION"),
  },
];

/** Who is connected to the server, and what the chosen one does. */
export class ClientConnections extends Component<
  ClientConnectionsProperties,
  ClientConnectionsState
> {
  override state: ClientConnectionsState = {
    view: this.props.remembered ?? firstView,
    refreshRate: 5,
    isOutdated: false,
    isNarrow: false,
    detailsHeight: 300,
  };

  private readonly panesRef = createRef<HTMLDivElement>();
  private readonly sizeObserver = new ResizeObserver(([{ contentRect }]) => {
    const isNarrow = contentRect.width < narrowWidth;
    // A page that is not shown has no width.
    if (contentRect.width > 0 && isNarrow !== this.state.isNarrow) this.setState({ isNarrow });
  });
  private reading?: ReturnType<typeof poll>;
  private readonly optionsRef = createRef<CommandMenu<ClientConnections>>();

  override componentDidMount(): void {
    this.startReading();
    this.sizeObserver.observe(this.panesRef.current!);
  }

  override componentDidUpdate(
    { backend }: ClientConnectionsProperties,
    { refreshRate, view }: ClientConnectionsState,
  ): void {
    if (view !== this.state.view) this.props.onRemember(this.state.view);
    if (backend !== this.props.backend || refreshRate !== this.state.refreshRate) {
      this.startReading();
    }
  }

  override componentWillUnmount(): void {
    this.reading?.end();
    this.sizeObserver.disconnect();
  }

  override render(): ReactNode {
    const { counters, detailsHeight, isNarrow, isOutdated, updatedAt, view } = this.state;
    return (
      <AdministrationPageFrame>
        <AdministrationPageHeading
          icon={Assets.documents.clientConnectionsIcon}
          heading="Client Connections"
          subtitle={counters?.version}
          status={
            isOutdated &&
            updatedAt && <Label caption={`Not updated since ${updatedAt.toLocaleTimeString()}`} />
          }
        >
          {renderCounters(counters)}
        </AdministrationPageHeading>
        <AdministrationPageBody>
          <SplitContainer
            innerRef={this.panesRef}
            className={isNarrow ? "stacked" : undefined}
            orientation={isNarrow ? Orientation.TopDown : Orientation.LeftToRight}
            // Below the list it would cover the buttons of the details.
            splitterSize={isNarrow ? undefined : 16}
            panes={[
              {
                id: "connectionGrid",
                minSize: isNarrow ? 120 : 320,
                stretch: true,
                resizable: true,
                content: this.renderList(),
              },
              {
                id: "connectionDetails",
                ...(isNarrow
                  ? { minSize: 200, initialSize: detailsHeight }
                  : { minSize: 300, maxSize: 820, initialSize: view.detailsWidth }),
                content: this.renderDetails(),
              },
            ]}
            onPaneResized={(panes) => {
              const details = panes.find(({ id }) => id === "connectionDetails")!;
              if (isNarrow) this.setState({ detailsHeight: details.currentSize });
              else this.change({ detailsWidth: details.currentSize });
            }}
          />
          <CommandMenu ref={this.optionsRef} entriesOf={() => displayOptions} />
        </AdministrationPageBody>
      </AdministrationPageFrame>
    );
  }

  get selected(): ThreadRow | undefined {
    const { rows = [], view } = this.state;
    return findRow(rows, view.selectedThread);
  }

  /** Only the connection whose id stands in the box, and never the one that would send the order. */
  get canKill(): boolean {
    const { selected } = this;
    const id = textOf(selected?.PROCESSLIST_ID);
    const entered = this.state.view.enteredId ?? id;
    return (
      id !== "" && entered.trim() === id && selected?.TYPE !== "BACKGROUND" && !this.refusalToKill
    );
  }

  get refusalToKill(): string | undefined {
    const isOwn = textOf(this.selected?.IS_OWN) === "1";
    return isOwn ? "This page itself needs the connection" : undefined;
  }

  async kill(what: "QUERY" | "CONNECTION"): Promise<void> {
    const { selected } = this;
    if (!selected || !this.canKill) return;
    const { closure } = await DialogHost.showDialog({
      id: "clientConnectionsConfirmDialog",
      type: DialogType.Confirm,
      parameters: {
        title: "Ostra Client Connections",
        prompt: `Do you want to kill selected ${what.toLowerCase()}?`,
        accept: "Kill",
        refuse: "Cancel",
        default: "Cancel",
      },
    });
    if (closure !== DialogResponseClosure.Accept) return;
    const id = textOf(selected.PROCESSLIST_ID);
    try {
      await queryRecords(this.props.backend, `KILL ${what} ${id}`);
    } catch (error) {
      const whom =
        what === "QUERY" ? `threadId:${textOf(selected.THREAD_ID)}` : `connectionId: ${id}`;
      void ui.showErrorMessage(
        `Error executing KILL ${what} on ${whom}, error: ${errorText(error)}`,
      );
      return;
    }
    // The kill has worked, whatever becomes of this.
    await this.reading?.now().catch(() => {});
  }

  toggleOption(option: keyof ListOptions): void {
    this.change({ [option]: !this.state.view[option] });
    this.refresh();
  }

  historyStep(by: -1 | 1) {
    const { rows = [], view } = this.state;
    return step(view.history, by, (id) => findRow(rows, id, "connection") !== undefined);
  }

  go(by: -1 | 1): void {
    const history = this.historyStep(by);
    const row = history && findRow(this.state.rows ?? [], history.ids[history.at], "connection");
    if (row) this.change({ history, selectedThread: textOf(row.THREAD_ID), enteredId: undefined });
  }

  private renderList(): ReactNode {
    const { isOutdated, refreshRate, rows, view } = this.state;
    const { toolbar } = this.props;
    return (
      <div className="pagePane connectionsPane">
        <Toolbar dropShadow={false}>
          {toolbar.navigation}
          {toolbar.auxiliary}
          <span className="expander" />
          <Label caption="Refresh Rate:" />
          <Dropdown
            aria-label="Refresh Rate"
            selection={String(refreshRate)}
            onSelect={(_final, [rate]) => this.setState({ refreshRate: Number(rate) })}
          >
            {refreshRates.map((rate) => (
              <DropdownItem
                key={rate}
                id={String(rate)}
                caption={rate ? `${rate} seconds` : "no refresh"}
              />
            ))}
          </Dropdown>
          <IconButton icon={Assets.toolbar.refreshIcon2} tooltip="Refresh" onClick={this.refresh} />
          <IconButton
            icon={Assets.misc.settingsIcon}
            tooltip="Display Options"
            onClick={({ currentTarget, detail }) =>
              this.optionsRef.current?.open(this, currentTarget.getBoundingClientRect(), !detail)
            }
          />
        </Toolbar>
        {rows && (
          <ConnectionGrid
            key={String(view.showBackgroundThreads)}
            hasBackgroundThreads={view.showBackgroundThreads}
            rows={rows}
            selectedThread={view.selectedThread}
            widths={view.columnWidths}
            onSelect={this.select}
            onResize={this.keepWidth}
          />
        )}
        {isOutdated && !rows && <p className="pageNotice">The connections could not be read.</p>}
      </div>
    );
  }

  private renderDetails(): ReactNode {
    const { selected } = this;
    const { rows, view } = this.state;
    const { backend, openSql } = this.props;
    const id = textOf(selected?.PROCESSLIST_ID);
    const toggleTitle = view.showDetails ? "Hide Details" : "Show Details";
    return (
      <div className="pagePane connectionsPane">
        <Toolbar dropShadow={false}>
          {commandButtons(navigation, this)}
          <Label caption="CONNECTION_ID" />
          <Input
            aria-label="Connection ID"
            spellCheck={false}
            disabled={!id}
            value={id ? (view.enteredId ?? id) : "-"}
            onChange={(_event, { value }) => this.change({ enteredId: value })}
            onConfirm={this.selectEnteredId}
          />
          <span className="expander" />
          {commandButtons(actions, this)}
          <Divider vertical thickness={1} />
          <IconButton
            icon={IconGlyph.Info}
            tooltip={toggleTitle}
            toggled={view.showDetails}
            onClick={this.toggleDetails}
          />
        </Toolbar>
        <Label className="identityLine" caption={identityText(selected)} />
        <ConnectionDetails
          backend={backend}
          row={selected}
          reading={rows ?? []}
          showDetails={view.showDetails}
          selectedTab={view.selectedTab}
          actions={{ jump: this.jumpTo, openSql: (text, caption) => void openSql(text, caption) }}
          onSelectTab={(selectedTab) => this.change({ selectedTab })}
          onShowMore={this.toggleDetails}
        />
      </div>
    );
  }

  private change(part: Partial<RememberedConnections>): void {
    this.setState(({ view }) => ({ view: { ...view, ...part } }));
  }

  private readonly keepWidth = (field: string, width: number): void =>
    this.change({ columnWidths: { ...this.state.view.columnWidths, [field]: width } });

  private readonly toggleDetails = (): void =>
    this.change({ showDetails: !this.state.view.showDetails });

  private readonly select = (row: ThreadRow): void => {
    const thread = textOf(row.THREAD_ID);
    const { history, selectedThread } = this.state.view;
    // The grid selects anew after each reading.
    if (thread === selectedThread) return;
    const from = textOf(this.selected?.PROCESSLIST_ID);
    this.change({
      selectedThread: thread,
      enteredId: undefined,
      history: visit(history, from, textOf(row.PROCESSLIST_ID)),
    });
  };

  private readonly jumpTo = (id: string, kind: IdKind): (() => void) | undefined => {
    const target = jumpTarget(this.state.rows ?? [], id, kind, this.selected);
    return target && (() => this.select(target));
  };

  private readonly selectEnteredId = (): void => {
    const { rows = [], view } = this.state;
    const row = findRow(rows, view.enteredId?.trim(), "connection");
    if (row && row !== this.selected) this.select(row);
    else if (row) this.change({ enteredId: undefined });
  };

  private startReading(): void {
    this.reading?.end();
    this.reading = poll(this.state.refreshRate, this.read);
  }

  /** What has failed is told by the page. */
  private readonly refresh = (): void => {
    this.reading?.now().catch(() => {});
  };

  private readonly read = async (signal: AbortSignal, isRepeated: boolean): Promise<void> => {
    const { backend } = this.props;
    try {
      // Who did not sign in is asked again when he wants the list.
      if (isRepeated && !backend.hasSession) throw new Error("The connection is closed.");
      if (!(await backend.isPerformanceSchemaAvailable())) return;
      const [counters, rows] = await Promise.all([
        readCounters(backend),
        queryRecords<ThreadRow>(backend, listQuery(this.state.view)),
      ]);
      if (!signal.aborted) {
        this.setState({ counters, rows, updatedAt: new Date(), isOutdated: false });
      }
    } catch (error) {
      if (signal.aborted) return;
      if (!isRepeated) {
        void ui.showErrorMessage(`Cannot load performance schema: ${errorText(error)}`);
      }
      this.setState({ isOutdated: true });
    }
  };
}

function renderCounters(counters: Counters | undefined): ReactNode {
  const figure = (label: string, value: number | undefined, tooltip?: string) => (
    <Figure label={label} value={value?.toLocaleString() ?? "—"} tooltip={tooltip} />
  );
  return (
    <section className="figureGroups" aria-label="Connection status overview">
      <FigureGroup caption="Connections">
        {figure("Connected", counters?.connected)}
        {figure("Limit", counters?.limit)}
        {figure("Max. Seen", counters?.mostSeen)}
      </FigureGroup>
      <FigureGroup caption="Failures">
        {figure(
          "Errors",
          counters?.errors,
          "Connection errors reported by the server, excluding limit rejections.",
        )}
        {figure(
          "Aborted Clients",
          counters?.abortedClients,
          "Established clients that disconnected without closing cleanly.",
        )}
        {figure(
          "Aborted Connects",
          counters?.abortedConnects,
          "Connection attempts that failed before they were established.",
        )}
        {figure(
          "Rejected",
          counters?.rejected,
          "Connections refused because the server connection limit was reached.",
        )}
      </FigureGroup>
      {counters?.threadPool && (
        <FigureGroup caption="Thread Pool">
          <Figure label="Status" value="Enabled" />
          {figure("Groups", counters.threadPool.groups)}
          {figure("Running", counters.threadPool.running)}
        </FigureGroup>
      )}
    </section>
  );
}
