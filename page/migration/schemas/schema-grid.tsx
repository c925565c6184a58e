/*
 * Draws a grid with one row per schema and one column per object type, where each cell tells how
 * many objects are migrated. Every count comes from the filter model at render time; ticks go up
 * to the owner, which edits the model and renders again. A click on a count opens the editor
 * dialog, which writes to the model itself, so the owner is then only told to redraw. After
 * mounting, the grid fetches the names it needs for correct counts.
 */
import { Component, createRef, memo, type ReactNode } from "react";
import { CheckState } from "../../base";
import { Button, Checkbox } from "../../controls";
import { showFailure } from "../plan/failures";
import { type MigrationFilterInfo, type ObjectType, objectTypes } from "./filter-info";
import { FilterTable } from "./filter-table";
import { SchemaFilterEditor } from "./object-picker";

export interface SchemaFilterGridProperties {
  schemas: readonly string[];
  filterInfo: MigrationFilterInfo;
  onObjectTypeToggle(type: ObjectType, included: boolean): void;
  onSchemaToggle(schema: string, included: boolean): void;
  onFilterInfoChange(): void;
}

/** The schemas of the source with the objects of each type that are migrated. */
export class SchemaFilterGrid extends Component<SchemaFilterGridProperties> {
  private readonly editorRef = createRef<SchemaFilterEditor>();

  override componentDidMount(): void {
    void this.countObjects().catch(showFailure);
  }

  override render(): ReactNode {
    const { filterInfo, onFilterInfoChange, schemas } = this.props;
    return (
      <>
        <FilterTable
          className="schema-filter-grid-table"
          header={
            <>
              <span role="columnheader">Schema</span>
              {objectTypes.map(this.renderTypeHeader)}
            </>
          }
          count={schemas.length}
          renderRow={(index) => this.renderSchema(schemas[index])}
        />
        <SchemaFilterEditor
          ref={this.editorRef}
          filterInfo={filterInfo}
          onClose={(accepted) => accepted && onFilterInfoChange()}
        />
      </>
    );
  }

  /**
   * A type for which the model answers undefined cannot be switched as a whole, so its header is
   * plain text without a checkbox.
   */
  private renderTypeHeader = (type: ObjectType): ReactNode => {
    const { filterInfo, onObjectTypeToggle } = this.props;
    const isIncluded = filterInfo.isObjectTypeIncluded(type);
    const caption = type[0].toUpperCase() + type.slice(1);
    return (
      <span key={type} role="columnheader">
        {isIncluded === undefined ? (
          caption
        ) : (
          <Checkbox
            caption={caption}
            checkState={isIncluded ? CheckState.Checked : CheckState.Unchecked}
            onChange={() => onObjectTypeToggle(type, !isIncluded)}
          />
        )}
      </span>
    );
  };

  private renderSchema(schema: string): ReactNode {
    const { filterInfo } = this.props;
    const isIncluded = filterInfo.isSchemaIncluded(schema);
    // Comparing with false lets undefined through: a type without a switch of its own still gets
    // its count. A dash means that the schema or the whole type is left out, and such a cell
    // offers no button.
    const cells = objectTypes.map((type) =>
      isIncluded && filterInfo.isObjectTypeIncluded(type) !== false
        ? this.describeObjects(schema, type)
        : "-",
    );
    return (
      <SchemaRow
        schema={schema}
        isIncluded={isIncluded}
        cells={cells.join()}
        onToggle={this.toggleSchema}
        onPick={this.pickObjects}
      />
    );
  }

  /**
   * This handler and the next are fields, so they stay the same function across renders. Arrows
   * written inside renderSchema would differ each time and make the memoized row draw again on
   * every change.
   */
  private toggleSchema = (schema: string, included: boolean): void =>
    this.props.onSchemaToggle(schema, included);

  private pickObjects = (type: ObjectType, schema: string): void =>
    void this.editorRef.current?.show(type, schema).catch(showFailure);

  /**
   * Names that were never fetched count as an empty list, which gives "all", since 0 is not less
   * than 0. With a, b and c fetched and b excluded, 2 is less than 3 and the text is "2 of 3".
   */
  private describeObjects(schema: string, type: ObjectType): string {
    const { filterInfo } = this.props;
    const objects = filterInfo.getSchemaObjects(schema, type) ?? [];
    const excluded = new Set(filterInfo.getExcludedObjects(schema, type));
    const migrated = objects.filter((name) => !excluded.has(name)).length;
    return migrated < objects.length ? `${migrated} of ${objects.length}` : "all";
  }

  /** Objects left out in an earlier session would otherwise hide behind an "all". */
  private async countObjects(): Promise<void> {
    const { filterInfo } = this.props;
    // The keys are copied first, because the loop waits between schemas and the map could change
    // meanwhile.
    for (const schema of [...filterInfo.schemas.keys()]) {
      for (const type of objectTypes) {
        // Without exclusions "all" is already right, so no request is spent on that pair.
        if (filterInfo.getExcludedObjects(schema, type).length === 0) continue;
        // Requests run one after the other, and a failure ends the loop, leaving the remaining
        // cells as they were.
        await filterInfo.fetchSchemaObjects(schema, type);
        // The names arrive inside the model, where React sees no change, so each count has to be
        // drawn explicitly.
        this.forceUpdate();
      }
    }
  }
}

interface SchemaRowProperties {
  schema: string;
  isIncluded: boolean;
  /** What each type's cell says, as one text: a row is drawn again only when it has changed. */
  cells: string;
  onToggle(schema: string, included: boolean): void;
  onPick(type: ObjectType, schema: string): void;
}

/**
 * The shallow comparison of memo works here because the props are strings, a boolean and two
 * stable handlers.
 */
const SchemaRow = memo(
  ({ cells, isIncluded, onPick, onToggle, schema }: SchemaRowProperties): ReactNode => (
    <>
      <span role="cell">
        <Checkbox
          data-tooltip="Exclude this schema"
          checkState={isIncluded ? CheckState.Checked : CheckState.Unchecked}
          onChange={() => onToggle(schema, !isIncluded)}
        >
          <span className="ellipsis">{schema}</span>
        </Checkbox>
      </span>
      {cells.split(",").map((text, index) => {
        // Texts are matched to types by position, so cells must keep the order of objectTypes and
        // no text may contain a comma: "all,2 of 3,-" gives three cells.
        const type = objectTypes[index];
        return (
          <span key={type} role="cell">
            {text === "-" ? (
              text
            ) : (
              <Button
                appearance="flat"
                focusOnClick={false}
                tabIndex={-1}
                caption={text}
                data-tooltip={`Click to select ${type} to include or exclude`}
                onClick={() => onPick(type, schema)}
              />
            )}
          </span>
        );
      })}
    </>
  ),
);
