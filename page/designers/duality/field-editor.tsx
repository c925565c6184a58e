/*
 * Draws the builder for a JSON duality view: choosers for the root table on top, and below them
 * either a two-column grid of the mapping or the SQL made from it. The design lives in a
 * MappingTree, which changes one shared value in place; cells and choosers act on the tree, and
 * the tree answers through reportChange. Reports are gathered until the next animation frame,
 * where showRows hands the value to onDataChange and redraws the grid. Unmounting sets isGone,
 * which silences loads that end later.
 */
import { createRef, type ReactNode } from "react";
import { onDemand } from "../../app";
import { classNames, errorText, ui } from "../../base";
import {
  Button,
  type ComponentProperties,
  CopyButton,
  type CustomEditorProperties,
  Divider,
  Dropdown,
  DropdownItem,
  Icon,
  IconGlyph,
  Label,
  MappingGrid,
  type MappingGridColumn,
  ValueEditCustom,
} from "../../controls";
import type { JdvViewInfo } from "../../messaging/shell/duality-views";
import { JdvObjectAddTableDialog } from "./add-table-dialog";
import { validateJdvObjectFields } from "./checks";
import { buildDataMappingViewSql } from "./definition-text";
import { jsonCell, type MappingRowActions, relationalCell } from "./mapping-rows";
import { type MappingBackend, MappingTree } from "./mapping-tree";
import { isNestedObject, type JdvEditorValue, type JdvTreeItem } from "./records";
import {
  addTable,
  canRename,
  collapse,
  expand,
  rename,
  updateJdvObjectRootTable,
} from "./row-actions";
import "./duality.css";

export interface JdvFieldEditorProperties
  extends ComponentProperties,
    CustomEditorProperties<JdvEditorValue> {
  backend: MappingBackend;
  schemasWithTables: Readonly<Record<string, readonly string[]>>;
  /** The view with its schema and name as they are entered now. */
  getCurrentJdvInfo(): JdvViewInfo;
}

/**
 * Imported dynamically, so that this module does not pull in the SQL text component when it is
 * loaded itself.
 */
const SqlText = onDemand(async () => (await import("../../main/editor/sql-text")).SqlText, {
  part: "The SQL preview",
});

/** Lets the user choose the tables and columns of a JSON duality view, and name them. */
export class JdvObjectFieldEditor extends ValueEditCustom<
  JdvEditorValue,
  JdvFieldEditorProperties,
  { sqlPreview: boolean }
