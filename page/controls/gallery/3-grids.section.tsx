import { Component, createRef, type ReactNode } from "react";
import { CheckState, SelectionType, SetDataAction } from "../../base";
import { Assets } from "../assets";
import { cellButton, cellCheckbox, cellChoice, cellElement, cellIcon } from "../cell-elements";
import { type CellComponent, type ColumnDefinition, TreeGrid } from "../tree-grid/tree-grid";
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

const fieldColumns: ColumnDefinition[] = [
  {
    title: "Field",
    field: "state",
    formatter: (cell) => {
      const { disabled, name, state } = cell.getData() as (typeof fields)[number];
      const onToggle = () => {};
      return cellElement(
        "cellContent",
        cellCheckbox({ label: name, state, disabled, onToggle }),
        cellElement("ellipsis", name),
      );
    },
  },
  {
    title: "Options",
    field: "name",
    formatter: (cell) => {
      const { disabled, state } = cell.getData() as (typeof fields)[number];
      const onPress = () => {};
      const label = "Select all";
      return cellElement(
        "cellContent",
        cellChoice({
          label: "Column",
          choices: ["id", "name"],
          placeholder: "none",
          onChoose() {},
        }),
        cellButton({ label, icon: Assets.misc.checkAllIcon, tooltip: label, onPress }),
        ...["INS", "UPD", "DEL"].map((text, index) =>
          cellButton({ label: text, text, isOn: index === state, disabled, onPress }),
        ),
      );
    },
  },
];

const fields = [
  { name: "chosen", state: CheckState.Checked, disabled: false },
  { name: "not chosen", state: CheckState.Unchecked, disabled: false },
  { name: "in part", state: CheckState.Indeterminate, disabled: true },
];

const wideColumns: ColumnDefinition[] = Array.from({ length: 300 }, (_, index) => ({
  title: index === 0 ? "id" : `column_${index}`,
  field: `${index}`,
  editor: "input",
  hozAlign: index % 3 === 0 ? "right" : "left",
}));

/** A result of 100,000 rows comes in packets, as from a server. */
class ResultSpecimen extends Component {
  private readonly gridRef = createRef<TreeGrid>();

  override async componentDidMount(): Promise<void> {
    for (let first = 0; first < 100_000 && this.gridRef.current; first += 1000) {
      const rows = Array.from({ length: 1000 }, (_, index) => wideRow(first + index));
      void this.gridRef.current.setData(rows, SetDataAction.Add);
      await new Promise((resolve) => setTimeout(resolve));
    }
  }

  override render(): ReactNode {
    return (
      <TreeGrid
        ref={this.gridRef}
        id="result"
        height={260}
        style={{ width: 900 }}
        columns={wideColumns}
        options={{
          hasCurrentCell: true,
          renderHorizontal: "virtual",
          nestedFieldSeparator: false,
          horizontalGridLines: true,
          verticalGridLines: true,
        }}
      />
    );
  }
}

function wideRow(row: number): object {
  const cells: Record<string, unknown> = { 0: row + 1 };
  for (let column = 1; column < 300; column++) {
    cells[column] = column % 3 === 0 ? (row * column) % 9973 : `value ${row % 100}`;
  }
  return cells;
}

/** The list of a page that asks the server again and again. */
class MonitoringSpecimen extends Component<{}, { time: number }> {
  override state = { time: 0 };

  private timer?: ReturnType<typeof setInterval>;

  override componentDidMount(): void {
    this.timer = setInterval(() => this.setState({ time: this.state.time + 1 }), 1000);
  }

  override componentWillUnmount(): void {
    clearInterval(this.timer);
  }

  override render(): ReactNode {
    return (
      <TreeGrid
        id="connections"
        height={260}
        style={{ width: 900 }}
        columns={connectionColumns}
        tableData={Array.from({ length: 40 }, (_, index) => ({
          id: `${index + 8}`,
          user: ["root", "ada", "backup_service_with_a_long_name"][index % 3],
          database: index % 4 ? "shop" : null,
          seconds: this.state.time + index,
          statement: index % 2 ? "SELECT * FROM customer JOIN invoice USING (customer_id)" : "",
        }))}
        options={{
          selectionType: SelectionType.Single,
          selectOnMouseDown: true,
          horizontalGridLines: true,
          rowHeight: 28,
          layout: "fitColumns",
        }}
      />
    );
  }
}

const connectionColumns: ColumnDefinition[] = [
  { title: "Id", field: "id", hozAlign: "right", width: 60 },
  { title: "User", field: "user", minWidth: 90 },
  { title: "Database", field: "database", width: 120 },
  { title: "Time", field: "seconds", hozAlign: "right", width: 80 },
  { title: "Info", field: "statement", widthGrow: 2 },
];

export class Section extends Component {
  private readonly grid = createRef<TreeGrid>();

  override render(): ReactNode {
    return (
      <>
        <Specimen title="Result">
          <ResultSpecimen />
        </Specimen>
        <Specimen title="Monitoring list">
          <MonitoringSpecimen />
        </Specimen>
        <Specimen title="Rows">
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
        <Specimen title="Controls in cells">
          <TreeGrid
            id="fields"
            height={110}
            style={{ width: 520 }}
            columns={fieldColumns}
            tableData={fields}
            options={{ layout: "fitColumns" }}
          />
        </Specimen>
        <Specimen title="No rows">
          <TreeGrid height={90} style={{ width: 420 }} columns={peopleColumns} tableData={[]} />
        </Specimen>
      </>
    );
  }
}
