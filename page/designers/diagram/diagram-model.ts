import { createTreeEntryState } from "../../app/entries/entity-types";
import type { DiagramContainerEntry, DiagramEntry } from "./diagram-entries";
import { sampleEntries } from "./sample";

/** What the toolbar shows. */
export interface DiagramState {
  zoom: number;
  xOffset: number;
  yOffset: number;
  activeTool: "pointer" | "hand" | "zoom";
  gridVisible: boolean;
  rulersVisible: boolean;
  marginsVisible: boolean;
  pageBordersVisible: boolean;
  /** Figures can't be dragged. */
  locked: boolean;
  selectedTopology: string;
  debugLogging: boolean;
}

export interface DiagramDocument {
  state: DiagramState;
  /** In the order in which they are drawn. */
  entries: DiagramEntry[];
}

/** The content of a diagram page, which begins with a sample. */
export class DiagramDataModel {
  static readonly defaultState: Readonly<DiagramState> = {
    zoom: 1,
    xOffset: 0,
    yOffset: 0,
    activeTool: "pointer",
    gridVisible: true,
    rulersVisible: true,
    marginsVisible: true,
    pageBordersVisible: true,
    locked: false,
    selectedTopology: "logical",
    debugLogging: false,
  };

  readonly document: DiagramDocument = {
    state: { ...DiagramDataModel.defaultState },
    entries: [],
  };

  constructor() {
    this.generateMockData();
  }

  generateMockData(): void {
    this.document.entries.push(...sampleEntries());
  }

  /** Adds a copy of the template, at the end of its container or of the whole diagram. */
  createEntry<Entry extends DiagramEntry>(template: Entry, parent?: DiagramContainerEntry): Entry {
    const entry = {
      ...template,
      id: crypto.randomUUID(),
      state: createTreeEntryState(),
      parent,
    };
    (parent?.children ?? this.document.entries).push(entry);
    return entry;
  }
}
