import { Component, type ReactNode } from "react";
import { errorText, MessageType } from "../../base";
import { Button, Container, Label, Message, Orientation } from "../../controls";
import { bugReportUrl } from "../about/release";
import "./error-boundary.css";

interface ErrorBoundaryProperties {
  /** What cannot be shown, in the user's words, where the rest of the window goes on. */
  part?: string;
  children?: ReactNode;
}

interface ErrorBoundaryState {
  failure?: { error: unknown };
}

/** Shows what went wrong in place of children that cannot be drawn. */
export class ErrorBoundary extends Component<ErrorBoundaryProperties, ErrorBoundaryState> {
  override state: ErrorBoundaryState = {};

  static getDerivedStateFromError(error: unknown): ErrorBoundaryState {
    return { failure: { error } };
  }

  override render(): ReactNode {
    const { failure } = this.state;
    const { children, part } = this.props;
    if (!failure) return children;
    const { error } = failure;
    if (part !== undefined) {
      const tryAgain = () => this.setState({ failure: undefined });
      return <FailedPart part={part} error={error} onRetry={tryAgain} />;
    }
    return (
      <Container className="errorBoundary" orientation={Orientation.TopDown}>
        <Label heading caption="An unexpected error occurred:" />
        <Message type={MessageType.Error}>{messageOf(error)}</Message>
        <Message type={MessageType.Info} className="stack">
          {error instanceof Error ? error.stack : ""}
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

interface FailedPartProperties {
  part?: string;
  error: unknown;
  onRetry(): void;
}

/** Stands where a part of the window cannot be shown, while the rest goes on. */
export function FailedPart({ error, onRetry, part }: FailedPartProperties): ReactNode {
  return (
    <div className="errorBoundary part" role="alert">
      <Message type={MessageType.Error}>{`${part} cannot be shown: ${messageOf(error)}`}</Message>
      <Button caption="Try Again" isDefault onClick={onRetry} />
    </div>
  );
}

const messageOf = (error: unknown) => errorText(error) || "Unknown error";
