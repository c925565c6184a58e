import { Component, type ComponentType, type ReactNode } from "react";

interface OnDemandState<Properties> {
  Loaded?: ComponentType<Properties>;
  failure?: { error: unknown };
}

/**
 * A component whose module is loaded when it is shown. React's own `lazy` would leave the waiting
 * element in place for a third of a second, even when the module is there already.
 */
export function onDemand<Properties extends object>(
  load: () => Promise<ComponentType<Properties>>,
  waiting?: () => ReactNode,
): ComponentType<Properties> {
  return class OnDemand extends Component<Properties, OnDemandState<Properties>> {
    override state: OnDemandState<Properties> = {};

    override componentDidMount(): void {
      load().then(
        (Loaded) => this.setState({ Loaded }),
        (error) => this.setState({ failure: { error } }),
      );
    }

    override render(): ReactNode {
      const { failure, Loaded } = this.state;
      // The error boundary above shows it.
      if (failure) throw failure.error;
      return Loaded ? <Loaded {...this.props} /> : waiting?.();
    }
  };
}
