import { createRef, type ReactNode } from "react";
import {
  Button,
  ComponentBase,
  type ComponentProperties,
  ContentAlignment,
  Dialog,
  Dropdown,
  DropdownItem,
  Grid,
  GridCell,
  Icon,
  IconGlyph,
  Label,
} from "../../controls";

export interface ChosenTable {
  tableSchema: string;
  tableName: string;
}

interface AddTableProperties extends ComponentProperties {
  schemasWithTables: Readonly<Record<string, readonly string[]>>;
}

const nothing: ChosenTable = { tableSchema: "", tableName: "" };

/** Asks for the table that is to stand below another one. */
export class JdvObjectAddTableDialog extends ComponentBase<AddTableProperties, ChosenTable> {
  override state: ChosenTable = nothing;

  private readonly dialogRef = createRef<Dialog>();
  private answer?: (chosen?: ChosenTable) => void;

  /** Resolves with nothing when the user gives up. */
  show(): Promise<ChosenTable | undefined> {
    this.setState(nothing, () => this.dialogRef.current?.open());
    return new Promise((resolve) => {
      this.answer = resolve;
    });
  }

  override render(): ReactNode {
    const { schemasWithTables } = this.props;
    const { tableName, tableSchema } = this.state;
    const tables = Object.hasOwn(schemasWithTables, tableSchema)
      ? schemasWithTables[tableSchema]
      : [];
    return (
      <Dialog
        ref={this.dialogRef}
        id="jdvAddTableDialog"
        className="jdvAddTable"
        caption={
          <>
            <Icon src={IconGlyph.Add} />
            <Label caption="Add Child Table" />
          </>
        }
        content={
          <Grid columns={[20, 110, "auto", 20]} rowGap={5} columnGap={5}>
            {this.renderLine(
              "Table Schema:",
              Object.keys(schemasWithTables),
              tableSchema,
              (schema) => this.setState({ tableSchema: schema, tableName: "" }),
            )}
            {this.renderLine("Table Name:", tables, tableName, (table) =>
              this.setState({ tableName: table }),
            )}
          </Grid>
        }
        actions={{
          end: [
            <Button key="ok" id="ok" isDefault caption="OK" onClick={() => this.close(false)} />,
            <Button key="cancel" id="cancel" caption="Cancel" onClick={() => this.close(true)} />,
          ],
        }}
        onClose={(isCancelled) => this.answer?.(isCancelled ? undefined : this.state)}
      />
    );
  }

  private renderLine(
    caption: string,
    names: readonly string[],
    chosen: string,
    choose: (name: string) => void,
  ): ReactNode {
    return [
      <GridCell key={`${caption} 0`} />,
      <GridCell key={`${caption} 1`} crossAlignment={ContentAlignment.Center}>
        <Label caption={caption} />
      </GridCell>,
      <GridCell key={`${caption} 2`}>
        <Dropdown
          aria-label={caption.replace(":", "")}
          autoFocus={caption === "Table Schema:"}
          selection={chosen || undefined}
          placeholder={chosen}
          onSelect={(_final, selection) => choose([...selection][0] ?? "")}
        >
          {names.map((name) => (
            <DropdownItem key={name} id={name} caption={name} />
          ))}
        </Dropdown>
      </GridCell>,
      <GridCell key={`${caption} 3`} />,
    ];
  }

  private close(isCancelled: boolean): void {
    this.dialogRef.current?.close(isCancelled);
  }
}