> {
  static readonly validateJdvObjectFields = validateJdvObjectFields;
  static readonly buildDataMappingViewSql = buildDataMappingViewSql;

  override state = { sqlPreview: false };

  private readonly gridRef = createRef<MappingGrid<JdvTreeItem>>();
  private readonly addTableRef = createRef<JdvObjectAddTableDialog>();
  /**
   * Built once, from the first props. Later props reach the choosers and the dialog, but do not
   * rebuild the tree.
   */
  private readonly tree: MappingTree;
  private nextFrame = 0;
  private isGone = false;
  private hasChanged = false;
  /** Stands on the first row, and is typed elsewhere. */
  private shownName?: string;

  constructor(props: JdvFieldEditorProperties) {
    super(props);
    const { backend, schemasWithTables, values } = props;
    if (!values) {
      throw new Error(
        "The value of the JdvObjectFieldEditor custom control needs to be initialized.",
      );
    }
    // Field initializers have run once super() returns, so reportChange exists here although it is
    // declared further down.
    this.tree = new MappingTree(values, backend, schemasWithTables, {
      changed: this.reportChange,
      // A load can end after the editor has been unmounted; its error is then dropped instead of
      // shown.
      failed: (error) => {
        if (!this.isGone) void ui.showErrorMessage(`Backend Error: ${errorText(error)}`);
      },
    });
  }

  /**
   * A value that already has objects keeps its rows: start() registers their opening rows again
   * and reuses a load that has not failed.
   */
  override componentDidMount(): void {
    void this.tree.start();
  }

  /**
   * The tree does not report a new name, hence the comparison. It redraws the grid without setting
   * hasChanged, so a name alone does not lead to onDataChange here, and an unchanged name ends
   * early.
   */
  override componentDidUpdate(): void {
    const { name } = this.tree.value.jdvViewInfo;
    if (name === this.shownName) return;
    this.shownName = name;
    this.showRowsSoon();
  }

  override componentWillUnmount(): void {
    this.isGone = true;
    // A waiting frame would otherwise run showRows, and with it perhaps onDataChange, after the
    // editor has gone.
    cancelAnimationFrame(this.nextFrame);
    super.componentWillUnmount();
  }

  override render(): ReactNode {
    const { value } = this.tree;
    // Written ahead of the drawing, because the choosers read jdvViewInfo from this value, and the
    // checks and the SQL text are given the same object.
    value.jdvViewInfo = this.props.getCurrentJdvInfo();
    return (
      <div className="mappingEditor jdvFieldEditor">
        <JdvObjectAddTableDialog
          ref={this.addTableRef}
          schemasWithTables={this.props.schemasWithTables}
        />
        {this.renderSettings(value)}
        {this.state.sqlPreview ? (
          <SqlText text={buildDataMappingViewSql(value)} />
        ) : (
          <MappingGrid
            ref={this.gridRef}
            columns={this.columns}
            items={() => value.currentTreeItems}
            onExpand={(item) => void this.actions.perform(() => expand(this.tree, item))}
            onCollapse={(item) => collapse(this.tree, item)}
            classesOf={classesOf}
          />
        )}
      </div>
    );
  }

  private renderSettings(value: JdvEditorValue): ReactNode {
    const { schemasWithTables } = this.props;
    const { rootTableName, rootTableSchema } = value.jdvViewInfo;
    // One message is enough to disable copying and the preview. A load under way counts too, as
    // the checks then answer that the fields are still being loaded.
    const isRefused = validateJdvObjectFields(value).length > 0;
    // The lookup takes own keys, since a schema called "constructor" would otherwise yield an
    // inherited member instead of a list of tables. An unknown schema gives an empty list.
    const tables = Object.hasOwn(schemasWithTables, rootTableSchema)
      ? schemasWithTables[rootTableSchema]
      : [];
    return (
      <div className="mappingSettings">
        {this.renderChoice(
          "Root Table Schema Name:",
          Object.keys(schemasWithTables),
          rootTableSchema,
          (schema) => updateJdvObjectRootTable(this.tree, { schema }),
        )}
        {this.renderChoice("Root Table Name:", tables, rootTableName, (table) =>
          updateJdvObjectRootTable(this.tree, { table }),
        )}
        <Divider vertical thickness={1} />
        <span className="expander" />
        <CopyButton
          id="jdvCopySql"
          aria-label="Copy SQL"
          disabled={isRefused}
          value={() => buildDataMappingViewSql(value)}
        />
        <Button
          id="jdvSqlPreview"
          disabled={isRefused}
          toggled={this.state.sqlPreview}
          data-tooltip="Toggle SQL Preview"
          onClick={() => this.setState(({ sqlPreview }) => ({ sqlPreview: !sqlPreview }))}
        >
          <Icon src={IconGlyph.Search} width={11} height={11} data-tooltip="inherit" />
          SQL Preview
        </Button>
      </div>
    );
  }

  /**
   * A chosen name that is not among the names has no item to stand for it, so a label shows it
   * instead; this happens when the stored root table is not in the list. A selection without a
   * name is ignored.
   */
  private renderChoice(
    caption: string,
    names: readonly string[],
    chosen: string,
    choose: (name: string) => void,
  ): ReactNode {
    return (
      <>
        <Label caption={caption} />
        <Dropdown
          aria-label={caption.replace(":", "")}
          selection={chosen}
          placeholder={chosen}
          selectedContent={names.includes(chosen) ? undefined : <Label caption={chosen} />}
          onSelect={(_final, [name]) => name !== undefined && choose(name)}
        >
          {names.map((name) => (
            <DropdownItem key={name} id={name} caption={name} />
          ))}
        </Dropdown>
      </>
    );
  }

  private readonly actions: MappingRowActions = {
    // Awaiting the action catches a plain throw and a rejected promise alike. The promise of
    // perform itself therefore does not reject over a failed action, and callers may drop it.
    perform: async (action) => {
      try {
        await action();
      } catch (error) {
        void ui.showErrorMessage(`An error occurred during execution: ${errorText(error)}`);
      }
    },
    addTable: async (row) => {
      const chosen = await this.addTableRef.current?.show();
      if (!chosen?.tableName) return;
      const { tableName: table, tableSchema: schema } = chosen;
      const added = await addTable(this.tree, row, { schema, table });
      // The rows below the new table exist only after its load. A refused table has no children
      // afterwards, and nothing is revealed.
      await added?.load?.done;
      // Its first row holds the columns that link it, which may still have to be chosen.
      const [first] = added?.children ?? [];
      if (first) await this.gridRef.current?.reveal(first.id);
    },
  };

  /** A stored view brings many tables, one shortly after the other: they are one change. */
  private readonly reportChange = (): void => {
    if (this.isGone) return;
    this.hasChanged = true;
    this.showRowsSoon();
  };

  private readonly showRowsSoon = (): void => {
    // Replacing the waiting frame joins changes: three tables that arrive before the next frame
    // cause one showRows.
    cancelAnimationFrame(this.nextFrame);
    this.nextFrame = requestAnimationFrame(this.showRows);
  };

  /**
   * Redraws for a new name pass through here as well, and hasChanged keeps them from being
   * reported as changes of the design. While the preview is shown there is no grid, so the refresh
   * is skipped.
   */
  private readonly showRows = (): void => {
    if (this.hasChanged) this.props.onDataChange?.(this.tree.value);
    this.hasChanged = false;
    this.gridRef.current?.refresh();
  };

  private readonly columns: ReadonlyArray<MappingGridColumn<JdvTreeItem>> = [
    {
      title: "Json",
      field: "json",
      widthGrow: 3,
      draw: (item) => jsonCell(this.tree, item, this.actions),
      edit: {
        label: "Key",
        // Rows that canRename turns down, such as the root's primary key or a column that is not
        // chosen, offer no text to edit.
        textOf: (item) => (canRename(item) ? item.field.jsonKeyname : undefined),
        accept: (item, name) => rename(this.tree, item, name),
      },
    },
    {
      title: "Relational",
      field: "relational",
      widthGrow: 3,
      draw: (item) => relationalCell(this.tree, item, this.actions),
    },
  ];
}

/**
 * An empty kind is a link without a known relationship and is styled like 1:1: "" gives jdv1To1,
 * and "1:n" gives jdv1Ton. Rows without a reference get neither class.
 */
function classesOf(item: JdvTreeItem): string {
  const { kind } = item.field.objectReference ?? {};
  return classNames(
    kind !== undefined && `jdvReference jdv${(kind || "1:1").replace(":", "To")}`,
    isNestedObject(item) && item.expanded && "jdvExpanded",
    item.firstItem && "jdvFirst",
    item.lastItem && "jdvLast",
  );
}
