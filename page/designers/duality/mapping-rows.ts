/*
 * Turns a row of the mapping tree into the two cells that the grid shows, as DOM elements.
 * jsonCell and relationalCell pick a drawing by the kind of row, such as root, link, column or
 * nested object. The drawing reads the row's field and its validators, so what the checks found
 * appears as tooltips, invalid marks and disabled controls. Presses and choices run the functions
 * of row-actions through perform, while adding a table is passed on to the editor, which owns the
 * dialog.
 */
import { CheckState, classNames } from "../../base";
import {
  Assets,
  cellButton,
  cellCheckbox,
  cellChoice,
  cellElement,
  cellIcon,
} from "../../controls";
import type { JdvObjectReference } from "../../messaging/shell/duality-views";
import { isRefused } from "./checks";
import type { MappingTree } from "./mapping-tree";
import {
  isColumn,
  isNestedObject,
  type JdvFieldValidation,
  type JdvTreeItem,
  JdvTreeItemType,
  JdvValidationKind,
  listOf,
  referencedTable,
  tableOf,
  writtenTable,
} from "./records";
import {
  chooseLinkColumn,
  deleteTable,
  getAvailableCrudOp,
  type Operation,
  operationFlags,
  optionsOf,
  selectAll,
  toggleOperation,
  toggleSelected,
} from "./row-actions";

const { db, misc } = Assets;
const { ObjectReference, Table, Column, JsonKeyName } = JdvValidationKind;

/** What the rows of the tree ask of the editor around them. */
export interface MappingRowActions {
  /** Does what a control stands for, and tells the user when it fails. */
  perform(action: () => unknown): void;
  /**
   * Left to the editor, because it has to ask for the table first and reveal the new rows in the
   * grid afterwards.
   */
  addTable(row: JdvTreeItem): Promise<void>;
}

/**
 * The empty values let a condition stand in the place of a part, as in !problem && quiet("{").
 */
type Part = HTMLElement | string | undefined | false;

const content = (...parts: Part[]) => cellElement("cellContent", ...parts);
const icon = (src: string, tooltip?: string) => withTooltip(cellIcon(src), tooltip);
const quiet = (text: string) => cellElement("mappingMark", text);

/**
 * Returns the element it was given, so that calls can be nested. Without a text the element keeps
 * whatever tooltip it has.
 */
function withTooltip(element: HTMLElement, tooltip?: string): HTMLElement {
  if (tooltip) element.dataset.tooltip = tooltip;
  return element;
}

/** A name, with what is wrong about it. */
function nameText(text: string, problem?: JdvFieldValidation, isOff = false): HTMLElement {
  // An empty name becomes a no-break space, so the element still holds a character.
  const element = cellElement(
    classNames("ellipsis", "mappingName", problem && "invalid", isOff && "off"),
    text || "\u00a0",
  );
  return withTooltip(element, problem?.message ?? "expand");
}

/** The JSON side of a row. */
export function jsonCell(
  tree: MappingTree,
  row: JdvTreeItem,
  actions: MappingRowActions,
): HTMLElement {
  switch (row.type) {
    case JdvTreeItemType.ObjectStart:
      // An opening row without a parent belongs to the root table. With one, the parent is the
      // nested object's own row, and the cell shows how the two tables are linked.
      return row.parent ? linkCell(tree, row, row.parent, actions) : rootCell(tree, row, actions);
    case JdvTreeItemType.ObjectEnd:
      return content(quiet(closingMark(row)));
    default:
      return fieldCell(tree, row, actions);
  }
}

/**
 * Mirrors the opening bracket of linkCell: "[ {" for 1:n is closed by "}, ... ]", other known
 * kinds and the root by "}". A nested table whose kind is empty shows no bracket at either end.
 */
function closingMark({ field, parent }: JdvTreeItem): string {
  const kind = field.objectReference?.kind;
  if (!parent || kind) return kind === "1:n" ? "}, ... ]" : "}";
  return "";
}

function rootCell(tree: MappingTree, row: JdvTreeItem, actions: MappingRowActions): HTMLElement {
  const { name } = tree.value.jdvViewInfo;
  // What isRefused returns is the record with its message, not a boolean. A refused root loses its
  // brace and its buttons, as there are no fields to choose from.
  const problem = isRefused(row, Table);
  return content(
    ...(name ? [icon(db.jsonObjectIcon), nameText(name, problem), !problem && quiet("{")] : []),
    ...(problem ? [] : [...tableActions(tree, row, actions), quiet("…")]),
  );
}

function tableActions(tree: MappingTree, row: JdvTreeItem, actions: MappingRowActions): Part[] {
  const button = (label: string, src: string, onPress: () => unknown) =>
    cellButton({
      label,
      tooltip: label,
      icon: src,
      onPress: () => actions.perform(onPress),
    });
  return [
    button("Select all fields", misc.checkAllIcon, () => selectAll(tree, row, true)),
    button("Deselect all fields", misc.checkNoneIcon, () => selectAll(tree, row, false)),
    button("Add table", misc.addIcon, () => actions.addTable(row)),
  ];
}

