import { createRef, type ReactNode } from "react";
import { ThemeManager } from "../../app";
import { ComponentBase, type ComponentProperties } from "../../controls";
import { requisitions } from "../../messaging";
import { Canvas } from "../canvas/canvas";
import type { CanvasElement, CanvasState } from "../canvas/diagram-view";
import type { CanvasTheme } from "../canvas/paper";
import type { DiagramDataModel, DiagramState } from "./diagram-model";
import { DiagramAction, SchemaDiagramToolbar } from "./diagram-toolbar";
import { PageSettings } from "./page-settings";
import "./schema-diagram-designer.css";

interface DesignerProperties extends ComponentProperties {
  datamodel: DiagramDataModel;
  /** Drawn from the model, with what the user has made of them. */
  elements: readonly CanvasElement[];
  canvasState: CanvasState;
}

const paper = new PageSettings("A4", "portrait");
paper.setMargins(10, 10, 10, 10);

/** What an action changes: the state that the toolbar shows, and the canvas. */
const actions = {
  [DiagramAction.ActiveTool]: ["activeTool", "mode"],
  [DiagramAction.GridVisible]: ["gridVisible", "showGrid"],
  [DiagramAction.RulersVisible]: ["rulersVisible", "showRulers"],
  [DiagramAction.MarginsVisible]: ["marginsVisible", "showMargins"],
  [DiagramAction.PageBordersVisible]: ["pageBordersVisible", "showPageBorders"],
  [DiagramAction.Locked]: ["locked", "locked"],
  [DiagramAction.SelectedTopology]: ["selectedTopology", undefined],
  [DiagramAction.ResetView]: [undefined, "resetView"],
  [DiagramAction.DebugLogging]: ["debugLogging", undefined],
} as const satisfies Record<DiagramAction, readonly [keyof DiagramState | undefined, unknown]>;

/** Objects of a schema as figures on paper, with a toolbar above. */
export class SchemaDiagramDesigner extends ComponentBase<DesignerProperties> {
  private readonly canvasRef = createRef<Canvas>();

  override componentDidMount(): void {
    this.lifetime.own(requisitions.register("themeChanged", this.themeChanged));
  }

  override render(): ReactNode {
    const { canvasState, datamodel, elements } = this.props;
    const { state } = datamodel.document;
    return (
      <div className="schemaDiagramPage">
        <SchemaDiagramToolbar state={state} onAction={this.handleAction} />
        <Canvas
          ref={this.canvasRef}
          className="schemaDiagramDesigner"
          role="application"
          aria-label="Diagram"
          elements={elements}
          pageSettings={paper}
          pageCount={{ horizontal: 2, vertical: 2 }}
          gridSettings={{ horizontalDistance: 5, verticalDistance: 5, subCellCount: 5 }}
          theme={activeTheme()}
          debugLogging={state.debugLogging}
          state={canvasState}
        />
      </div>
    );
  }

  private readonly handleAction = (action: DiagramAction, value: string | boolean): void => {
    const [field, change] = actions[action];
    if (field) Object.assign(this.props.datamodel.document.state, { [field]: value });
    if (action === DiagramAction.DebugLogging) this.forceUpdate();
    if (!change) return;
    this.canvasRef.current?.updateUi({ [change]: value });
    this.canvasRef.current?.focus();
  };

  private readonly themeChanged = async (): Promise<boolean> => {
    this.forceUpdate();
    return true;
  };
}

function activeTheme(): CanvasTheme {
  const { activeThemeValues, getFontVariables } = ThemeManager.get;
  return { colors: activeThemeValues?.colors ?? {}, fontValues: getFontVariables() };
}
