import { Component, createRef, type ReactNode } from "react";
import { createPortal } from "react-dom";
import { type Command, commandButtons } from "../../app/commands/commands";
import { CheckState, errorText, Lifetime, SelectionType, ui } from "../../base";
import {
  Accordion,
  Assets,
  Button,
  type CellComponent,
  Checkbox,
  cellElement,
  cellIcon,
  Divider,
  Icon,
  IconButton,
  IconGlyph,
  Label,
  Orientation,
  SplitContainer,
  Tabview,
  type TabviewPage,
  Toolbar,
  TreeGrid,
} from "../../controls";
import { MessageScheduler, requisitions, ShellInterface } from "../../messaging";
import { codeWithoutSecrets } from "../../messaging/secrets";
import { CodeEditor } from "../editor/code-editor";
import { createEditorState, disposeEditorState, type EditorState } from "../editor/editor-model";
import { monaco } from "../editor/monaco";
import type { DebuggerProperties } from "../feature";
import { debuggerDeclarations } from "./declarations";
import { CommunicationDebuggerEnvironment } from "./script-environment";
import { referencedScripts, runScript } from "./script-runs";
import { type ScriptNode, scriptTree } from "./script-tree";
import { type EntryStyle, shownJson, type TranscriptEntry, transcriptOf } from "./transcript";
import "./communication-debugger.css";

interface ScriptTab {
  id: string;
  name: string;
  /** Of a script of the backend; the console has none. */
  path?: string;
  state: EditorState;
}

interface CommunicationDebuggerState {
  scripts: ScriptNode[];
  tabs: ScriptTab[];
  activeTab: string;
  /** Where the page has made room, once that is drawn. */
  places: Array<Element | null>;
}

const consoleId = "interactiveTab";
const library = [{ code: debuggerDeclarations, path: "debugger" }];

const editorFor = (text: string, tabId: string) =>
  createEditorState(text, "javascript", { tabId: `debugger.${tabId}` });

const styles: Partial<Record<EntryStyle, { className: string; marginClassName: string }>> = {
  command: { className: "debuggerCommandOutput", marginClassName: "debuggerCommandMargin" },
  error: { className: "debuggerErrorOutput", marginClassName: "debuggerErrorMargin" },
};

/** Shows the traffic between page and backend, and sends requests that developers have written. */
export class CommunicationDebugger extends Component<
  DebuggerProperties,
  CommunicationDebuggerState
