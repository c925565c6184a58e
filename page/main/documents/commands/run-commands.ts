import { EntityType, Settings } from "../../../app";
import type { Command } from "../../../app/commands/commands";
import { isMac } from "../../../base/platform";
import { Assets, IconGlyph } from "../../../controls";
import type { RunOptions } from "../../editor/block-runs";
import type { Workplace } from "../workplace";
import { type RunState, runState } from "./run-state";

type RunCommand = Command<Workplace>;

const { toolbar } = Assets;

export function runStateOf({ page, stopping, tab }: Workplace): RunState {
  return runState(tab, page, stopping.isStopping(tab));
}

function run(
  id: string,
  title: string,
  icon: string,
  isEnabled: (state: RunState) => boolean,
  options?: RunOptions,
  accelerator?: string,
): RunCommand {
  return {
    id,
    title,
    icon,
    accelerator,
    isEnabled: (workplace) => isEnabled(runStateOf(workplace)),
    run: (workplace) => workplace.tab?.document.execute?.(options),
  };
}

const canRun = ({ canExecute }: RunState) => canExecute;
const canRunParts = (state: RunState) => state.canExecute && state.canExecuteParts;
const canExplain = (state: RunState) => state.canExplain;

export const execute = run(
  "run.execute",
  "Execute",
  toolbar.executeIcon,
  canRun,
  undefined,
  "CmdOrCtrl+Enter",
);
const executeCurrent = run(
  "run.executeCurrent",
  "Execute One",
  toolbar.executeCaretIcon,
  canRunParts,
  { atCaret: true },
  "Shift+CmdOrCtrl+Enter",
);
const executeAsText = run(
  "run.executeAsText",
  "Execute with Results as Text",
  toolbar.executePrintTextIcon,
  canRunParts,
  { advance: true, asText: true },
  "Alt+Enter",
);
const explainIcon = toolbar.executeExplainIcon;
const atCaretAsText = { atCaret: true, asText: true };
const explain = [
  run("run.explain", "Explain", explainIcon, canExplain, { ...atCaretAsText, explain: true }),
  run("run.explainAnalyze", "Explain Analyze", explainIcon, canExplain, {
    ...atCaretAsText,
    explainAnalyze: true,
  }),
  run("run.visualExplain", "Visual Explain", explainIcon, canExplain, { visualExplain: true }),
  run("run.visualExplainAnalyze", "Visual Explain Analyze", explainIcon, canExplain, {
    visualExplain: true,
    visualExplainAnalyze: true,
  }),
];
const onVantor = [
  run("run.executeVantor", "Run on Vantor", toolbar.executeVantorIcon, canRunParts, {
    advance: true,
    forceSecondaryEngine: true,
  }),
  run(
    "run.executeCurrentVantor",
    "Run Current on Vantor",
    toolbar.executeCaretVantorIcon,
    canRunParts,
    {
      atCaret: true,
      forceSecondaryEngine: true,
    },
  ),
];

export const stop: RunCommand = {
  id: "run.stop",
  title: "Stop",
  icon: IconGlyph.DebugStop,
  accelerator: isMac ? "Cmd+." : undefined,
  isEnabled: (workplace) => runStateOf(workplace).canStop,
  run: ({ stopping, tab }) => tab && stopping.stop(tab),
};

export const runCommands: readonly RunCommand[] = [
  execute,
  executeCurrent,
  executeAsText,
  ...explain,
  stop,
  {
    id: "run.stopOnError",
    title: "Stop on Error",
    isEnabled: (workplace) => runStateOf(workplace).canExecuteParts,
    isChecked: () => Settings.get("editor.stopOnErrors", true),
    run: () => Settings.set("editor.stopOnErrors", !Settings.get("editor.stopOnErrors", true)),
  },
  {
    id: "run.autoCommit",
    title: "Auto-commit",
    isEnabled: (workplace) =>
      runStateOf(workplace).canExecuteParts && toggleAutoCommitOf(workplace) !== undefined,
    isChecked: ({ page }) => page?.work.autoCommit ?? true,
    run: (workplace) => toggleAutoCommitOf(workplace)?.(undefined),
  },
];

function toggleAutoCommitOf({ tab }: Workplace) {
  return tab?.document.requests?.editorToggleAutoCommit;
}

const parts = [
  { ...execute, title: "Run Script" },
  { ...executeCurrent, title: "Run Current Statement" },
  { ...executeAsText, title: "Run (Results as Text)" },
];

/** The other ways to run, behind the Run button. Languages other than SQL have none. */
export function runMenu(workplace: Workplace): Array<RunCommand | "-"> {
  const { canExecuteParts, canExplain: hasExplain } = runStateOf(workplace);
  const hasVantor = canExecuteParts && workplace.page?.connection.details.vantorAvailable === true;
  return [
    ...(canExecuteParts ? parts : []),
    ...(hasExplain ? ["-" as const, ...explain] : []),
    ...(hasVantor ? onVantor : []),
  ];
}

/** The other ways to stop, behind the Stop button. */
export const stopMenu: readonly RunCommand[] = [
  { ...stop, id: "run.killQuery", title: "Kill Query", accelerator: undefined },
  {
    id: "run.killSession",
    title: "Kill Session",
    icon: IconGlyph.DebugDisconnect,
    isEnabled: (workplace) => runStateOf(workplace).canStop && workplace.page !== undefined,
    run: ({ page, stopping, tab }) => page && tab && stopping.killSession(tab, page),
  },
];

/** What Run does with the document on the screen. */
export function runTooltip(workplace: Workplace): string {
  if (workplace.tab?.entry.type !== EntityType.Notebook) return "Execute full script";
  const part = runStateOf(workplace).canExecuteParts ? "the selection or " : "";
  return `Execute ${part}everything in the current block and create a new block`;
}
