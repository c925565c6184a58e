import { writeJson } from "../../../protocol/exact-json";
import { CheckState, classNames } from "../../base";
import {
  Assets,
  cellButton,
  cellCheckbox,
  cellChoice,
  cellElement,
  cellIcon,
} from "../../controls";
import type { FieldModel } from "./field-model";
import {
  type CrudOperation,
  isOperationAllowed,
  isPlainField,
  KaloFieldIconAction,
} from "./icon-actions";
import {
  columnText,
  currentObject,
  isField,
  isLoaded,
  isRoutine,
  isTableLike,
  type KaloFieldTreeItem,
  KaloFieldTreeItemType,
  type KaloObjectOptions,
} from "./records";
import { getJsonFieldDatatype, getKaloObjectName } from "./sdk-types";

export interface FieldActions {
  click(item: KaloFieldTreeItem, action: KaloFieldIconAction, operation?: CrudOperation): void;
  toggle(item: KaloFieldTreeItem): void;
  reduce(item: KaloFieldTreeItem, column: string): void;
  addField(closing: KaloFieldTreeItem): void;
}

const { db, misc } = Assets;
const mark = (text: string) => cellElement("mappingMark", text);

/** The document that clients get. */
export function jsonCell(
  model: FieldModel,
  item: KaloFieldTreeItem,
  actions: FieldActions,
): HTMLElement {
  const { field, parent, type } = item;
  const { values } = model;
  const object = currentObject(values);
  const isList = parent?.field.objectReference?.referenceMapping.kind === "1:n";
  switch (type) {
    case KaloFieldTreeItemType.ObjectHeader: {
      if (parent) {
        const hasType = values.showSdkOptions !== undefined;
        const type = hasType && mark(getJsonFieldDatatype(values, field));
        return cellElement("cellContent", type, mark(isList ? "[ {" : "{"));
      }
      const name = object ? getKaloObjectName(object, values.showSdkOptions) : "Not defined";
      return cellElement(
        "cellContent",
        cellIcon(Assets.kalo.dbObjectIcon),
        cellElement("mappingName", name),
        mark("{"),
        ...headerIcons(model, item, actions),
      );
    }
    case KaloFieldTreeItemType.ObjectClosing: {
      const canAdd =
        !parent && values.dbObject.objectType === "PROCEDURE" && object?.kind === "RESULT";
      const add = cellButton({
        label: "Add a field",
        icon: misc.addIcon,
        onPress: () => actions.addField(item),
      });
      return cellElement("cellContent", canAdd && add, mark(isList ? "}, ... ]" : "}"));
    }
    case KaloFieldTreeItemType.LoadingPlaceholder:
      return cellElement("cellContent", cellElement("mappingName off", field.name));
    default:
      return fieldCell(model, item, actions);
  }
}

function headerIcons(
  { values }: FieldModel,
  item: KaloFieldTreeItem,
  actions: FieldActions,
): HTMLElement[] {
  const { dbObject } = values;
  if (dbObject.objectType === "SCRIPT") return [];
  const { DeselectAll, SelectAll, ToggleNoCheck } = KaloFieldIconAction;
  const object = currentObject(values);
  const isChecked = !(isRoutine(dbObject) && object?.kind === "RESULT");
  const options = object?.options as KaloObjectOptions | undefined;
  const icons: OptionIcon[] = [
    ...(isChecked ? [noCheckOf(options, ToggleNoCheck)] : []),
    [misc.checkAllIcon, false, "Select all fields", SelectAll],
    [misc.checkNoneIcon, false, "Deselect all fields", DeselectAll],
  ];
  return [...icons.map((icon) => iconButton(item, actions, icon)), mark("…")];
}

const noCheckOf = (options: KaloObjectOptions = {}, action: KaloFieldIconAction): OptionIcon => [
  misc.noCheckIcon,
  Boolean(options.dataMappingViewNoCheck),
  "Disable ETAG calculations for this table.",
  action,
];

function iconButton(
  item: KaloFieldTreeItem,
  actions: FieldActions,
  [icon, isOn, tooltip, action]: OptionIcon,
): HTMLElement {
  const onPress = () => action !== undefined && actions.click(item, action);
  return cellButton({
    label: tooltip,
    tooltip,
    icon,
    isOn,
    disabled: action === undefined,
    onPress,
  });
}

