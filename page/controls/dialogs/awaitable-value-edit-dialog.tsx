import { createRef, type ReactNode } from "react";
import { DialogResponseClosure } from "../../base";
import { Semaphore } from "../../messaging";
import { ComponentBase, type ComponentProperties } from "../component-base";
import type { DialogShowOptions, DialogValidation, DialogValues } from "./dialog-values";
import { ValueEditDialog } from "./value-edit-dialog";

/** How a form was closed, with its values at that moment. */
export interface DialogOutcome {
  closure: DialogResponseClosure;
  values: DialogValues;
}

/**
 * The base of dialogs whose caller waits for the result. A dialog names its own `id`, builds its
 * form in `show` and checks it in `validateInput`.
 */
export class AwaitableValueEditDialog<
  P extends ComponentProperties = ComponentProperties,
  S = {},
> extends ComponentBase<P, S> {
  private readonly dialogRef = createRef<ValueEditDialog>();
  private signal?: Semaphore<DialogOutcome>;
  private asked?: { request: unknown; form: DialogValues };

  get id(): string {
    return "";
  }

  get dialog(): ValueEditDialog | null {
    return this.dialogRef.current;
  }

  async show(_request: unknown): Promise<unknown> {
    return DialogResponseClosure.Cancel;
  }

  override render(): ReactNode {
    return (
      <ValueEditDialog
        ref={this.dialogRef}
        id={this.id || undefined}
        onValidate={(closing, values, data) => this.validateInput(closing, values, data)}
        onClose={this.handleClose}
      />
    );
  }

  /**
   * The form for a request. One that comes again, since nothing could be done with its result, finds
   * its form as it was left.
   */
  protected async formFor(
    request: unknown,
    createValues: () => DialogValues | Promise<DialogValues>,
  ): Promise<DialogValues> {
    if (this.asked && this.asked.request === request) return this.asked.form;
    const form = await createValues();
    this.asked = { request, form };
    return form;
  }

  /** Shows a form and resolves when it has been closed. */
  protected async doShow(
    createValues: () => DialogValues,
    options?: DialogShowOptions,
  ): Promise<DialogOutcome> {
    const signal = new Semaphore<DialogOutcome>();
    this.signal = signal;
    this.dialogRef.current?.show(createValues(), options);
    const outcome = (await signal.wait()) as DialogOutcome;
    if (this.signal === signal) {
      this.signal = undefined;
    }
    if (outcome.closure !== DialogResponseClosure.Accept) this.asked = undefined;
    return outcome;
  }

  protected validateInput(
    _closing: boolean,
    _values: DialogValues,
    _data?: Record<string, unknown>,
  ): DialogValidation | Promise<DialogValidation> {
    return { messages: {} };
  }

  private handleClose = (closure: DialogResponseClosure, values: DialogValues): void =>
    this.signal?.notify({ closure, values });
}
