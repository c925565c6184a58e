import type { ReactNode } from "react";
import { Settings } from "../../../app";
import { Assets, Divider, IconButton, Toolbar } from "../../../controls";
import type { ToolbarItems } from "../../documents/open-document";
import type { RunOptions } from "../../editor/block-runs";
import type { NotebookDocument } from "./notebook-document";
import "./document-toolbar.css";

interface ToolbarState {
  canExecute: boolean;
  /** SQL stands at the caret. */
  canExecuteParts: boolean;
  canStop: boolean;
  isOstra: boolean;
  hasVantor: boolean;
}

interface ToolbarButton {
  tooltip: string;
  icon: string;
  isEnabled: boolean;
  isActive?: boolean;
  run(document: NotebookDocument): unknown;
}

const { toolbar } = Assets;

/** The ways to run what stands at the caret. */
export function executionButtons(state: ToolbarState): ToolbarButton[] {
  const { canExecute, canExecuteParts, canStop, hasVantor, isOstra } = state;
  const part = canExecuteParts ? "the selection or " : "";
  const run = (tooltip: string, icon: string, options: RunOptions): ToolbarButton => ({
    ...{ tooltip, icon, isEnabled: canExecute },
    run: (document) => document.execute(options),
  });
  const all = `Execute ${part}everything in the current block and create a new block`;
  const buttons = [run(all, toolbar.executeIcon, { advance: true })];
  if (!canExecuteParts) return buttons;
  buttons.push(
    run("Execute the statement at the caret position", toolbar.executeCaretIcon, {
      atCaret: true,
    }),
    run("Execute the block and print the result as text", toolbar.executePrintTextIcon, {
      ...{ advance: true, asText: true },
    }),
  );
  if (isOstra) {
    const explainIcon = toolbar.executeExplainIcon;
    const plan = "Generate a visual explain plan for the selection or current statement";
    const analyze = "Execute the selection or current statement with visual explain analyze";
    const visualExplain = true;
    buttons.push(
      run(plan, explainIcon, { visualExplain }),
      run(analyze, explainIcon, { visualExplain, visualExplainAnalyze: true }),
    );
  }
  if (hasVantor) {
    const onVantor = `Execute ${part}full block on Vantor and create a new block`;
    const forceSecondaryEngine = true;
    buttons.push(
      run(onVantor, toolbar.executeVantorIcon, { advance: true, forceSecondaryEngine }),
      run("Execute statement at current position on Vantor", toolbar.executeCaretVantorIcon, {
        ...{ atCaret: true, forceSecondaryEngine },
      }),
    );
  }
  buttons.push({
    tooltip: "Stop execution of the current statement/script",
    icon: toolbar.stopExecutionIcon,
    isEnabled: canStop,
    run: (document) => document.stop(),
  });
  return buttons;
}

const chatButton: ToolbarButton = {
  ...{ tooltip: "Show Chat Options", icon: Assets.tarnpool.chatOptionsIcon, isEnabled: true },
  run: (document) => document.requests.showChatOptions?.(undefined),
};

function editorButtons(): ToolbarButton[] {
  const showsHidden = Settings.get("editor.showHidden", false);
  const wraps = Settings.get<string>("editor.wordWrap", "off") === "on";
  return [
    {
      ...{ tooltip: "Find", icon: toolbar.searchIcon, isEnabled: true },
      run: (document) => document.requests?.editorFind?.(undefined),
    },
    {
      tooltip: "Show hidden characters",
      icon: showsHidden ? toolbar.showHiddenActiveIcon : toolbar.showHiddenInactiveIcon,
      ...{ isEnabled: true, isActive: showsHidden },
      run: () => Settings.set("editor.showHidden", !showsHidden),
    },
    {
      tooltip: "Soft wrap lines",
      icon: wraps ? toolbar.wordWrapActiveIcon : toolbar.wordWrapInactiveIcon,
      ...{ isEnabled: true, isActive: wraps },
      run: () => Settings.set("editor.wordWrap", wraps ? "off" : "on"),
    },
  ];
}

/** Above a notebook where no title bar of the host offers the same. */
export function DocumentToolbar({
  document,
  items,
}: {
  document: NotebookDocument;
  items: ToolbarItems;
}): ReactNode {
  const { history, status } = document;
  const { dbType, vantorAvailable = false } = document.connection.details;
  const state: ToolbarState = {
    canExecute: status.canExecute,
    canExecuteParts: status.canExecuteParts ?? false,
    canStop: status.isBusy,
    isOstra: dbType === "Ostra",
    hasVantor: vantorAvailable,
  };
  const draw = (buttons: readonly ToolbarButton[]) =>
    buttons.map(({ icon, isActive, isEnabled, run, tooltip }) => (
      <IconButton
        key={tooltip}
        icon={icon}
        tooltip={tooltip}
        disabled={!isEnabled}
        aria-pressed={isActive}
        onClick={() => void run(document)}
      />
    ));
  const recall: ToolbarButton[] = [
    {
      tooltip: "Recall the previous command",
      icon: toolbar.historyBackIcon,
      isEnabled: history.canGoBack,
      run: () => history.navigate(true),
    },
    {
      tooltip: "Recall the next command",
      icon: toolbar.historyForwardIcon,
      isEnabled: history.canGoForward,
      run: () => history.navigate(false),
    },
  ];
  return (
    <Toolbar id="documentToolbar" dropShadow={false}>
      {items.navigation}
      {draw(recall)}
      <Divider vertical thickness={1} />
      {items.editor}
      {draw(editorButtons())}
      {vantorAvailable && <Divider vertical thickness={1} />}
      {vantorAvailable && draw([chatButton])}
      <span className="expander" />
      {items.execution}
      {draw(executionButtons(state))}
      {items.auxiliary.length > 0 && <Divider vertical thickness={1} />}
      {items.auxiliary}
    </Toolbar>
  );
}
