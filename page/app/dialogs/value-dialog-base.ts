import type { ReactNode } from "react";
import type { DialogRequest, DialogResponseClosure } from "../../base";
import { ComponentBase, type ComponentProperties } from "../../controls";

export interface ValueDialogProperties extends ComponentProperties {
  /** Gets the values when the user accepted them. */
  onClose?(closure: DialogResponseClosure, values?: Record<string, unknown>): void;
}

/** The base of the dialogs that feature modules add to the dialog host. */
export class ValueDialogBase<S = {}> extends ComponentBase<ValueDialogProperties, S> {
  show(_request: DialogRequest, _title: string): void {}

  override render(): ReactNode {
    return null;
  }
}
