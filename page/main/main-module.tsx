import { createRef, type ReactNode } from "react";
import { AboutBox, onDemand, ProfileState } from "../app";
import { type Command, hostCommands } from "../app/commands/commands";
import { appParameters, isDesktopHost, RunMode, StatusBarAlignment, ui } from "../base";
import {
  ComponentBase,
  type ComponentProperties,
  Container,
  Dialog,
  Orientation,
  SplitContainer,
  StatusBar,
} from "../controls";
import { desktopCommandRegistry, requisitions, webSession } from "../messaging";
import type { Feature } from "./feature";
import { DocumentModule } from "./frame/document-module";
import "./main-module.css";

declare module "../messaging/hub-events" {
  interface HubEvents {
    applicationDidStart: undefined;
    showAbout: undefined;
    showPreferences: undefined;
  }
}

const SettingsEditor = onDemand(
  async () => (await import("../app/settings/settings-editor")).SettingsEditor,
  { part: "The preferences" },
);

/** For styles that differ between the desktop host and a browser. */
const desktopLayout = "desktopWorkspaceLayout";

interface MainModuleProperties extends ComponentProperties {
  features: readonly Feature[];
}

interface MainModuleState {
  aboutVisible: boolean;
  /** A pane below the pages. Once opened it stays, closed, with all that it knows. */
  debugger: "none" | "closed" | "embedded" | "maximized";
}

/** The module of the main window, with the dialogs that belong to the whole application. */
export class MainModule extends ComponentBase<MainModuleProperties, MainModuleState> {
  override state: MainModuleState = { aboutVisible: false, debugger: "none" };

  private readonly aboutBoxRef = createRef<AboutBox>();
  private readonly settingsDialogRef = createRef<Dialog>();
  private readonly debugger = this.props.features.find((each) => each.debugger)?.debugger;
  /** Above the debugger. */
  private pagesHeight = 500;

  override componentDidMount(): void {
    const { showAbout, showPreferences, statusBarButtonClick } = this;
    this.lifetime.own(
      requisitions.registerAll({ showAbout, showPreferences, statusBarButtonClick }),
      desktopCommandRegistry.registerProvider(hostCommands(this.commands, () => {})),
    );
    if (isDesktopHost()) {
      const frames = [document.body, document.getElementById("root")];
      for (const frame of frames) frame?.classList.add(desktopLayout);
      this.lifetime.own(() => {
        for (const frame of frames) frame?.classList.remove(desktopLayout);
      });
    }
    if (!appParameters.hideStatusBar) {
      this.addStatusItem("$(gear)", "Toggle Preferences", "application:togglePreferences");
      this.addStatusItem("$(info)", "Show About", "application:toggleAbout");
      if (this.canDebug) {
        const tooltip = "Toggle Communication Debugger";
        this.addStatusItem("$(debug)", tooltip, "application:toggleDebugger", 8);
      }
    }
    void requisitions.execute("applicationDidStart");
    requisitions.executeRemote("applicationDidStart");
  }

  override render(): ReactNode {
    return (
      <Container className="applicationHost" orientation={Orientation.TopDown}>
        {this.renderPages()}
        {this.state.aboutVisible && <AboutBox ref={this.aboutBoxRef} onClose={this.closeAbout} />}
        <Dialog
          ref={this.settingsDialogRef}
          id="settingsDialog"
          className="settingsDialog"
          caption="Preferences"
          content={<SettingsEditor onBack={() => this.settingsDialogRef.current?.close(false)} />}
        />
      </Container>
    );
  }

  private renderPages(): ReactNode {
    const pages = <DocumentModule features={this.props.features} />;
    const { debugger: mode } = this.state;
    const Debugger = this.debugger;
    if (!this.canDebug || !Debugger) return pages;
    const isEmbedded = mode === "embedded";
    const isMaximized = mode === "maximized";
    return (
      <SplitContainer
        id="appHostSplitter"
        orientation={Orientation.TopDown}
        onPaneResized={([{ currentSize }]) => {
          if (isEmbedded) this.pagesHeight = currentSize;
        }}
        panes={[
          {
            id: "appHostPane",
            minSize: isMaximized ? 0 : 200,
            initialSize: isMaximized ? 0 : isEmbedded ? this.pagesHeight : undefined,
            resizable: isEmbedded,
            stretch: !isEmbedded && !isMaximized,
            content: pages,
          },
          ...(mode === "none"
            ? []
            : [
                {
                  id: "debuggerPane",
                  minSize: isEmbedded ? 200 : 0,
                  initialSize: mode === "closed" ? 0 : undefined,
                  stretch: mode !== "closed",
                  content: <Debugger toggleDisplayMode={this.toggleDebuggerSize} />,
                },
              ]),
        ]}
      />
    );
  }

  /** The desktop host has a workspace for it. */
  private get canDebug(): boolean {
    return !isDesktopHost() && webSession.runMode === RunMode.LocalUser;
  }

  private readonly toggleDebuggerSize = (): void =>
    this.setState(({ debugger: mode }) => ({
      debugger: mode === "maximized" ? "embedded" : "maximized",
    }));

  private toggleDebugger(): void {
    this.settingsDialogRef.current?.close(false);
    this.setState(({ debugger: mode }) => ({
      aboutVisible: false,
      debugger: mode === "none" || mode === "closed" ? "maximized" : "closed",
    }));
  }

  private showAbout = async (): Promise<boolean> => {
    this.settingsDialogRef.current?.close(false);
    await this.setStatePromise({ ...this.state, aboutVisible: true });
    this.aboutBoxRef.current?.show();
    return true;
  };

  private closeAbout = (): void => this.setState({ aboutVisible: false });

  private showPreferences = async (): Promise<boolean> => {
    this.closeAbout();
    this.settingsDialogRef.current?.open();
    return true;
  };

  private statusBarButtonClick = async ({ type }: { type: string }): Promise<boolean> => {
    switch (type) {
      case "application:toggleAbout":
        if (this.state.aboutVisible) this.closeAbout();
        else await this.showAbout();
        return true;
      case "application:togglePreferences":
        if (this.settingsDialogRef.current?.isOpen) this.settingsDialogRef.current.close(false);
        else await this.showPreferences();
        return true;
      case "application:toggleDebugger":
        this.toggleDebugger();
        return true;
      default:
        return false;
    }
  };

  private async resetRememberedUiState(): Promise<void> {
    const question = "Reset remembered UI state like warnings, UI tours etc?";
    if ((await ui.confirm(question, "Reset", "Cancel")) === "Reset") await ProfileState.reset();
  }

  private addStatusItem(text: string, tooltip: string, command: string, priority = 9): void {
    const alignment = StatusBarAlignment.Right;
    const item = StatusBar.createStatusBarItem({ text, tooltip, command, alignment, priority });
    this.lifetime.own(() => item.dispose());
  }

  private readonly commands: readonly Command[] = [
    { id: "app.about", title: "About Ostra Davenloft", run: this.showAbout },
    {
      id: "app.preferences",
      title: "Preferences...",
      accelerator: "CmdOrCtrl+,",
      run: this.showPreferences,
    },
    {
      id: "app.resetRememberedUiState",
      title: "Reset Remembered UI State...",
      run: () => this.resetRememberedUiState(),
    },
    ...(isDesktopHost()
      ? []
      : [
          {
            id: "dev.toggleDebugger",
            title: "Toggle Communication Debugger",
            isEnabled: () => this.canDebug,
            isChecked: () => this.canDebug && !["none", "closed"].includes(this.state.debugger),
            run: () => this.toggleDebugger(),
          },
        ]),
  ];
}
