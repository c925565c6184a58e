import { type ChangeEvent, createRef, type ReactNode } from "react";
import { Assets } from "../assets";
import { Button } from "../button";
import { ComponentBase, type ComponentProperties } from "../component-base";
import { Grid, GridCell } from "../grid";
import { Icon } from "../icon";
import { IconGlyph } from "../icon-glyph";
import { Input, type InputProperties } from "../input";
import { Label } from "../label";
import { ContentAlignment } from "../layout";
import { Dialog } from "./dialog";

export interface ParamDialogProperties extends ComponentProperties {
  caption?: string;
  onClose?(cancelled: boolean, state: ParamDialogState): void;
}

export interface ParamDialogState {
  name: string;
  value: string;
  /** What the dialog was opened with: it tells a renamed entry from a new one. */
  initialValues: { name: string; value: string };
}

/** Edits a name with its value. */
export class ParamDialog extends ComponentBase<ParamDialogProperties, ParamDialogState> {
  override state: ParamDialogState = {
    name: "",
    value: "",
    initialValues: { name: "", value: "" },
  };

  private readonly dialogRef = createRef<Dialog>();

  constructor(props: ParamDialogProperties) {
    super(props);

    this.addHandledProperties("caption");
  }

  show(name = "", value = ""): void {
    this.setState({ name, value, initialValues: { name, value } }, () =>
      this.dialogRef.current?.open(),
    );
  }

  override render(): ReactNode {
    const { name, value } = this.state;

    return (
      <Dialog
        ref={this.dialogRef}
        className={this.getEffectiveClassNames(["paramDialog"])}
        caption={
          <>
            <Icon src={IconGlyph.PassFilled} />
            <Label caption={this.props.caption} />
          </>
        }
        content={
          <Grid columns={[100, 40, "auto"]} rowGap={8} columnGap={8}>
            <GridCell rowSpan={2}>
              <Icon src={Assets.misc.parametersIcon} width={90} height={90} />
            </GridCell>
            <GridCell className="left" crossAlignment={ContentAlignment.Center}>
              <Label caption="Name:" />
            </GridCell>
            <GridCell className="right" crossAlignment={ContentAlignment.Center}>
              <Input
                id="name"
                aria-label="Name"
                autoFocus
                spellCheck={false}
                value={name}
                onChange={this.handleNameChange}
                onConfirm={this.accept}
              />
            </GridCell>
            <GridCell className="left" crossAlignment={ContentAlignment.Center}>
              <Label caption="Value:" />
            </GridCell>
            <GridCell className="right" crossAlignment={ContentAlignment.Center}>
              <Input
                id="value"
                aria-label="Value"
                spellCheck={false}
                value={value}
                onChange={this.handleValueChange}
                onConfirm={this.accept}
              />
            </GridCell>
          </Grid>
        }
        actions={{
          end: [
            <Button key="ok" id="ok" caption="OK" isDefault onClick={this.accept} />,
            <Button key="cancel" id="cancel" caption="Cancel" onClick={this.cancel} />,
          ],
        }}
        {...this.unhandledProperties}
        onClose={this.handleClose}
      />
    );
  }

  private handleNameChange = (_event: ChangeEvent, { value = "" }: InputProperties): void =>
    this.setState({ name: value });

  private handleValueChange = (_event: ChangeEvent, { value = "" }: InputProperties): void =>
    this.setState({ value });

  private accept = (): void => this.dialogRef.current?.close(false);

  private cancel = (): void => this.dialogRef.current?.close(true);

  private handleClose = (cancelled: boolean): void => this.props.onClose?.(cancelled, this.state);
}
