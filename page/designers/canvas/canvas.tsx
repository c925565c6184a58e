import { createRef, type ReactNode } from "react";
import {
  ComponentBase,
  type ComponentProperties,
  Container,
  ContentAlignment,
  Orientation,
} from "../../controls";
import type { PageSettings } from "../diagram/page-settings";
import {
  type CanvasElement,
  type CanvasState,
  createCanvasState,
  DiagramView,
} from "./diagram-view";
import { scrollBy } from "./geometry";
import { type CanvasTheme, type GridSettings, type Paper, rulerSize } from "./paper";
import "./canvas.css";

interface CanvasProperties extends ComponentProperties {
  /** In the order in which they are drawn. */
  elements?: readonly CanvasElement[];
  /** Without them there are no pages. */
  pageSettings?: PageSettings;
  pageCount?: Paper["pageCount"];
  gridSettings?: GridSettings;
  theme: CanvasTheme;
  /** Shows the frames drawn, and writes to the console. */
  debugLogging?: boolean;
  /** Kept by who wants to find it again. */
  state?: CanvasState;
}

interface CanvasChange {
  showRulers?: boolean;
  showGrid?: boolean;
  showMargins?: boolean;
  showPageBorders?: boolean;
  resetView?: true;
  mode?: "pointer" | "hand" | "zoom";
  locked?: boolean;
}

const tools = { pointer: "normal", hand: "move", zoom: "zoom" } as const;

/** An unbounded sheet with figures, which the user moves, zooms and edits. */
export class Canvas extends ComponentBase<CanvasProperties> {
  private readonly hostRef = createRef<HTMLDivElement>();
  private readonly shown = this.props.state ?? createCanvasState();
  private diagram?: DiagramView;

  constructor(props: CanvasProperties) {
    super(props);

    this.addHandledProperties(
      "elements",
      "pageSettings",
      "pageCount",
      "gridSettings",
      "theme",
      "debugLogging",
      "state",
    );
  }

  override componentDidMount(): void {
    const diagram = new DiagramView(this.hostRef.current!, this.shown, this.paper);
    this.diagram = diagram;
    this.lifetime.own(() => diagram.end());
    this.componentDidUpdate();
    if (document.activeElement?.contains(this.hostRef.current)) this.focus();
  }

  override componentDidUpdate(): void {
    const { debugLogging = false, elements = [] } = this.props;
    this.diagram?.update(this.paper, elements, debugLogging);
  }

  /** Changes what is shown, and ends what the user is just doing. */
  updateUi({ mode, resetView, showRulers, ...shown }: CanvasChange): void {
    const { shown: state } = this;
    this.diagram?.gestures.returnToCurrentUiPointerMode();
    if (showRulers !== undefined && showRulers !== state.showRulers) {
      const shift = showRulers ? -rulerSize : rulerSize;
      state.view = scrollBy(state.view, { x: shift, y: shift });
      state.showRulers = showRulers;
    }
    Object.assign(state, shown);
    if (resetView) {
      const corner = state.showRulers ? -rulerSize : 0;
      state.view = { x: corner, y: corner, scale: 1 };
    }
    if (mode) state.tool = tools[mode];
    this.diagram?.changed();
  }

  /** Gives it the keys. */
  focus(): void {
    this.hostRef.current?.focus({ preventScroll: true });
  }

  override render(): ReactNode {
    return (
      <Container
        innerRef={this.hostRef}
        orientation={Orientation.TopDown}
        crossAlignment={ContentAlignment.Stretch}
        className={this.getEffectiveClassNames(["canvas"])}
        tabIndex={0}
        {...this.unhandledProperties}
      />
    );
  }

  private get paper(): Paper {
    const {
      gridSettings = { horizontalDistance: 10, verticalDistance: 10, subCellCount: 10 },
      pageCount = { horizontal: 1, vertical: 1 },
      pageSettings,
      theme,
    } = this.props;
    return { gridSettings, pageCount, pageSettings, theme };
  }
}
