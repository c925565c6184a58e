import { createRef, type MouseEvent, PureComponent, type ReactNode } from "react";
import { SelectionType, SetDataAction } from "../../base";
import {
  type ColumnDefinition,
  cellIcon,
  IconGlyph,
  type RowComponent,
  TreeGrid,
} from "../../controls";
import type { Account } from "./account";
import { accountColumns } from "./account-cells";
import type { RightsSection } from "./rights/rights-dialog";

interface AccountGridProperties {
  accounts: readonly Account[];
  partialRevokesEnabled: boolean;
  onOpen(account: Account): void;
  /** A number of roles or rights was clicked. */
  onShowRights(account: Account, section: RightsSection): void;
  onShowMenu(account: Account, anchor: DOMRect, byKeyboard: boolean): void;
}

/** Their numbers lead to an account's roles and rights. */
const rightsColumns: readonly RightsSection[] = ["roles", "globalPrivileges", "objectPrivileges"];

/** A double click there means nothing more than a click. */
const countColumns = ["roles", "globalPrivileges"];

/** All accounts, in the server's order until the user sorts them. Each row ends with its menu. */
export class AccountGrid extends PureComponent<AccountGridProperties> {
  private readonly gridRef = createRef<TreeGrid>();

  private readonly columns = accountColumns(() => this.props.partialRevokesEnabled).map(
    (column): ColumnDefinition => ({
      ...column,
      ...(!countColumns.includes(column.field!) && {
        cellDblClick: (_event, cell) => this.props.onOpen(cell.getData() as Account),
      }),
    }),
  );

  /** Rows alone: with new columns the grid would lay out each of thousands anew. */
  override componentDidUpdate(): void {
    const { accounts } = this.props;
    void this.gridRef.current?.setData(accounts as Account[], SetDataAction.Replace);
  }

  override render(): ReactNode {
    return (
      <div className="accountGrid" onContextMenu={this.showMenuOfSelected}>
        <TreeGrid
          aria-label="Accounts"
          ref={this.gridRef}
          columns={this.columns}
          tableData={this.props.accounts as Account[]}
          onFormatRow={this.addMenuButton}
          onRowContext={(event, row) => {
            const { clientX, clientY } = event as PointerEvent;
            this.showMenu(row, new DOMRect(clientX, clientY, 2, 2));
          }}
          onCellClick={(event, cell) => {
            const section = rightsColumns.find((column) => column === cell.getField());
            const isPill = (event.target as Element).closest(".pill") !== null;
            if (section && isPill) this.props.onShowRights(cell.getData() as Account, section);
          }}
          options={{
            layout: "fitColumns",
            rowHeight: 28,
            selectionType: SelectionType.Single,
            selectOnMouseDown: true,
            updateDataOnComponentUpdate: false,
            horizontalGridLines: true,
            alternatingRowBackgrounds: true,
            emptyText: "No matching accounts.",
          }}
        />
      </div>
    );
  }

  private showMenu(row: RowComponent, anchor: DOMRect, byKeyboard = false): void {
    this.gridRef.current?.deselectRow();
    row.select();
    this.props.onShowMenu(row.getData() as Account, anchor, byKeyboard);
  }

  /** The menu key means the selected row, wherever the pointer rests. */
  private readonly showMenuOfSelected = (event: MouseEvent): void => {
    event.preventDefault();
    const [row] = this.gridRef.current?.getSelectedRows() ?? [];
    const isByKeyboard = !(event.target as Element).closest(".tabulator-row");
    if (row && isByKeyboard) this.showMenu(row, row.getElement().getBoundingClientRect(), true);
  };

  private readonly addMenuButton = (row: RowComponent): void => {
    const element = row.getElement();
    element.querySelector(".moreActions")?.remove();
    const button = document.createElement("button");
    Object.assign(button, { type: "button", className: "moreActions", tabIndex: -1 });
    // For the pointer: the menu key does without, and the row's name is the account.
    button.ariaHidden = "true";
    button.dataset.tooltip = "More Actions";
    button.append(cellIcon(IconGlyph.KebabHorizontal));
    button.addEventListener("click", (event) => {
      event.stopPropagation();
      this.showMenu(row, button.getBoundingClientRect());
    });
    element.append(button);
  };
}
