/*
 * Shows a dialog in which ticked objects are those left out of the migration. A call of show
 * fetches the names, marks the ones already excluded and opens the dialog. While it is open, ticks
 * live in the entries alone; the shared filter model changes only when the dialog is accepted, and
 * the owner hears of either outcome through onClose.
 */
import { createRef, type ReactNode } from "react";
import { CheckState, DialogResponseClosure } from "../../base";
import {
  type CheckListEntry,
  ComponentBase,
  type ComponentProperties,
  type DialogValues,
  ValueEditDialog,
} from "../../controls";
import type { MigrationFilterInfo, ObjectType } from "./filter-info";

interface SchemaFilterEditorProperties extends ComponentProperties {
  filterInfo: MigrationFilterInfo;
  onClose?(accepted: boolean, type: ObjectType, schema: string): void;
}

/** Chooses the objects of one type that stay behind in a schema. */
export class SchemaFilterEditor extends ComponentBase<SchemaFilterEditorProperties> {
  private readonly dialogRef = createRef<ValueEditDialog>();
  private type: ObjectType = "tables";
  private schema = "";
  private entries: CheckListEntry[] = [];
  /** The latest request: a slow answer to an earlier click opens nothing. */
  private requested = {};

  /**
   * Rejects when the fetch fails, before anything here but the request mark has changed, so the
   * caller has to handle the failure.
   */
  async show(type: ObjectType, schema: string): Promise<void> {
    // Each call makes a new object, and comparing identity tells two clicks apart even when they
    // ask for the same schema and type.
    const request = {};
    this.requested = request;
    const { filterInfo } = this.props;
    const names = await filterInfo.fetchSchemaObjects(schema, type);
    if (this.requested !== request) return;

    const excluded = new Set(filterInfo.getExcludedObjects(schema, type));
    // Set only after the wait, together with the entries: a dialog that is still open would
    // otherwise be saved under the wrong schema or type.
    this.type = type;
    this.schema = schema;
    this.entries = names.map((name) => ({
      data: {
        id: name,
        caption: name,
        checkState: excluded.has(name) ? CheckState.Checked : CheckState.Unchecked,
      },
    }));
    this.dialogRef.current?.show(this.createValues(), { title: "Select Objects to Migrate" });
  }

  override render(): ReactNode {
    return (
      <ValueEditDialog ref={this.dialogRef} id="schemaFilterEditor" onClose={this.handleClose} />
    );
  }

  /**
   * Read from the entries at each call, so it depends on the check list writing its ticks into the
   * very objects it was given.
   */
  private get selection(): string[] {
    return this.entries
      .filter(({ data }) => data.checkState === CheckState.Checked)
      .map(({ data }) => data.id);
  }

  private get description(): string {
    return this.entries.length > 0
      ? `${this.selection.length} objects excluded`
      : `There are no ${this.type} in this schema`;
  }

  private createValues(): DialogValues {
    const { entries, schema, type } = this;
    return {
      id: "schemaFilterEditor",
      sections: new Map([
        [
          "common",
          {
            values: {
              caption: {
                type: "description",
                caption: `Select ${type} from schema ${schema} to be excluded from the migration.`,
                horizontalSpan: entries.length > 0 ? 8 : 4,
              },
              filteredObjects: {
                type: "checkList",
                caption: `${type}:`,
                checkList: entries,
                description: this.description,
                horizontalSpan: 8,
                // The description was computed when the dialog opened; without this its count
                // would stay at the old number while ticks change.
                onChange: () =>
                  this.dialogRef.current?.updateInputDescription(
                    this.description,
                    "filteredObjects",
                  ),
              },
            },
          },
        ],
      ]),
    };
  }

  private handleClose = (closure: DialogResponseClosure): void => {
    const accepted = closure === DialogResponseClosure.Accept;
    const { schema, type } = this;
    // The whole selection is handed over, so an empty array is what says that nothing is excluded
    // any more.
    if (accepted) this.props.filterInfo.setExcludeList(schema, type, this.selection);
    this.props.onClose?.(accepted, type, schema);
  };
}