function fieldCell(model: FieldModel, item: KaloFieldTreeItem, actions: FieldActions): HTMLElement {
  const { field, unnested } = item;
  const { enabled, name, objectReference: reference } = field;
  const isMerged = Boolean(reference?.unnest);
  const box = cellCheckbox({
    label: name,
    state: isMerged
      ? CheckState.Indeterminate
      : enabled
        ? CheckState.Checked
        : CheckState.Unchecked,
    disabled: isMerged,
    onToggle: () => actions.toggle(item),
  });
  return cellElement(
    "cellContent",
    box,
    cellElement(classNames("mappingName", (isMerged || !enabled) && "off"), name),
    unnested &&
      cellElement("mappingMark", "(", cellIcon(misc.unnestIcon), `${unnested.referenceFieldName})`),
    model.values.showSdkOptions !== undefined && typeMark(model, item),
    ...optionIcons(model, item, actions),
    reference && unnestSwitch(item, actions),
  );
}

function typeMark({ values }: FieldModel, { field }: KaloFieldTreeItem): HTMLElement {
  const list = field.dbColumn?.isArray ? "[ ]" : "";
  const text = `: ${list}${getJsonFieldDatatype(values, field)}`;
  const element = cellElement("mappingMark kaloType", text);
  if (field.jsonSchemaDef) {
    element.dataset.tooltip = writeJson(field.jsonSchemaDef, { indent: "    " });
  }
  return element;
}

type OptionIcon = readonly [
  icon: string,
  isOn: boolean,
  tooltip: string,
  action?: KaloFieldIconAction,
];

function optionIcons(
  model: FieldModel,
  item: KaloFieldTreeItem,
  actions: FieldActions,
): Array<HTMLElement | false> {
  const { field, parent } = item;
  const { dbObject } = model.values;
  const object = currentObject(model.values);
  const reference = field.objectReference;
  const owner = parent?.field.objectReference ?? object;
  const icons: OptionIcon[] = [];
  const {
    DeleteField,
    DeselectAll,
    SelectAll,
    ToggleFiltering,
    ToggleKey,
    ToggleNoCheck,
    ToggleNoUpdate,
    ToggleRowOwnership,
    ToggleSorting,
  } = KaloFieldIconAction;
  if (isPlainField(model, item)) {
    const isOwner = owner?.rowOwnershipFieldId === field.id;
    icons.push([misc.rowOwnershipIcon, isOwner, "Set as row ownership field", ToggleRowOwnership]);
    if (isTableLike(dbObject)) {
      const isKey = Boolean(field.storedDbColumn?.isPrimary);
      icons.push(
        [misc.isKeyIcon, isKey, "Include field in object composite key", ToggleKey],
        [
          misc.allowSortingIcon,
          field.allowSorting,
          "Allow sorting operations using this field",
          ToggleSorting,
        ],
        [
          misc.noFilterIcon,
          !field.allowFiltering,
          "Prevent filtering operations on this field",
          ToggleFiltering,
        ],
        [misc.noUpdateIcon, field.noUpdate, "Prevent updates on this field", ToggleNoUpdate],
        [
          misc.noCheckIcon,
          field.noCheck,
          "Exclude this field from ETAG calculations",
          ToggleNoCheck,
        ],
      );
    }
    if (object?.kind === "PARAMETERS" && dbObject.objectType !== "FUNCTION") {
      const { in: isIn, out: isOut } = field.dbColumn ?? {};
      icons.push(
        isIn && isOut
          ? [misc.inOutIcon, true, "INOUT parameter"]
          : isOut
            ? [misc.outIcon, true, "OUT parameter"]
            : [misc.inIcon, true, "IN parameter"],
      );
    }
  } else if (reference) {
    icons.push(
      noCheckOf(reference.options as KaloObjectOptions | undefined, ToggleNoCheck),
      [misc.checkAllIcon, false, "Select all fields", SelectAll],
      [misc.checkNoneIcon, false, "Deselect all fields", DeselectAll],
    );
  }
  if (isRoutine(dbObject) && object?.kind === "RESULT") {
    icons.push([misc.closeIcon, false, "Delete field", DeleteField]);
  }
  const isAllSet = icons.every(([icon, isOn]) => isOn || icon === misc.isKeyIcon);
  return [...icons.map((icon) => iconButton(item, actions, icon)), !isAllSet && mark("…")];
}

function unnestSwitch(item: KaloFieldTreeItem, actions: FieldActions): HTMLElement | undefined {
  const reference = item.field.objectReference;
  if (!reference || reference.referenceMapping.kind === "1:n") return undefined;
  if (reference.reduceToValueOfFieldId) return undefined;
  return cellButton({
    label: "Unnest",
    tooltip: "Merge columns of the referenced table into this JSON object",
    icon: misc.unnestIcon,
    text: "Unnest",
    isOn: reference.unnest,
    onPress: () => actions.click(item, KaloFieldIconAction.ToggleUnnest),
  });
}

const objectIcons: Record<string, string> = {
  VIEW: db.viewIcon,
  PROCEDURE: db.procedureIcon,
  FUNCTION: db.functionIcon,
  SCRIPT: db.functionIcon,
};

