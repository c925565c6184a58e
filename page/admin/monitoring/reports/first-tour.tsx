import { Component, createRef, type ReactNode } from "react";
import { ProfileState } from "../../../app/profile/profile-state";
import { type ExplainerStep, UIExplainer } from "../../../controls";

interface FirstTourProperties {
  /** Under which the profile remembers that it was seen. */
  name: string;
  steps: ExplainerStep[];
}

/** Explains a report to those who see it for the first time. */
export class FirstTour extends Component<FirstTourProperties> {
  private readonly explainerRef = createRef<UIExplainer>();

  override componentDidMount(): void {
    if (!ProfileState.get(this.key, false)) this.explainerRef.current?.start();
  }

  override render(): ReactNode {
    return <UIExplainer ref={this.explainerRef} steps={this.props.steps} onClose={this.remember} />;
  }

  private readonly remember = (): void => {
    ProfileState.set(this.key, true);
    void ProfileState.saveState();
  };

  private get key(): string {
    return `general.${this.props.name}ExplainerSeen`;
  }
}