> {
  override state: CommunicationDebuggerState = {
    scripts: [],
    tabs: [{ id: consoleId, name: "INPUT CONSOLE", state: editorFor("", consoleId) }],
    activeTab: consoleId,
    places: [],
  };

  /** It reads like a script, but nobody has to mend it. */
  private readonly output = createEditorState("", "javascript", {
    tabId: "debugger.output",
    checkScript: undefined,
  });
  private readonly outputRef = createRef<CodeEditor>();
  /** What the output does not hold yet. */
  private printed: TranscriptEntry[] = [];
  private writing?: ReturnType<typeof setTimeout>;
  /** Each writing moves all lines that are there, so the next one waits longer than it took, up to a second. */
  private pause = 0;
  private readonly lifetime = new Lifetime();
  /** Texts of the backend's scripts by path, read once. */
  private readonly scriptContent = new Map<string, string>();
  private readonly environment = new CommunicationDebuggerEnvironment(this.scriptContent, (text) =>
    this.print(`${text}\n`),
  );

  override componentDidMount(): void {
    const scheduler = MessageScheduler.get;
    scheduler.traceEnabled = false;
    this.lifetime.own(
      requisitions.registerAll({
        socketStateChanged: async (isConnected) => {
          this.print(`ws.isConnected = ${isConnected};\n`);
          return false;
        },
        webSessionStarted: async () => {
          void this.loadScripts();
          return false;
        },
        debugger: (record) => {
          if ("response" in record) {
            this.environment.lastResponse = record.response as Record<string, unknown>;
          }
          const { style, text } = transcriptOf(record);
          this.print(text, style);
          return true;
        },
      }),
      () => {
        scheduler.traceEnabled = false;
        clearTimeout(this.writing);
        for (const { state } of this.state.tabs) disposeEditorState(state);
        disposeEditorState(this.output);
      },
    );
    this.findPlaces();
    if (scheduler.isConnected) void this.loadScripts();
  }

  override componentDidUpdate(): void {
    this.findPlaces();
    this.writeSoon();
  }

  override componentWillUnmount(): void {
    this.lifetime.end();
  }

  override render(): ReactNode {
    const [content, sideBar] = this.state.places;
    if (!this.props.contentPortalTargetId) {
      return (
        <SplitContainer
          orientation={Orientation.LeftToRight}
          panes={[
            {
              id: "scriptTree",
              minSize: 100,
              initialSize: 250,
              resizable: true,
              content: this.renderScripts(),
            },
            { id: "debuggerContent", minSize: 200, stretch: true, content: this.renderContent() },
          ]}
        />
      );
    }
    return (
      <>
        {content && createPortal(this.renderContent(), content)}
        {sideBar && createPortal(this.renderScripts(), sideBar)}
      </>
    );
  }

  /** The places come and go as the user goes from one workspace to another. */
  private findPlaces(): void {
    const { contentPortalTargetId = "", sidebarPortalTargetId = "" } = this.props;
    const places = [contentPortalTargetId, sidebarPortalTargetId].map((id) =>
      document.getElementById(id),
    );
    if (places.some((place, index) => place !== (this.state.places[index] ?? null))) {
      this.setState({ places });
    }
  }

  private renderScripts(): ReactNode {
    const reload = { command: "refreshScriptList", title: "Reload the scripts" };
    return (
      <Accordion
        onSectionAction={() => void this.loadScripts()}
        sections={[
          {
            id: "scriptSection",
            caption: "SCRIPTS",
            expanded: true,
            stretch: true,
            actions: [
              { icon: IconGlyph.Refresh, command: { ...reload, tooltip: "Reload the scripts" } },
            ],
            content: (
              <TreeGrid
                aria-label="Scripts"
                tableData={this.state.scripts}
                columns={[
                  {
                    field: "name",
                    title: "",
                    formatter: drawScript,
                    cellDblClick: (_event, cell) => void this.openScript(cell),
                  },
                ]}
                isRowExpanded={() => true}
                onRowExpanded={(row) => row.reformat()}
                onRowCollapsed={(row) => row.reformat()}
                options={{
                  treeColumn: "name",
                  selectionType: SelectionType.Single,
                  showHeader: false,
                  layout: "fitColumns",
                  rowHeight: 22,
                }}
              />
            ),
          },
        ]}
      />
    );
  }

  private renderContent(): ReactNode {
    const { activeTab, tabs } = this.state;
    return (
      <SplitContainer
        className="communicationDebugger"
        orientation={Orientation.TopDown}
        panes={[
          {
            id: "output",
            minSize: 100,
            stretch: true,
            resizable: true,
            content: this.renderOutput(),
          },
          {
            id: "inputArea",
            minSize: 100,
            initialSize: 400,
            content: (
              <Tabview
                stretchTabs={false}
                canReorderTabs={false}
                selectedId={activeTab}
                pages={tabs.map((tab) => this.describeTab(tab))}
                closeTabs={async (ids) => this.closeTabs(ids)}
                onSelectTab={(id) => this.setState({ activeTab: id })}
              />
            ),
          },
        ]}
      />
    );
  }

  private renderOutput(): ReactNode {
    const scheduler = MessageScheduler.get;
    const { toggleDisplayMode } = this.props;
    return (
      <div className="debuggerPane">
        <Toolbar dropShadow={false}>
          <Icon
            src={IconGlyph.ListSelection}
            data-tooltip="Messages from shell backend and validation"
          />
          <Label caption="Message" />
          <Divider vertical thickness={1} />
          <Label caption="Tools:" style={{ marginRight: 4 }} />
          <Checkbox
            caption="Enable Trace"
            data-tooltip="Enables logging all traffic"
            checkState={scheduler.traceEnabled ? CheckState.Checked : CheckState.Unchecked}
            onChange={(checkState) => {
              scheduler.traceEnabled = checkState === CheckState.Checked;
              this.forceUpdate();
            }}
          />
          {commandButtons([clearOutput], this)}
          {toggleDisplayMode && (
            <>
              <span className="expander" />
              <IconButton
                icon={IconGlyph.ChromeRestore}
                tooltip="Toggle maximized/embedded mode"
                onClick={() => toggleDisplayMode()}
              />
            </>
          )}
        </Toolbar>
        <CodeEditor
          ref={this.outputRef}
          savedState={this.output}
          readonly
          allowSoftWrap
          lineNumbers="off"
          lineDecorationsWidth={10}
        />
      </div>
    );
  }

  private describeTab(tab: ScriptTab): TabviewPage {
    const { id, name, path, state } = tab;
    const run = () => this.run(state);
    return {
      id,
      caption: name,
      tooltip: path ?? "REPL tab",
      canClose: path !== undefined,
      auxiliary: path ? (
        <Button
          className="closeButton"
          round
          tabIndex={-1}
          aria-label={`Close ${name}`}
          onClick={(event) => {
            event.stopPropagation();
            this.closeTabs([id]);
          }}
        >
          <Icon src={Assets.misc.close2Icon} />
        </Button>
      ) : undefined,
      content: (
        <div className="debuggerPane">
          <Toolbar dropShadow={false}>
            {commandButtons(
              [{ id: "executeScript", title: "Execute Script", icon: IconGlyph.SymbolEvent, run }],
              undefined,
            )}
            {!path && commandButtons([clearScript], state)}
            <span className="expander" />
            {commandButtons(connectionCommands, this)}
          </Toolbar>
          <CodeEditor
            savedState={state}
            readonly={path !== undefined}
            autoFocus
            lineDecorationsWidth={10}
            extraLibs={library}
            onScriptExecution={run}
          />
        </div>
      ),
    };
  }

  connect(): void {
    if (MessageScheduler.get.isConnected) {
      this.print("/* ERROR: You are already connected */\n\n", "error");
    } else {
      // What fails is told by the scheduler.
      MessageScheduler.get.connect().catch(() => {});
    }
  }

  disconnect(): void {
    if (MessageScheduler.get.isConnected) MessageScheduler.get.disconnect();
    else this.print("/* ERROR: There's no connection open */\n\n", "error");
  }

  clearContext(): void {
    this.environment.clearState();
  }

  clearOutput(): void {
    this.printed = [];
    this.pause = 0;
    this.output.model.setValue("");
  }

  private print(text: string, style: EntryStyle = "plain"): void {
    this.printed.push({ text, style });
    this.writeSoon();
  }

  /** Nobody reads the output while another workspace is shown: it is written when they come back. */
  private writeSoon(): void {
    if (this.printed.length === 0 || !this.outputRef.current) return;
    this.writing ??= setTimeout(() => {
      this.writing = undefined;
      const start = performance.now();
      this.write();
      this.pause = Math.min(1000, 10 * (performance.now() - start));
    }, this.pause);
  }

  private write(): void {
    const { model } = this.output;
    const entries = this.printed;
    this.printed = [];
    let line = model.getLineCount();
    const column = model.getLineMaxColumn(line);
    const range = new monaco.Range(line, column, line, column);
    const text = entries.map((entry) => `${entry.text}\n`).join("");
    const marked = entries.flatMap((entry) => {
      const first = line;
      const last = first + entry.text.split(/\r\n|\r|\n/).length - 1;
      line = last + 1;
      const marks = styles[entry.style];
      const lines = new monaco.Range(first, 1, last, 1);
      return marks ? [{ range: lines, options: { isWholeLine: true, ...marks } }] : [];
    });
    model.applyEdits([{ range, text }]);
    model.deltaDecorations([], marked);
    this.outputRef.current?.backend?.revealLine(model.getLineCount());
  }

  private async loadScripts(): Promise<void> {
    try {
      const paths = await ShellInterface.core.getDebuggerScriptNames();
      this.setState({ scripts: scriptTree(paths) });
    } catch (error) {
      void ui.showErrorMessage(`Loading Debugger Scripts: , ${errorText(error)}`);
    }
  }

  private async loadScript(path: string): Promise<string> {
    const known = this.scriptContent.get(path);
    if (known !== undefined) return known;
    const text = await ShellInterface.core.getDebuggerScriptContent(path);
    this.scriptContent.set(path, text);
    return text;
  }

  private async openScript(cell: CellComponent): Promise<void> {
    const { fullPath, name } = cell.getData() as ScriptNode;
    if (!fullPath) return;
    // Scripts in different folders can have the same name.
    if (!this.state.tabs.some(({ id }) => id === fullPath)) {
      try {
        const tab = {
          id: fullPath,
          name,
          path: fullPath,
          state: editorFor(await this.loadScript(fullPath), fullPath),
        };
        this.setState(({ tabs }) => ({ tabs: [...tabs, tab] }));
      } catch (error) {
        void ui.showErrorMessage(`Internal Error ${errorText(error)}`);
        return;
      }
    }
    this.setState({ activeTab: fullPath });
  }

  private closeTabs(ids: readonly string[]): void {
    const { activeTab, tabs } = this.state;
    const closed = tabs.filter(({ id, path }) => path && ids.includes(id));
    const left = tabs.filter((tab) => !closed.includes(tab));
    const isOpen = left.some(({ id }) => id === activeTab);
    this.setState({ tabs: left, activeTab: isOpen ? activeTab : left[left.length - 1].id }, () => {
      for (const { state } of closed) disposeEditorState(state);
    });
  }

  private async run({ model }: EditorState): Promise<void> {
    const code = model.getValue();
    try {
      await this.loadReferenced(code, new Set());
    } catch {
      return;
    }
    this.print(`${codeWithoutSecrets(code)}\n`, "command");
    try {
      await runScript(code, this.environment);
    } catch (error) {
      const text = Object(error).message ? errorText(error) : shownJson(error);
      this.print(`/* ERROR: ${text} */\n`, "error");
    }
  }

  /** Scripts that run others find them read. */
  private async loadReferenced(code: string, seen: Set<string>): Promise<void> {
    for (const path of referencedScripts(code)) {
      if (seen.has(path)) continue;
      seen.add(path);
      await this.loadReferenced(await this.loadScript(path), seen);
    }
  }
}