function linkCell(
  tree: MappingTree,
  row: JdvTreeItem,
  owner: JdvTreeItem,
  { perform }: MappingRowActions,
): HTMLElement {
  const { value } = tree;
  const reference = row.field.objectReference!;
  // The problem is read from the owner, because the link is checked on the nested object's row and
  // not on the opening row drawn here. Both choosers are marked together.
  const problem = isRefused(owner, ObjectReference);
  const choice = (
    label: string,
    side: "baseColumn" | "referencedColumn",
    rows: readonly JdvTreeItem[],
  ) =>
    cellChoice({
      label,
      tooltip: problem?.message ?? label,
      choices: rows.filter(isColumn).map(({ field }) => field.dbName),
      chosen: reference[side],
      isInvalid: problem !== undefined,
      onChoose: (column) => perform(() => chooseLinkColumn(tree, row, side, column)),
    });
  return content(
    choice("Columns of parent table", "baseColumn", listOf(value, owner)),
    icon(linkIcon(reference)),
    choice("Columns of child table", "referencedColumn", owner.children ?? []),
    reference.kind !== "" && quiet(reference.kind === "1:n" ? "[ {" : "{"),
  );
}

/**
 * Gives n:1 the same icon as 1:1; relationalCell tests for n:1 itself before it falls back to
 * this.
 */
const linkIcon = ({ kind }: JdvObjectReference) =>
  kind === "1:n" ? db.schemaTableForeignKey1NIcon : db.schemaTableForeignKey11Icon;

function fieldCell(tree: MappingTree, row: JdvTreeItem, actions: MappingRowActions): HTMLElement {
  const { field, type, validators } = row;
  const isNested = isNestedObject(row);
  const refusal = isNested ? validators.get(Table) : undefined;
  const unsupported = validators.get(Column);
  // A problem with the key comes first; the refusal of the table shows on the name only when the
  // key is fine.
  const keyProblem = isRefused(row, JsonKeyName) ?? (isNested ? isRefused(row, Table) : undefined);
  const removal =
    isNested &&
    cellButton({
      label: "Delete table",
      tooltip: "Delete table",
      icon: misc.removeIcon,
      onPress: () => actions.perform(() => deleteTable(tree, row)),
    });
  // A column's record locks the checkbox only if it is flagged unsupported, yet its message serves
  // as tooltip either way. For a nested object, the table buttons need a chosen row, while the
  // delete button stays when the row is not chosen.
  return content(
    cellCheckbox({
      label: field.jsonKeyname,
      state: field.selected ? CheckState.Checked : CheckState.Unchecked,
      disabled:
        type === JdvTreeItemType.Placeholder || refusal !== undefined || unsupported?.unsupported,
      tooltip: refusal?.message ?? unsupported?.message,
      onToggle: () => actions.perform(() => toggleSelected(tree, row)),
    }),
    nameText(field.jsonKeyname, keyProblem, isNested && !field.selected),
    ...(isNested
      ? [...(field.selected ? tableActions(tree, row, actions) : []), removal, quiet("…")]
      : []),
  );
}

/** The relational side of a row. */
export function relationalCell(
  tree: MappingTree,
  row: JdvTreeItem,
  actions: MappingRowActions,
): HTMLElement {
  const { field } = row;
  if (row.type === JdvTreeItemType.ObjectStart && !row.parent) {
    const problem = isRefused(row, Table);
    return content(
      icon(db.tableIcon),
      nameText(writtenTable(tableOf(tree.value)), problem),
      ...(problem ? [] : operationFlagsOf(tree, row, actions)),
    );
  }
  if (isColumn(row)) {
    const [src, tooltip] = columnLook(row);
    return content(icon(misc.arrowIcon), icon(src, tooltip), nameText(field.dbName));
  }
  // Rows that are neither a column nor a nested object, such as a closing row, leave this side
  // empty.
  if (!isNestedObject(row)) return content();
  const reference = field.objectReference!;
  const { schema, table } = referencedTable(reference)!;
  // With a table the name reads like "shop.orders"; as long as none is chosen, the schema stands
  // alone. An empty kind turns the tooltip into "Table with no PK-FK relationship".
  return content(
    icon(misc.arrowIcon),
    icon(
      reference.kind === "n:1" ? db.schemaTableForeignKey1NIcon : linkIcon(reference),
      `Table with ${reference.kind ? `a ${reference.kind}` : "no PK-FK"} relationship`,
    ),
    icon(db.tableIcon),
    nameText(table ? writtenTable({ schema, table }) : schema, isRefused(row, Table)),
    ...(field.selected ? operationFlagsOf(tree, row, actions) : []),
  );
}

/**
 * The primary key is tested first, since such a column is also NOT NULL and would otherwise get
 * the plainer icon. A row without column facts looks nullable.
 */
function columnLook({ field: { dbColumn } }: JdvTreeItem): [src: string, tooltip: string] {
  if (dbColumn?.isPrimary) return [db.columnPkIcon, "Primary key column"];
  return dbColumn?.notNull
    ? [db.columnNotNullIcon, "Table column that must not be NULL"]
    : [db.columnNullableIcon, "Table column"];
}

/**
 * Draws a button per operation, in the order of operationFlags. One that is not offered for the
 * row stays visible but disabled, and a missing option counts as off. The root shows the whole
 * word, nested tables three letters: "INSERT" becomes "INS".
 */
function operationFlagsOf(
  tree: MappingTree,
  row: JdvTreeItem,
  { perform }: MappingRowActions,
): HTMLElement[] {
  const options = optionsOf(tree.value, row);
  const offered = getAvailableCrudOp(row);
  const isRoot = !isNestedObject(row);
  return (Object.keys(operationFlags) as Operation[]).map((operation) => {
    const isOffered = offered.includes(operation);
    return cellButton({
      label: operation,
      text: isRoot ? operation : operation.slice(0, 3),
      isOn: options?.[operationFlags[operation]] ?? false,
      disabled: !isOffered,
      tooltip: isOffered
        ? `Allow ${operation} operations on this object`
        : `${operation} operation not supported for this object`,
      onPress: () => perform(() => toggleOperation(tree, row, operation)),
    });
  });
}
