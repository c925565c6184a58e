/*
 * Lets the user choose between migrating everything and picking exclusions, separately for objects
 * and for accounts. The lists of names come from the sub-step's data, while the choices live in
 * the filter model, which the grids below read and this component edits. Because the model is
 * changed in place, each edit has to be followed by a forced redraw.
 */
import { Component, type ReactNode } from "react";
import type { MigrationStepData, MigrationSubStepId } from "../../../protocol/migration-records";
import { CheckState } from "../../base";
import { Toggle } from "../../controls";
import type { SubStepViewProperties } from "../window-part";
import { UserFilterGrid } from "./account-grid";
import type { MigrationFilterInfo } from "./filter-info";
import { SchemaFilterGrid } from "./schema-grid";
import "./schemas.css";

/**
 * Partial, because the sub-step may have data before its contents are there.
 */
type SelectionData = Partial<MigrationStepData[MigrationSubStepId.SCHEMA_SELECTION]>;

/**
 * Connects the component to the window's state. That state declares the filter only as a
 * SchemaFilter, so the cast relies on the MigrationFilterInfo that this part puts into the initial
 * state.
 */
export function SchemaSelectionView({ state, subStep }: SubStepViewProperties): ReactNode {
  return (
    <SchemaSelection
      data={state.backendState[subStep.id]?.data as SelectionData | undefined}
      filterInfo={state.filterInfo as MigrationFilterInfo}
    />
  );
}

interface SchemaSelectionProperties {
  data?: SelectionData;
  filterInfo: MigrationFilterInfo;
}

/** What to leave out of the migration. It edits the filter in place and sends nothing itself. */
export class SchemaSelection extends Component<SchemaSelectionProperties> {
  override render(): ReactNode {
    const { data, filterInfo } = this.props;
    // Until the contents have arrived both lists are empty, and the toggles can already be used.
    const { accounts = [], schemas = [] } = data?.contents ?? {};
    const { migrateAllObjects, migrateAllUsers } = filterInfo;

    return (
      <div className="schema-selection">
        <p>
          By default, all schemas and their objects will be migrated to the target Ostra Vantor DB
          System, except for system schemas and system user accounts.
        </p>
        <Toggle
          id="migrateAllObjectsToggle"
          caption="Migrate All Objects"
          checkState={migrateAllObjects ? CheckState.Checked : CheckState.Unchecked}
          onChange={() => this.change(() => (filterInfo.migrateAllObjects = !migrateAllObjects))}
        />
        {!migrateAllObjects && (
          <>
            <p className="comment">
              To exclude schemas from being migrated, uncheck them in the grid below. You may also
              exclude all objects of a type or individual objects.
            </p>
            <p>
              Note: excluding objects that are dependencies of objects being migrated will result in
              a failed migration.
            </p>
            <SchemaFilterGrid
              schemas={schemas}
              filterInfo={filterInfo}
              onObjectTypeToggle={(type, included) =>
                this.change(() => filterInfo.setObjectTypeIncluded(type, included))
              }
              onSchemaToggle={(schema, included) =>
                this.change(() => filterInfo.setSchemaIncluded(schema, included))
              }
              onFilterInfoChange={() => this.forceUpdate()}
            />
          </>
        )}
        <Toggle
          id="migrateAllUsersToggle"
          caption="Migrate All User Accounts"
          checkState={migrateAllUsers ? CheckState.Checked : CheckState.Unchecked}
          onChange={() => this.change(() => (filterInfo.migrateAllUsers = !migrateAllUsers))}
        />
        {!migrateAllUsers && (
          <UserFilterGrid
            accounts={accounts.map((account) => {
              // Read once per render and used for both the tick and its opposite in the handler,
              // so a click reverses what the user sees.
              const isIncluded = filterInfo.isAccountIncluded(account);
              const onToggle = () =>
                this.change(() => filterInfo.setAccountIncluded(account, !isIncluded));
              return { caption: account, isIncluded, onToggle };
            })}
          />
        )}
      </div>
    );
  }

  /**
   * Runs the edit first and redraws afterwards. The props keep the same filter object, so without
   * forceUpdate the toggles and grids would go on showing the old choice. The result of the edit
   * is ignored, which lets callers pass a bare assignment.
   */
  private change(edit: () => unknown): void {
    edit();
    this.forceUpdate();
  }
}
