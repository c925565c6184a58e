import type { TreeEntryState } from "../../app/entries/entity-types";

export enum DiagramEntryType {
  Container = 0,
  Note = 1,
  Image = 2,
  Table = 3,
  View = 4,
  Routine = 5,
}

/** Where a figure stands, in units of the diagram; inside a container, from its corner. */
export interface DiagramValues {
  x: number;
  y: number;
  width: number;
  height: number;
  selectable: boolean;
  resizable: boolean;
  selected?: boolean;
  collapsedHeight?: number;
}

interface EntryBase {
  id: string;
  /** The title of its figure. */
  caption: string;
  description?: string;
  state: TreeEntryState;
  diagramValues: DiagramValues;
  parent?: DiagramContainerEntry;
}

export interface DiagramTableEntry extends EntryBase {
  type: DiagramEntryType.Table;
  tableName: string;
  schemaName: string;
  columns: Array<{
    name: string;
    /** As in a statement, such as "VARCHAR(45)". */
    type: string;
    nullable: boolean;
    primaryKey: boolean;
    unique: boolean;
  }>;
  indexes: Array<{ name: string; columns: string[]; unique: boolean }>;
  foreignKeys: Array<{
    name: string;
    columns: string[];
    referencedTable: string;
    referencedColumns: string[];
  }>;
  triggers: Array<{ name: string; timing: string; event: string; statement: string }>;
}

export interface DiagramContainerEntry extends EntryBase {
  type: DiagramEntryType.Container;
  /** With its opacity, such as "#c1ce8fff". */
  fillColor?: string;
  children: DiagramEntry[];
}

interface OtherEntry extends EntryBase {
  type: Exclude<DiagramEntryType, DiagramEntryType.Table | DiagramEntryType.Container>;
}

export type DiagramEntry = DiagramTableEntry | DiagramContainerEntry | OtherEntry;
