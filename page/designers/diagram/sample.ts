import { createTreeEntryState } from "../../app/entries/entity-types";
import {
  type DiagramContainerEntry,
  type DiagramEntry,
  DiagramEntryType,
  type DiagramTableEntry,
} from "./diagram-entries";

/** Two tables, and copies of them in a group within a group. */
export function sampleEntries(): DiagramEntry[] {
  const [actor, film] = [createActor(), createFilm()];
  const users: DiagramContainerEntry = {
    id: "container-1",
    type: DiagramEntryType.Container,
    caption: "User Tables",
    state: openState(false),
    fillColor: "#d07070ff",
    diagramValues: { x: 100, y: 50, width: 650, height: 400, selectable: true, resizable: true },
    children: [
      copyOf(actor, { id: "3", caption: "Customer", tableName: "customer" }, 50, 20),
      copyOf(film, { id: "4", caption: "Address", tableName: "address" }, 230, 40),
    ],
  };
  const audit: DiagramContainerEntry = {
    id: "container-2",
    type: DiagramEntryType.Container,
    caption: "Audit Log",
    description: "Who changed what, and when.",
    state: openState(false),
    fillColor: "#c1ce8fff",
    diagramValues: { x: 200, y: 750, width: 800, height: 600, selectable: true, resizable: true },
    children: [users],
  };
  return [actor, film, audit];
}

const openState = (isLeaf: boolean) => ({
  ...createTreeEntryState(isLeaf, true),
  expanded: true,
  expandedOnce: true,
});

function copyOf(
  table: DiagramTableEntry,
  names: Pick<DiagramTableEntry, "id" | "caption" | "tableName">,
  x: number,
  y: number,
): DiagramTableEntry {
  const copy = structuredClone(table);
  return { ...copy, ...names, diagramValues: { ...copy.diagramValues, x, y } };
}

type Column = DiagramTableEntry["columns"][number];

const column = (name: string, type: string, more: Partial<Column> = {}): Column => ({
  name,
  type,
  nullable: false,
  primaryKey: false,
  unique: false,
  ...more,
});
const key = { primaryKey: true, unique: true };
const optional = { nullable: true };

function createActor(): DiagramTableEntry {
  return {
    id: "1",
    type: DiagramEntryType.Table,
    caption: "Actor",
    description: "Everybody who plays in one of the films.",
    tableName: "actor",
    schemaName: "pellina",
    state: openState(true),
    columns: [
      column("id", "INT", key),
      column("given_name", "VARCHAR(45)"),
      column("family_name", "VARCHAR(45)"),
      column("changed_at", "TIMESTAMP"),
    ],
    indexes: [
      { name: "PRIMARY", columns: ["id"], unique: true },
      { name: "actor_family_name", columns: ["family_name"], unique: false },
    ],
    foreignKeys: [],
    triggers: [],
    diagramValues: { x: 500, y: 400, width: 200, height: 300, selectable: true, resizable: true },
  };
}

function createFilm(): DiagramTableEntry {
  const toLanguage = (name: string, from: string) => ({
    name,
    columns: [from],
    referencedTable: "language",
    referencedColumns: ["id"],
  });
  const trigger = (event: string, statement: string) => ({
    name: `film_after_${event.toLowerCase()}`,
    timing: "AFTER",
    event,
    statement,
  });
  return {
    id: "2",
    type: DiagramEntryType.Table,
    caption: "Film",
    tableName: "film",
    schemaName: "pellina",
    state: openState(true),
    columns: [
      column("id", "INT", key),
      column("title", "VARCHAR(255)"),
      column("summary", "TEXT", optional),
      column("released", "YEAR(4)", optional),
      column("spoken_language", "TINYINT"),
      column("original_language", "TINYINT", optional),
      column("loan_days", "TINYINT"),
      column("loan_price", "DECIMAL(4,2)"),
      column("minutes", "SMALLINT", optional),
      column("purchase_price", "DECIMAL(5,2)"),
      column("audience", "ENUM('everybody','teenagers','adults')", optional),
      column("extras", "SET('trailer','interview','cut scenes')", optional),
      column("changed_at", "TIMESTAMP"),
    ],
    indexes: [
      { name: "PRIMARY", columns: ["id"], unique: true },
      { name: "film_title", columns: ["title"], unique: false },
      { name: "film_spoken_language", columns: ["spoken_language"], unique: false },
      { name: "film_original_language", columns: ["original_language"], unique: false },
    ],
    foreignKeys: [
      toLanguage("film_to_spoken_language", "spoken_language"),
      toLanguage("film_to_original_language", "original_language"),
    ],
    triggers: [
      trigger("INSERT", "INSERT INTO film_text (film, title) VALUES (NEW.id, NEW.title)"),
      trigger("UPDATE", ""),
      trigger("DELETE", ""),
    ],
    diagramValues: { x: 700, y: 450, width: 200, height: 300, selectable: true, resizable: true },
  };
}
