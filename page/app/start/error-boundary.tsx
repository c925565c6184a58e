import { Component, type ReactNode } from "react";
import { errorText, MessageType } from "../../base";
import { Container, Label, Message, Orientation } from "../../controls";
import "./error-boundary.css";

const bugReportUrl = import.meta.env.VITE_BUG_REPORT_URL ?? "https://bugs.example.com/davenloft";

interface ErrorBoundaryState {
  error: string;
  stack: string;
}

/** Shows what went wrong in place of children that cannot be drawn. */
export class ErrorBoundary extends Component<{ children?: ReactNode }, ErrorBoundaryState> {
  override state: ErrorBoundaryState = { error: "", stack: "" };

  static getDerivedStateFromError(error: unknown): ErrorBoundaryState {
    const stack = error instanceof Error ? (error.stack ?? "") : "";
    return { error: errorText(error) || "Unknown error", stack };
  }

  override render(): ReactNode {
    const { error, stack } = this.state;
    if (!error) return this.props.children;

    return (
      <Container className="errorBoundary" orientation={Orientation.TopDown}>
        <Label heading caption="An unexpected error occurred:" />
        <Message type={MessageType.Error}>{error}</Message>
        <Message type={MessageType.Info} className="stack">
          {stack}
        </Message>
        <p>
          If you think this is a bug in the application then please file a bug report at&nbsp;
          <a href={bugReportUrl} target="_blank" rel="noopener noreferrer">
            {bugReportUrl}
          </a>
          .
        </p>
      </Container>
    );
  }
}