const relations = {
  "1:1": [db.schemaTableForeignKey11Icon, "Table with a 1:1 relationship"],
  "n:1": [db.schemaTableForeignKey1NIcon, "Table with a n:1 relationship"],
  "1:n": [db.schemaTableForeignKey1NIcon, "Table with a 1:n relationship"],
} as const;

/** Where the fields come from. */
export function relationalCell(
  model: FieldModel,
  item: KaloFieldTreeItem,
  actions: FieldActions,
): HTMLElement {
  const { field, parent, type } = item;
  const { dbObject, dbSchemaName, showSdkOptions } = model.values;
  if (type === KaloFieldTreeItemType.ObjectHeader) {
    const icon = cellIcon(objectIcons[dbObject.objectType] ?? db.tableIcon);
    const owner = parent?.field.objectReference?.referenceMapping;
    if (parent) {
      if (showSdkOptions === undefined || !owner) return cellElement("cellContent");
      const table = [owner.referencedSchema, owner.referencedTable]
        .filter((part) => part)
        .join(".");
      return cellElement("cellContent", icon, cellElement("mappingName", table));
    }
    const name = cellElement("mappingName", `${dbSchemaName}.${dbObject.name}`);
    name.dataset.tooltip = "Database schema table";
    const switches = isTableLike(dbObject) ? crudSwitches(model, item, actions) : [];
    return cellElement("cellContent", icon, name, ...switches);
  }
  if (type !== KaloFieldTreeItemType.Field && type !== KaloFieldTreeItemType.DeletedField) {
    return cellElement("cellContent");
  }
  const reference = field.objectReference;
  if (!reference) {
    const { dbColumn: column } = field;
    const [source, tooltip] = column?.isPrimary
      ? [db.columnPkIcon, "Primary key column"]
      : column?.notNull
        ? [db.columnNotNullIcon, "Table column that must not be NULL"]
        : [db.columnNullableIcon, "Table column"];
    const icon = cellIcon(source);
    icon.dataset.tooltip = tooltip;
    const datatype = `${column?.datatype.toUpperCase()}${column?.isArray ? "[ ]" : ""}`;
    return cellElement(
      "cellContent",
      cellIcon(misc.arrowIcon),
      icon,
      cellElement("mappingName", columnText(item)),
      showSdkOptions !== undefined && mark(datatype),
    );
  }
  const { kind, referencedSchema, referencedTable } = reference.referenceMapping;
  const [source, tooltip] = relations[kind];
  const relation = cellIcon(source);
  relation.dataset.tooltip = tooltip;
  const table = [referencedSchema, referencedTable].filter((part) => part).join(".");
  const hasSwitches = field.enabled && dbObject.objectType !== "SCRIPT";
  return cellElement(
    "cellContent",
    cellIcon(misc.arrowIcon),
    relation,
    cellIcon(db.tableIcon),
    cellElement("mappingName", table),
    ...(hasSwitches ? crudSwitches(model, item, actions) : []),
    kind === "1:n" && isLoaded(item) && reduction(item, actions),
  );
}

function crudSwitches(
  model: FieldModel,
  item: KaloFieldTreeItem,
  actions: FieldActions,
): HTMLElement[] {
  const isHeader = item.type === KaloFieldTreeItemType.ObjectHeader;
  const reference = isHeader ? undefined : item.field.objectReference;
  const operations: CrudOperation[] =
    reference?.referenceMapping.kind === "n:1" ? ["UPDATE"] : ["INSERT", "UPDATE", "DELETE"];
  const isWhole = isHeader || operations.length === 1;
  return operations.map((operation) =>
    cellButton({
      label: operation,
      text: isWhole ? operation : operation.slice(0, 3),
      tooltip: `Allow ${operation} operations on this object`,
      isOn: isOperationAllowed(model, item, operation),
      disabled: Boolean(reference?.reduceToValueOfFieldId),
      onPress: () => actions.click(item, KaloFieldIconAction.ToggleCrudOperation, operation),
    }),
  );
}

function reduction(item: KaloFieldTreeItem, actions: FieldActions): HTMLElement {
  const columns = (item.children ?? []).filter((one) => isField(one) && columnText(one));
  const target = item.field.objectReference?.reduceToValueOfFieldId;
  return cellChoice({
    label: "Unnest field",
    placeholder: "Unnest field ...",
    tooltip: "Display selected field instead of the object. Updates will be disabled",
    choices: columns.map(columnText),
    chosen: columns.filter(({ field }) => field.id === target).map(columnText)[0],
    optional: true,
    onChoose: (name) => actions.reduce(item, name),
  });
}
