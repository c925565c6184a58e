import { createRef, type ReactNode } from "react";
import { onDemand } from "../../app";
import { classNames, errorText, ui } from "../../base";
import {
  Button,
  type ComponentProperties,
  CopyButton,
  type CustomEditorProperties,
  Dropdown,
  DropdownItem,
  Icon,
  IconButton,
  IconGlyph,
  Input,
  Label,
  MappingGrid,
  type MappingGridColumn,
  ValueEditCustom,
} from "../../controls";
import type { ShellInterfaceSqlEditor } from "../../messaging";
import type { KaloDbObject } from "../../messaging/shell/kalo-records";
import { type EditedCell, editCell, textOfCell } from "./cell-edits";
import { type FieldActions, jsonCell, relationalCell } from "./field-cells";
import { FieldModel } from "./field-model";
import { performIconClick } from "./icon-actions";
import { buildDataMappingViewSql } from "./mapping-text";
import {
  currentObject,
  type EditedObject,
  isTableLike,
  type KaloFieldTreeItem,
  KaloFieldTreeItemType,
  type KaloObjectFieldEditorValues,
} from "./records";
import { updateKaloObjectFields } from "./write-back";
import "./field-editor.css";

export interface KaloFieldEditorProperties
  extends ComponentProperties,
    CustomEditorProperties<KaloObjectFieldEditorValues> {
  backend: ShellInterfaceSqlEditor;
  /** The object with what is entered around the editor; nothing while that is not valid. */
  getCurrentDbObject(): KaloDbObject | undefined;
}

const SqlText = onDemand(async () => (await import("../../main/editor/sql-text")).SqlText, {
  part: "The SQL preview",
});

const sdkLanguages = ["TypeScript"];

/** Lets the user shape the documents that a REST object gives, or the parameters of a routine. */
export class KaloObjectFieldEditor extends ValueEditCustom<
  KaloObjectFieldEditorValues,
  KaloFieldEditorProperties,
  { sqlPreview: boolean }
