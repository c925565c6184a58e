import { Component, type ReactNode } from "react";
import { Settings } from "../../app";
import { type ConnectionDetails, formatDuration, Lifetime } from "../../base";
import { Icon, IconGlyph, Label } from "../../controls";
import { runStateOf } from "../documents/commands/run-commands";
import type { ConnectionPage, SessionStatus } from "../documents/open-document";
import type { Workplace } from "../documents/workplace";
import { sessionTexts, targetText, transactionTexts, versionText } from "./connection-texts";

/** Whom the page on the screen talks to, what it does, and what becomes of changes. */
export function StatusArea({
  details,
  workplace,
}: {
  details: ConnectionDetails;
  workplace: Workplace;
}): ReactNode {
  const { page, tab, workspace } = workplace;
  const { canStop, isStopping } = runStateOf(workplace);
  const session = tab?.document.session ?? page?.work;
  const isOffline = page?.connection.isOffline === true;
  const target = targetText(details) || workspace.caption;
  const activity = activityText(workplace);
  const version = isOffline ? "OFFLINE" : versionText(details);
  return (
    <div className="desktopStatusArea">
      <div className="target" data-tooltip={`${target}\n${version}`}>
        <Label caption={target} data-tooltip="inherit" />
        {version && (
          <Label className={isOffline ? "offline" : ""} caption={version} data-tooltip="inherit" />
        )}
      </div>
      <div className="activity">
        {(canStop || isStopping) && (
          <Icon className="codicon-modifier-spin" src={IconGlyph.Loading} />
        )}
        {/* Without the timer beside it, which would be told each second. */}
        <Label
          className={activity === disconnected ? "offline" : ""}
          role="status"
          caption={activity}
        />
        {tab?.busySince !== undefined && <RunTimer key={tab.busySince} since={tab.busySince} />}
      </div>
      {session && !isOffline && renderIndicators(session, page?.connection)}
    </div>
  );
}

const disconnected = "Disconnected";

function activityText(workplace: Workplace): string {
  const { canStop, isStopping } = runStateOf(workplace);
  const { page, tab } = workplace;
  if (isStopping) return "Stopping execution...";
  if (!page) return canStop ? "Executing" : tab?.document.session ? "Connected" : "";
  // A session goes with the backend, which its connection doesn't notice.
  const { backend, isOpen } = page.connection;
  if (!isOpen || !backend.hasSession || page.work.isLost) return disconnected;
  return canStop ? "Executing SQL" : "Connected";
}

function renderIndicators(
  { autoCommit, isUncommitted }: SessionStatus,
  connection?: ConnectionPage["connection"],
): ReactNode {
  const { badge, info } = transactionTexts(autoCommit, isUncommitted);
  const look = isUncommitted ? "open" : autoCommit ? "active" : "inactive";
  const sessions =
    connection &&
    Settings.get<boolean>("editor.showConnectionInfo", false) &&
    sessionTexts(connection);
  return (
    <div className="indicators">
      <span className={`desktopStatusTransactionIndicator ${look}`} data-tooltip={info}>
        {badge}
      </span>
      {sessions && (
        <span className="desktopStatusConnectionInfoIndicator" data-tooltip={sessions.info}>
          {sessions.badge}
        </span>
      )}
    </div>
  );
}

/** Counts by itself, so that nothing else is drawn each second. */
class RunTimer extends Component<{ since: number }> {
  private readonly lifetime = new Lifetime();

  override componentDidMount(): void {
    const timer = setInterval(() => this.forceUpdate(), 1000);
    this.lifetime.own(() => clearInterval(timer));
  }

  override componentWillUnmount(): void {
    this.lifetime.end();
  }

  override render(): ReactNode {
    const seconds = Math.round((Date.now() - this.props.since) / 1000);
    return <Label className="desktopStatusTimer" caption={formatDuration(seconds)} />;
  }
}
