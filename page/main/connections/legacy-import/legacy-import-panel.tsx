import { Component, type ReactNode } from "react";
import type { LegacyDiscovery, LegacyImportReport } from "../../../../protocol/legacy-records";
import { configurationImportDismissedKey, ProfileState } from "../../../app";
import { errorText } from "../../../base";
import { Button, Label } from "../../../controls";
import { ShellInterface } from "../../../messaging";
import { ConnectionBrowserPanel } from "../home/connection-browser-panel";
import { type ActionPage, noticeLines, type ProjectSelections, pendingPages } from "./discovery";
import { hasNewConnections, importPage, isFailed } from "./import-page";
import { LegacyConfigurationImportWizard } from "./legacy-import-wizard";
import "./legacy-import.css";

interface LegacyConfigurationImportPanelProperties {
  onConnectionsImported(): unknown;
}

interface LegacyConfigurationImportPanelState {
  discovery?: LegacyDiscovery;
  error?: string;
  dismissed: boolean;
  showWizard: boolean;
}

/** Tells on the home screen what older tools have left to import, until the user dismisses it. */
export class LegacyConfigurationImportPanel extends Component<
  LegacyConfigurationImportPanelProperties,
  LegacyConfigurationImportPanelState
> {
  override state: LegacyConfigurationImportPanelState = {
    dismissed: ProfileState.get(configurationImportDismissedKey, false),
    showWizard: false,
  };

  override componentDidMount(): void {
    void this.discover();
  }

  override render(): ReactNode {
    const { discovery, showWizard } = this.state;
    if (!this.isShown) return null;
    return (
      <>
        {this.renderNotice()}
        {showWizard && discovery && (
          <LegacyConfigurationImportWizard
            discovery={discovery}
            onRunPage={this.runImportPage}
            onClose={this.closeWizard}
          />
        )}
      </>
    );
  }

  private get isShown(): boolean {
    const { discovery, dismissed, error, showWizard } = this.state;
    const hasWork = discovery !== undefined && pendingPages(discovery).length > 0;
    return showWizard || (!dismissed && (error !== undefined || hasWork));
  }

  private renderNotice(): ReactNode {
    const { discovery, error } = this.state;
    return (
      <ConnectionBrowserPanel
        id="legacyConfigurationImportPanel"
        closeButtonId="dismissLegacyConfigurationImportPanel"
        onClose={this.dismiss}
      >
        <Label id="legacyConfigurationImportPanelTitle" heading caption="Configuration Import" />
        <p>Configuration data from previous Ostra applications is ready to be imported.</p>
        {error === undefined ? (
          <>
            <p className="note">
              The New Ostra Davenloft obsoletes Ostra Davenloft 8 and the Ostra Shell for Visual
              Studio Code extension. You may import Ostra connections and some other configuration
              data from these applications.
            </p>
            {discovery && (
              <dl>
                {noticeLines(discovery).map(([term, line]) => (
                  <div key={term}>
                    <dt>{term}</dt>
                    <dd>{line}</dd>
                  </div>
                ))}
              </dl>
            )}
            <Button
              id="openLegacyConfigurationImportWizard"
              caption="Review and Import…"
              isDefault
              onClick={() => this.setState({ showWizard: true })}
            />
          </>
        ) : (
          <>
            <p role="alert">Could not check for data from previous applications: {error}</p>
            <Button
              id="retryLegacyConfigurationImportDiscovery"
              caption="Retry"
              onClick={this.retry}
            />
          </>
        )}
      </ConnectionBrowserPanel>
    );
  }

  /** After an import, a failure leaves what was known before. */
  private async discover({ isRefresh = false } = {}): Promise<void> {
    try {
      this.setState({ discovery: await ShellInterface.legacy.discover(), error: undefined });
    } catch (error) {
      this.setState(({ discovery }) => ({
        discovery: isRefresh ? discovery : undefined,
        error: errorText(error),
      }));
    }
  }

  private retry = (): void => {
    this.setState({ error: undefined });
    void this.discover();
  };

  private dismiss = (): void => {
    ProfileState.set(configurationImportDismissedKey, true);
    void ProfileState.saveState(true);
    this.setState({ dismissed: true, showWizard: false });
  };

  private closeWizard = (imported: boolean): void => {
    this.setState({ showWizard: false });
    if (imported) void this.discover({ isRefresh: true });
  };

  private runImportPage = async (
    page: ActionPage,
    selections: ProjectSelections,
  ): Promise<LegacyImportReport[]> => {
    const { discovery } = this.state;
    if (!discovery) return [];
    const reports = await importPage(page, discovery, selections);
    if (reports.some(hasNewConnections)) await this.props.onConnectionsImported();
    if (!reports.some(isFailed)) await this.discover({ isRefresh: true });
    return reports;
  };
}
