import { Component, type ComponentType, createRef, type ReactNode } from "react";
import {
  appParameters,
  isDesktopBackend,
  isDesktopHost,
  Lifetime,
  MessageType,
  setUi,
} from "../../base";
import {
  Button,
  LoginPage,
  Message,
  NotificationCenter,
  PasswordDialog,
  StatusBar,
  TooltipProvider,
} from "../../controls";
import { MessageScheduler, requisitions } from "../../messaging";
import { DialogHost } from "../dialogs/dialog-host";
import { PageMessages } from "../dialogs/page-messages";
import { ProfileState } from "../profile/profile-state";
import { ApplicationDB } from "../results/application-db";
import { type ThemeChange, ThemeManager } from "../theme/theme-manager";
import { ErrorBoundary } from "./error-boundary";
import { installCodiconStyles } from "./icon-font";
import { applyPageStyles } from "./page-styles";
import { SessionStart, type StartProblem } from "./session-start";
import { startupPlaceholder, startupProgress } from "./waiting";
import "./app.css";

declare module "../../messaging/hub-events" {
  interface HubEvents {
    /** The page ends; what is to be kept must be sent now. */
    applicationWillFinish: undefined;
  }
}

interface AppState {
  loginInProgress: boolean;
  needsLogin: boolean;
  problem?: StartProblem;
}

/** The root of every window's page: brings the user in, then shows the window's module. */
export class App extends Component<{ Module: ComponentType }, AppState> {
  override state: AppState = { loginInProgress: true, needsLogin: false };

  private readonly notificationCenterRef = createRef<NotificationCenter>();
  private readonly passwordDialogRef = createRef<PasswordDialog>();

  private readonly session = new SessionStart({
    onProfileLoaded: () =>
      this.setState({ loginInProgress: false, needsLogin: false, problem: undefined }),
    onLoggedOut: () => {
      // They may tell the next user what the former one has done.
      this.notificationCenterRef.current?.clear();
      this.setState({ loginInProgress: true, needsLogin: true });
    },
    onLoginNeeded: () => this.setState({ needsLogin: true }),
    onProblem: (problem) => this.setState({ problem }),
  });

  private readonly lifetime = new Lifetime();

  override componentDidMount(): void {
    setUi(
      new PageMessages({
        notificationCenter: () => this.notificationCenterRef.current,
        passwordDialog: () => this.passwordDialogRef.current,
      }),
    );
    // The desktop host keeps the browser's own menu away by itself, and has one for text fields.
    if (!isDesktopHost()) {
      this.lifetime.listen(document.body, "contextmenu", (event) => event.preventDefault());
    }
    this.lifetime.listen(window, "beforeunload", this.confirmLeaving);
    this.lifetime.listen(window, "pagehide", this.finish);
    this.lifetime.own(
      () => this.session.dispose(),
      requisitions.register("hostThemeChange", ThemeManager.get.hostThemeChange),
      requisitions.register("themeChanged", this.themeChanged),
      installCodiconStyles(),
      applyPageStyles(),
    );
    if (!appParameters.testsRunning && !isStandaloneFileViewer()) void this.session.connect();
  }

  override componentWillUnmount(): void {
    this.lifetime.end();
  }

  override render(): ReactNode {
    const showsStatusBar = !appParameters.hideStatusBar && !isDesktopHost();

    return (
      <ErrorBoundary>
        {this.renderContent()}
        <TooltipProvider showDelay={200} />
        <PasswordDialog ref={this.passwordDialogRef} />
        <DialogHost />
        {!isStandaloneFileViewer() && (
          <div id="applicationOverlayDock">
            {/* First, since the notification center puts its bell there. */}
            {showsStatusBar && (
              <div id="floatingStatusDock">
                <StatusBar />
              </div>
            )}
            <NotificationCenter ref={this.notificationCenterRef} />
          </div>
        )}
      </ErrorBoundary>
    );
  }

  private renderContent(): ReactNode {
    const { loginInProgress, needsLogin, problem } = this.state;
    if (!loginInProgress || isStandaloneFileViewer()) return <this.props.Module />;
    if (problem) {
      return startupPlaceholder(
        <>
          <Message type={MessageType.Error}>{problem.message}</Message>
          <Button id="retryStart" caption="Try Again" isDefault onClick={() => problem.retry()} />
        </>,
      );
    }
    // A backend that serves several users asks for a login in the desktop host, too.
    if (needsLogin) return <LoginPage />;
    if (isDesktopBackend()) return startupPlaceholder();
    return appParameters.get("token") ? startupProgress() : <LoginPage />;
  }

  /** An embedding host follows the colours of the page. */
  private themeChanged = async (change: ThemeChange): Promise<boolean> => {
    requisitions.executeRemote("themeChanged", change);
    return true;
  };

  /** The desktop host asks by itself before it closes a window. */
  private confirmLeaving = (event: Event): void => {
    if (!isDesktopHost() && ProfileState.get("general.closeConfirmation", true)) {
      event.preventDefault();
    }
  };

  private finish = (): void => {
    // Whatever shall still be sent has to be on its way when this returns.
    void requisitions.execute("applicationWillFinish");
    this.componentWillUnmount();
    MessageScheduler.get.disconnect();
    ApplicationDB.cleanUp();
  };
}

function isStandaloneFileViewer(): boolean {
  return new URLSearchParams(location.search).get("view") === "fileViewer";
}
