/*
 * Runs a tour over the parts of the home screen that exist when it begins. Until `start()` is
 * called the explainer has no steps; that call fills two of the refs, filters the full list by
 * them all, stores the result in the state and starts the explainer once it has been drawn with
 * it.
 */
import { Component, createRef, type ReactNode, type RefObject } from "react";
import { ComponentPlacement } from "../../../base";
import { type ExplainerStep, UIExplainer } from "../../../controls";

export interface HomeTourProperties {
  newConnection: RefObject<Element | null>;
  newFolder: RefObject<Element | null>;
  tiles: RefObject<Element | null>;
  onClose(): void;
}

/** Explains the home screen step by step. */
export class HomeTour extends Component<HomeTourProperties, { steps: ExplainerStep[] }> {
  override state = { steps: [] as ExplainerStep[] };

  private readonly explainerRef = createRef<UIExplainer>();
  /**
   * Plain objects in the shape of a ref, since React doesn't fill these two: `start()` looks the
   * elements up anew each time.
   */
  private readonly connectionTile = { current: null as Element | null };
  private readonly workspaceSwitcher = { current: null as Element | null };

  /** Leaves out what isn't on the screen. */
  start(): void {
    const connection = ".connectionTile:not(.group, .back)";
    // Tiles of the class group or back are passed over; with no other tile, this step drops out.
    this.connectionTile.current = this.props.tiles.current?.querySelector(connection) ?? null;
    this.workspaceSwitcher.current = document.getElementById("workspaceSelector");
    const steps = this.steps.filter(({ target }) => target.current);
    // The explainer gets its steps as a property, so it may start only after the new state is
    // rendered. When it doesn't start, `onClose` tells the owner that the tour is over.
    this.setState({ steps }, () => {
      if (!this.explainerRef.current?.start()) this.props.onClose();
    });
  }

  override render(): ReactNode {
    const { steps } = this.state;
    return <UIExplainer ref={this.explainerRef} steps={steps} onClose={this.props.onClose} />;
  }

  /**
   * Must stay below the two ref fields: fields are initialised from top to bottom, and the steps
   * keep the very objects that `start()` fills.
   */
  private readonly steps: ExplainerStep[] = [
    {
      id: "new-connection",
      target: this.props.newConnection,
      title: "Add a database connection",
      content: "Start here to add a new Ostra connection to your home screen.",
      placement: ComponentPlacement.BottomLeft,
    },
    {
      id: "connection-tile",
      target: this.connectionTile,
      title: "Open a connection",
      content: "Select a connection tile to manage that database or execute SQL.",
      placement: ComponentPlacement.BottomLeft,
    },
    {
      id: "workspace-switcher",
      target: this.workspaceSwitcher,
      title: "Switch workspaces",
      content: "Use the titlebar switcher to change connections or return to the home workspace.",
      placement: ComponentPlacement.BottomLeft,
    },
    {
      id: "new-folder",
      target: this.props.newFolder,
      title: "Organize connections",
      content: "Use the new folder button to organize connections into groups.",
      placement: ComponentPlacement.BottomRight,
    },
  ];
}
