import { createRef, type ReactNode } from "react";
import { AboutBox, onDemand, ProfileState } from "../app";
import { type Command, hostCommands } from "../app/commands/commands";
import { appParameters, isDesktopHost, StatusBarAlignment, ui } from "../base";
import {
  ComponentBase,
  type ComponentProperties,
  Container,
  Dialog,
  Orientation,
  StatusBar,
} from "../controls";
import { desktopCommandRegistry, requisitions } from "../messaging";
import { DocumentModule } from "./documents/document-module";
import type { Feature } from "./feature";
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

/** The module of the main window, with the dialogs that belong to the whole application. */
export class MainModule extends ComponentBase<MainModuleProperties, { aboutVisible: boolean }> {
  override state = { aboutVisible: false };

  private readonly aboutBoxRef = createRef<AboutBox>();
  private readonly settingsDialogRef = createRef<Dialog>();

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
    }
    void requisitions.execute("applicationDidStart");
    requisitions.executeRemote("applicationDidStart");
  }

  override render(): ReactNode {
    return (
      <Container className="applicationHost" orientation={Orientation.TopDown}>
        <DocumentModule features={this.props.features} />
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

  private showAbout = async (): Promise<boolean> => {
    this.settingsDialogRef.current?.close(false);
    await this.setStatePromise({ aboutVisible: true });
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
      default:
        return false;
    }
  };

  private async resetRememberedUiState(): Promise<void> {
    const question = "Reset remembered UI state like warnings, UI tours etc?";
    if ((await ui.confirm(question, "Reset", "Cancel")) === "Reset") await ProfileState.reset();
  }

  private addStatusItem(text: string, tooltip: string, command: string): void {
    const alignment = StatusBarAlignment.Right;
    const item = StatusBar.createStatusBarItem({ text, tooltip, command, alignment, priority: 9 });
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
  ];
}
