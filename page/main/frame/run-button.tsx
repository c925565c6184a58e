import { Component, type KeyboardEvent, type MouseEvent, type ReactNode } from "react";
import { commandMenu } from "../../app/commands/command-menu";
import { type Command, runCommand } from "../../app/commands/commands";
import { ComponentPlacement } from "../../base";
import { Assets, Icon, IconGlyph, SplitButton } from "../../controls";
import {
  execute,
  runMenu,
  runStateOf,
  runTooltip,
  stop,
  stopMenu,
} from "../documents/commands/run-commands";
import type { Workplace } from "../documents/workplace";

/** In milliseconds. Sooner nobody has seen that another button stands there. */
const timeToSee = 250;

/** Runs the document on the screen. While something runs, Stop stands in its place. */
export class RunButton extends Component<{ workplace: Workplace }> {
  private hasStop = false;
  private changedAt = Number.NEGATIVE_INFINITY;

  override componentDidUpdate(): void {
    const { hasStop } = this;
    this.hasStop = this.offersStop;
    if (this.hasStop !== hasStop) this.changedAt = performance.now();
  }

  override render(): ReactNode {
    const { workplace } = this.props;
    const { canExecute, isStopping } = runStateOf(workplace);
    const placement = ComponentPlacement.BottomCenter;
    if (this.offersStop) {
      return (
        <SplitButton
          id="desktopTitlebarRunButton"
          className="desktopWorkspaceRunSplitButton desktopWorkspaceRunStopButton"
          disabled={isStopping}
          data-tooltip={
            isStopping ? "Stopping execution..." : "Stop execution of the current statement/script"
          }
          menu={commandMenu(stopMenu, workplace, { id: "desktopTitlebarStopMenu", placement })}
          onClick={(event) => this.press(event, stop)}
        >
          <Icon src={IconGlyph.DebugStop} />
          Stop
        </SplitButton>
      );
    }
    const menu = runMenu(workplace);
    return (
      <SplitButton
        id="desktopTitlebarRunButton"
        className={`desktopWorkspaceRunSplitButton ${menu.length === 0 ? "withoutMenu" : ""}`}
        isDefault
        disabled={!canExecute}
        data-tooltip={runTooltip(workplace)}
        menu={commandMenu(menu, workplace, { id: "desktopTitlebarRunMenu", placement })}
        // A double click means one run.
        onClick={(event) => event.detail > 1 || this.press(event, execute)}
      >
        <Icon src={Assets.toolbar.executeIcon} />
        Run
      </SplitButton>
    );
  }

  private get offersStop(): boolean {
    const { canStop, isStopping } = runStateOf(this.props.workplace);
    return canStop || isStopping;
  }

  /** Whoever presses just as Run and Stop change places means the one that stood there. */
  private press({ timeStamp }: MouseEvent | KeyboardEvent, command: Command<Workplace>): void {
    if (timeStamp - this.changedAt > timeToSee) void runCommand(command, this.props.workplace);
  }
}