function drawScript(cell: CellComponent): HTMLElement {
  const { fullPath, name } = cell.getData() as ScriptNode;
  const folder = cell.getRow().isTreeExpanded() ? IconGlyph.FolderOpened : IconGlyph.Folder;
  return cellElement("cellContent", cellIcon(fullPath ? IconGlyph.FileCode : folder), name);
}

const clearOutput: Command<CommunicationDebugger> = {
  id: "clearOutput",
  title: "Clear Output",
  icon: IconGlyph.ClearAll,
  run: (window) => window.clearOutput(),
};

const clearScript: Command<EditorState> = {
  id: "clearScript",
  title: "Clear Script",
  icon: IconGlyph.ClearAll,
  run: ({ model }) => model.setValue(""),
};

const connectionCommands: ReadonlyArray<Command<CommunicationDebugger>> = [
  {
    id: "connect",
    title: "Connect",
    icon: Assets.misc.connectedIcon,
    run: (window) => window.connect(),
  },
  {
    id: "disconnect",
    title: "Disconnect",
    icon: Assets.misc.disconnectedIcon,
    run: (window) => window.disconnect(),
  },
  {
    id: "clearContext",
    title: "Clear Context",
    icon: IconGlyph.Debug,
    run: (window) => window.clearContext(),
  },
];