> {
  static readonly updateKaloObjectFields = updateKaloObjectFields;
  static readonly buildDataMappingViewSql = buildDataMappingViewSql;

  override state = { sqlPreview: false };

  private readonly gridRef = createRef<MappingGrid<KaloFieldTreeItem>>();
  private readonly model: FieldModel;
  private isGone = false;

  constructor(props: KaloFieldEditorProperties) {
    super(props);
    if (!props.values) {
      throw new Error(
        "The value of the KaloRestObjectFieldEditor custom control needs to be initialized.",
      );
    }
    this.model = FieldModel.of(props.values, props.backend.kalo);
    this.model.listeners = {
      changed: this.reportChange,
      failed: (error) => {
        if (!this.isGone) void ui.showErrorMessage(`Backend Error: ${errorText(error)}`);
      },
    };
  }

  override componentDidMount(): void {
    void this.model.start();
  }

  override componentWillUnmount(): void {
    this.isGone = true;
    super.componentWillUnmount();
  }

  override render(): ReactNode {
    const { values } = this.model;
    return (
      <div className="mappingEditor">
        {this.renderSettings()}
        {this.state.sqlPreview ? (
          <SqlText text={this.copySqlText()} />
        ) : (
          <MappingGrid
            ref={this.gridRef}
            columns={this.columns}
            items={() => values.currentTreeItems}
            onExpand={(item) => void this.perform(() => this.model.expand(item))}
            onCollapse={(item) => this.model.collapse(item)}
            classesOf={classesOf}
          />
        )}
      </div>
    );
  }

  private renderSettings(): ReactNode {
    const { values } = this.model;
    const { dbObject, kaloObjects } = values;
    const object = currentObject(values);
    const isProcedure = dbObject.objectType === "PROCEDURE";
    return (
      <div className="mappingSettings">
        <Label caption="DB Object:" />
        <Input
          id="dbObject"
          aria-label="DB Object"
          value={dbObject.name}
          onChange={this.dbObjectNameChanged}
          // A table that could not be read may have another name by now.
          onBlur={this.readAgain}
          onConfirm={this.readAgain}
        />
        {!isTableLike(dbObject) && (
          <Dropdown
            id="kaloObjectName"
            aria-label="Object"
            selection={object?.id}
            onSelect={(_final, [id]) => {
              const chosen = kaloObjects.find((one) => one.id === id);
              if (chosen && chosen !== object)
                this.perform(() => this.model.setCurrentKaloObject(chosen));
            }}
          >
            {kaloObjects.map((one) => (
              <DropdownItem key={one.id} id={one.id} caption={this.captionOf(one)} />
            ))}
          </Dropdown>
        )}
        {isProcedure && object && object.kind !== "PARAMETERS" && (
          <IconButton
            icon={IconGlyph.Remove}
            tooltip="Remove the current result set definition"
            aria-label="Remove result set"
            onClick={() => this.perform(() => this.model.removeCurrentKaloObject())}
          />
        )}
        {isProcedure && (
          <Button
            data-tooltip="Add a result set definition returned by this stored procedure"
            onClick={() => this.perform(() => this.model.addKaloObject())}
          >
            <Icon src={IconGlyph.Add} data-tooltip="inherit" />
            Add Result
          </Button>
        )}
        <span className="expander" />
        {!this.state.sqlPreview && (
          <Dropdown
            id="sdkLanguage"
            aria-label="SDK language"
            placeholder="SDK Language"
            data-tooltip="Select a SDK language to display the specific interface names and datatypes"
            optional
            selection={values.showSdkOptions}
            onSelect={(_final, [language]) => {
              values.showSdkOptions = language || undefined;
              this.reportChange();
            }}
          >
            {sdkLanguages.map((language) => (
              <DropdownItem key={language} id={language} caption={language} />
            ))}
          </Dropdown>
        )}
        {dbObject.objectType !== "SCRIPT" && (
          <>
            {/* A cell that is still open is taken over when it loses the focus. */}
            <CopyButton
              id="kaloCopySql"
              aria-label="Copy SQL"
              focusOnClick
              value={this.copySqlText}
            />
            <Button
              id="kaloSqlPreview"
              toggled={this.state.sqlPreview}
              focusOnClick
              data-tooltip="Toggle KALO SQL Preview"
              onClick={() => this.setState(({ sqlPreview }) => ({ sqlPreview: !sqlPreview }))}
            >
              <Icon src={IconGlyph.Search} width={11} height={11} data-tooltip="inherit" />
              SQL Preview
            </Button>
          </>
        )}
      </div>
    );
  }

  private captionOf(object: EditedObject): string {
    const { showSdkOptions } = this.model.values;
    if (showSdkOptions) return object.name;
    return object.kind === "PARAMETERS" ? "Parameters" : `Result ${object.position}`;
  }

  private readonly copySqlText = (): string => {
    const { values } = this.model;
    updateKaloObjectFields(values);
    const dbObject = this.props.getCurrentDbObject();
    if (!dbObject) return "";
    values.dbObject = dbObject;
    return buildDataMappingViewSql(values) ?? "";
  };

  private readonly dbObjectNameChanged = (event: unknown): void => {
    const { value } = (event as { target: HTMLInputElement }).target;
    this.model.values.dbObject.name = value;
    this.forceUpdate();
  };

  private readonly readAgain = (): void => void this.model.start();

  private async perform(action: () => unknown): Promise<void> {
    try {
      await action();
      this.reportChange();
    } catch (error) {
      void ui.showErrorMessage(`An error occurred during execution: ${errorText(error)}`);
    }
  }

  private readonly actions: FieldActions = {
    click: (item, action, operation) =>
      void this.perform(() => performIconClick(this.model, item, action, operation)),
    toggle: (item) => void this.perform(() => this.model.toggleEnabled(item)),
    reduce: (item, name) => void this.perform(() => this.model.reduce(item, name)),
    addField: (closing) =>
      void this.perform(async () => {
        const { id } = this.model.addNewField(closing);
        // Its name comes up for editing at once.
        await this.gridRef.current?.edit(id, "relational");
      }),
  };

  private readonly reportChange = (): void => {
    if (this.isGone) return;
    this.props.onDataChange?.(this.model.values);
    this.gridRef.current?.refresh();
  };

  private column(
    field: EditedCell,
    title: string,
    widthGrow: number,
  ): MappingGridColumn<KaloFieldTreeItem> {
    const draw = field === "json" ? jsonCell : relationalCell;
    return {
      title,
      field,
      widthGrow,
      draw: (item) => draw(this.model, item, this.actions),
      edit: {
        label: field === "json" ? "Field name" : "Column",
        textOf: (item) => textOfCell(this.model.values, item, field),
        accept: (item, text) => {
          editCell(this.model.values, item, field, text);
          this.reportChange();
        },
        select: (input) => {
          const colon = input.value.indexOf(":");
          if (/^new_?field/i.test(input.value)) input.select();
          else if (colon >= 0) input.setSelectionRange(colon, colon);
        },
      },
    };
  }

  private readonly columns = [
    this.column("json", "JSON", 2),
    this.column("relational", "Relational", 3),
  ];
}

function classesOf({ expanded, field, firstItem, lastItem, type }: KaloFieldTreeItem): string {
  const isReference = type === KaloFieldTreeItemType.Field && field.objectReference;
  return classNames(
    isReference && "kaloReference",
    expanded && "kaloExpanded",
    firstItem && "kaloFirst",
    lastItem && "kaloLast",
    type === KaloFieldTreeItemType.DeletedField && "kaloDeleted",
  );
}
