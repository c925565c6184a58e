import { Component, createRef, type ReactNode } from "react";
import { SelectionType } from "../../base";
import { Assets } from "../assets";
import { cellElement, cellIcon } from "../cell-elements";
import { type CellComponent, type ColumnDefinition, TreeGrid } from "../tree-grid";
import { Specimen } from "./gallery";

export const title = "Grids and trees";

const people = Array.from({ length: 10_000 }, (_, index) => ({
  id: index + 1,
  name: ["Anna Berg", "Tomas Lind", "Maria Kowalska", "Jonas Weber"][index % 4],
  mail: `person.${index + 1}@example.com`,
  balance: ((index * 7919) % 100_000) / 100,
  note:
    index % 5 ? null : "A longer note that says more than the column has room for, as notes do.",
}));

const peopleColumns: ColumnDefinition[] = [
  { title: "id", field: "id", hozAlign: "right", width: 70 },
  { title: "name", field: "name", editor: "input" },
  { title: "mail", field: "mail" },
  { title: "balance", field: "balance", hozAlign: "right", sorter: "number" },
  { title: "a rather long column title", field: "note", width: 130, formatter: noteCell },
];

function noteCell(cell: CellComponent): HTMLElement {
  const note = cell.getValue();

  return note === null
    ? cellIcon(Assets.data.nullIcon, { width: 30, height: 11 })
    : cellElement("ellipsis", note);
}

const node = (id: string, caption: string, icon: string, children?: object[]) => ({
  id,
  caption,
  icon,
  children,
});

const schemas = ["shop", "archive", "a_schema_with_quite_a_long_name"].map((schema) =>
  node(schema, schema, Assets.db.schemaIcon, [
    node(`${schema}.tables`, "Tables", Assets.db.tablesIcon, [
      node(`${schema}.customer`, "customer", Assets.db.tableIcon, [
        node(`${schema}.customer.id`, "customer_id", Assets.db.columnPkIcon),
        node(`${schema}.customer.name`, "last_name", Assets.db.columnNotNullIcon),
        node(`${schema}.customer.born`, "born", Assets.db.columnNullableIcon),
      ]),
      node(`${schema}.product`, "product", Assets.db.tableIcon, []),
    ]),
    node(`${schema}.views`, "Views", Assets.db.viewsIcon, []),
    node(`${schema}.procedures`, "Procedures", Assets.db.proceduresIcon, []),
    node(`${schema}.functions`, "Functions", Assets.db.functionsIcon, []),
    node(`${schema}.events`, "Events", Assets.db.eventsIcon, []),
  ]),
);

const treeColumns: ColumnDefinition[] = [
  {
    title: "",
    field: "caption",
    formatter: (cell) => {
      const { caption, icon } = cell.getData() as { caption: string; icon: string };
      return cellElement("cellContent", cellIcon(icon), cellElement("ellipsis", caption));
    },
  },
];

export class Section extends Component {
  private readonly grid = createRef<TreeGrid>();

  override render(): ReactNode {
    return (
      <>
        <Specimen title="Result rows">
          <TreeGrid
            ref={this.grid}
            id="people"
            height={260}
            style={{ width: 620 }}
            columns={peopleColumns}
            tableData={people}
            selectedRows={[3]}
            options={{
              selectionType: SelectionType.Multi,
              horizontalGridLines: true,
              verticalGridLines: true,
              layout: "fitData",
            }}
          />
        </Specimen>
        <Specimen title="Tree">
          <TreeGrid
            id="schemas"
            height={320}
            style={{ width: 260 }}
            columns={treeColumns}
            tableData={schemas}
            selectedRows={["shop.customer"]}
            options={{
              treeColumn: "caption",
              selectionType: SelectionType.Single,
              showHeader: false,
              layout: "fitColumns",
              expandedLevels: [true, true],
            }}
          />
          <TreeGrid
            id="alternating"
            height={320}
            style={{ width: 420 }}
            columns={peopleColumns.slice(1, 4)}
            tableData={people.slice(0, 20)}
            options={{
              selectionType: SelectionType.Highlight,
              alternatingRowBackgrounds: true,
              layout: "fitColumns",
            }}
          />
        </Specimen>
        <Specimen title="No rows">
          <TreeGrid height={90} style={{ width: 420 }} columns={peopleColumns} tableData={[]} />
        </Specimen>
      </>
    );
  }
}
