import { Component, type ReactNode } from "react";
import { errorText, MessageType } from "../../../base";
import { Message } from "../../../controls";
import type { PerformanceReportCapabilities, ShellInterfaceSqlEditor } from "../../../messaging";

export type Backend = Pick<ShellInterfaceSqlEditor, "executeService" | "hasSession">;

/** What every report gets from its page. */
export interface ReportProperties {
  backend: Backend;
  /** What the server can tell; until that is known, each report tries. */
  capabilities?: PerformanceReportCapabilities;
  /** Grows when the user wants the report read again. */
  refreshes: number;
}

interface ReadingProperties<Answer> {
  read(): Promise<Answer>;
  /** Read again when one of these is another than before. */
  of: readonly unknown[];
  /** Why nothing is read. */
  problem?: string;
  /** As the server's error reads, unless something else is said. */
  textOf?(error: unknown): string;
  /** Said until the first answer has come. */
  loadingText?: string;
  /** Stays whatever comes of the reading: with it the user can ask for something else. */
  header?(answer: Answer | undefined): ReactNode;
  /** What is shown stays until the next answer has come. */
  children(answer: Answer): ReactNode;
}

interface ReadingState<Answer> {
  answer?: { value: Answer };
  error?: string;
}

/** Reads a part of a report and shows it, or what has come of that. */
export class Reading<Answer> extends Component<ReadingProperties<Answer>, ReadingState<Answer>> {
  override state: ReadingState<Answer> = {};

  private reading = new AbortController();

  override componentDidMount(): void {
    void this.read();
  }

  override componentDidUpdate({ of, problem }: ReadingProperties<Answer>): void {
    const { props } = this;
    if (problem !== props.problem || props.of.some((part, index) => part !== of[index])) {
      void this.read();
    }
  }

  override componentWillUnmount(): void {
    this.reading.abort();
  }

  override render(): ReactNode {
    const { header, problem } = this.props;
    const { answer, error } = this.state;
    const failure = problem ?? error;
    return (
      <>
        {header && (
          <header className="reportHeader">{header(failure ? undefined : answer?.value)}</header>
        )}
        {failure ? <Message type={MessageType.Error}>{failure}</Message> : this.renderAnswer()}
      </>
    );
  }

  private renderAnswer(): ReactNode {
    const { answer } = this.state;
    const { children, loadingText = "Loading..." } = this.props;
    return answer ? children(answer.value) : <ReportNotice text={loadingText} />;
  }

  private async read(): Promise<void> {
    this.reading.abort();
    if (this.props.problem) return;
    this.reading = new AbortController();
    const { signal } = this.reading;
    const { textOf = (error) => `Error: ${errorText(error)}` } = this.props;
    try {
      const value = await this.props.read();
      if (!signal.aborted) this.setState({ answer: { value }, error: undefined });
    } catch (error) {
      if (!signal.aborted) this.setState({ answer: undefined, error: textOf(error) });
    }
  }
}

export function ReportNotice({ text }: { text: string }): ReactNode {
  return <p className="pageNotice">{text}</p>;
}
