import type { OpenDocument } from "../../main/documents/open-document";
import { createCanvasState } from "../canvas/diagram-view";
import { DiagramDataModel } from "./diagram-model";
import { generateCanvasElementsFromDataModel } from "./sample-figures";
import { SchemaDiagramDesigner } from "./schema-diagram-designer";

/** Keeps places, selection and view until its tab is closed. */
export function schemaDiagramPage(): OpenDocument {
  const datamodel = new DiagramDataModel();
  const elements = generateCanvasElementsFromDataModel(datamodel);
  const canvasState = createCanvasState();
  return {
    render: () => (
      <SchemaDiagramDesigner datamodel={datamodel} elements={elements} canvasState={canvasState} />
    ),
  };
}
