import { Component, type ComponentType, type ReactNode } from "react";
import { ErrorBoundary, FailedPart } from "./error-boundary";

interface OnDemandState<Properties> {
  Loaded?: ComponentType<Properties>;
  failure?: { error: unknown };
}

interface OnDemandOptions {
  /** What it is, in the user's words: when it fails, that part alone says so and can be tried again. */
  part?: string;
  waiting?: () => ReactNode;
}

/**
 * A component whose module is loaded when it is shown. React's own `lazy` would leave the waiting
 * element in place for a third of a second, even when the module is there already.
 */
export function onDemand<Properties extends object>(
  load: () => Promise<ComponentType<Properties>>,
  { part, waiting }: OnDemandOptions = {},
): ComponentType<Properties> {
  return class OnDemand extends Component<Properties, OnDemandState<Properties>> {
    override state: OnDemandState<Properties> = {};

    override componentDidMount(): void {
      this.load();
    }

    override render(): ReactNode {
      const { failure, Loaded } = this.state;
      if (failure && part === undefined) throw failure.error;
      if (failure) return <FailedPart part={part} error={failure.error} onRetry={this.load} />;
      if (!Loaded) return waiting?.();
      const content = <Loaded {...this.props} />;
      return part === undefined ? content : <ErrorBoundary part={part}>{content}</ErrorBoundary>;
    }

    private load = (): void => {
      this.setState({ failure: undefined });
      load().then(
        (Loaded) => this.setState({ Loaded }),
        (error) => this.setState({ failure: { error } }),
      );
    };
  };
}
