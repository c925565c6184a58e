import { createRef, type ReactNode } from "react";
import {
  type CloudDialogType,
  CommonDialogValueOption,
  type DialogRequest,
  type DialogResponse,
  type DialogResponseClosure,
  DialogType,
} from "../../base";
import {
  ComponentBase,
  ConfirmDialog,
  type DialogValue,
  type DialogValues,
  ValueEditDialog,
} from "../../controls";
import { requisitions } from "../../messaging";
import type { ValueDialogBase } from "./value-dialog-base";

type Payload = Record<string, unknown>;

/** What becomes of the answer of an open dialog: it goes to a waiting caller, or out as an event. */
type Slot = (response: DialogResponse) => void;

const announce: Slot = (response) => void requisitions.execute("dialogResponse", response);

/** Shows dialogs for code that has none of its own. Of each kind one can be open at a time. */
export class DialogHost extends ComponentBase {
  private static instance?: DialogHost;
  private static readonly cloudDialogs = new Map<CloudDialogType, typeof ValueDialogBase>();

  private readonly valueDialogRef = createRef<ValueEditDialog>();
  private readonly confirmDialogRef = createRef<ConfirmDialog>();
  private readonly cloudDialogRefs = new Map<CloudDialogType, ValueDialogBase>();

  /** Prompt and select share a dialog, and so a slot. */
  private valueSlot?: Slot;
  private confirmSlot?: Slot;

  /** What had the focus when each dialog opened. */
  private readonly focusedElements: Array<Element | null> = [];

  /** Resolves with the answer. Fails when a dialog of that kind is open already. */
  static async showDialog(request: DialogRequest): Promise<DialogResponse> {
    const host = DialogHost.instance;
    if (!host) throw new Error("DialogHost instance not initialized.");
    const { type } = request;
    if (type !== DialogType.Prompt && type !== DialogType.Confirm && type !== DialogType.Select) {
      throw new Error(`Unknown dialog type: ${type}`);
    }
    return new Promise((resolve, reject) => {
      if (!host.open(request, resolve)) {
        reject(new Error(`${DialogType[type]} dialog already active.`));
      }
    });
  }

  /** Adds a dialog of a feature module that is shown on request. */
  static addCloudDialog(type: CloudDialogType, dialog: typeof ValueDialogBase): void {
    DialogHost.cloudDialogs.set(type, dialog);
    DialogHost.instance?.forceUpdate();
  }

  override componentDidMount(): void {
    DialogHost.instance = this;
    this.lifetime.own(requisitions.register("showDialog", this.showDialogNoWait));
  }

  override componentWillUnmount(): void {
    super.componentWillUnmount();
    if (DialogHost.instance === this) DialogHost.instance = undefined;
  }

  /** True when the dialog is shown; its answer comes as the event "dialogResponse". */
  showDialogNoWait = async (request: DialogRequest): Promise<boolean> => {
    const cloudDialog = this.cloudDialogRefs.get(request.type as CloudDialogType);
    if (!cloudDialog) return this.open(request, announce);
    this.rememberFocus();
    cloudDialog.show(request, request.title ?? "");
    return true;
  };

  override render(): ReactNode {
    return (
      <>
        <ValueEditDialog ref={this.valueDialogRef} onClose={this.handleValueDialogClose} />
        <ConfirmDialog ref={this.confirmDialogRef} onClose={this.handleConfirmDialogClose} />
        {Array.from(DialogHost.cloudDialogs, ([type, CloudDialog]) => (
          <CloudDialog
            key={type}
            ref={(dialog) => {
              if (dialog) this.cloudDialogRefs.set(type, dialog);
              else this.cloudDialogRefs.delete(type);
            }}
            onClose={(closure, values) => this.handleCloudDialogClose(type, closure, values)}
          />
        ))}
      </>
    );
  }

  private open(request: DialogRequest, slot: Slot): boolean {
    switch (request.type) {
      case DialogType.Prompt:
      case DialogType.Select:
        if (this.valueSlot) return false;
        this.valueSlot = slot;
        this.rememberFocus();
        if (request.type === DialogType.Prompt) this.showPrompt(request);
        else this.showSelection(request);
        return true;
      case DialogType.Confirm:
        if (this.confirmSlot) return false;
        this.confirmSlot = slot;
        this.rememberFocus();
        this.showConfirmation(request);
        return true;
      default:
        return false;
    }
  }

  private showPrompt(request: DialogRequest): void {
    const { placeholder, prompt, value = "" } = request.values ?? {};
    const input: DialogValue = { type: "text", caption: prompt, placeholder, value };
    this.showInput(request, { input: asInput(input) }, request.description);
  }

  private showSelection(request: DialogRequest): void {
    const { default: position, options = [], prompt } = request.parameters ?? {};
    const value = options[Number(position) - 1];
    const input: DialogValue = { type: "choice", caption: prompt, choices: options, value };
    const descriptions = (request.description ?? []).map((caption, index) => [
      `description${index}`,
      { type: "description", caption, horizontalSpan: 8 },
    ]);
    this.showInput(request, { ...Object.fromEntries(descriptions), input: asInput(input) });
  }

  private showInput(
    request: DialogRequest,
    values: Record<string, DialogValue>,
    description?: string[],
  ): void {
    this.valueDialogRef.current?.show(
      { id: "promptDialog", sections: new Map([["prompt", { values }]]) },
      {
        title: request.title ?? "Feedback Requested",
        description,
        autoMinWidth: true,
        options: { backgroundOpacity: 0.5 },
      },
      payloadOf(request),
    );
  }

  private showConfirmation(request: DialogRequest): void {
    const { accept, alternative, prompt = "", refuse, title } = request.parameters ?? {};
    const { checkboxCaption, checkboxChecked, checkboxId } = request.parameters ?? {};
    const defaultCaption = request.parameters?.default as string | undefined;
    const payload = payloadOf(request);
    if (checkboxId) payload[checkboxId] = checkboxChecked === true;
    this.confirmDialogRef.current?.show(
      prompt,
      { accept, refuse, alternative, default: defaultCaption },
      title,
      request.description,
      payload,
      checkboxId,
      checkboxCaption,
    );
  }

  private handleValueDialogClose = (
    closure: DialogResponseClosure,
    { sections }: DialogValues,
    data: Payload = {},
  ): void => {
    const input = sections.get("prompt")?.values.input.value as string | undefined;
    const type = (data.type as DialogType | undefined) ?? DialogType.Prompt;
    const slot = this.valueSlot;
    this.valueSlot = undefined;
    this.restoreFocus();
    slot?.({ id: idOf(data), type, closure, values: { input }, data });
  };

  private handleConfirmDialogClose = (closure: DialogResponseClosure, data: Payload = {}): void => {
    const slot = this.confirmSlot;
    this.confirmSlot = undefined;
    this.restoreFocus();
    slot?.({ id: idOf(data), type: DialogType.Confirm, closure, data });
  };

  private handleCloudDialogClose(
    type: CloudDialogType,
    closure: DialogResponseClosure,
    data?: Payload,
  ): void {
    this.restoreFocus();
    announce({ id: idOf(data), type, closure, data });
  }

  private rememberFocus(): void {
    this.focusedElements.push(document.activeElement);
  }

  private restoreFocus(): void {
    const element = this.focusedElements.pop();
    if (element instanceof HTMLInputElement || element instanceof HTMLTextAreaElement) {
      element.focus();
    }
  }
}

function asInput(value: DialogValue): DialogValue {
  return { ...value, horizontalSpan: 8, options: [CommonDialogValueOption.AutoFocus] };
}

function payloadOf({ data, id, type }: DialogRequest): Payload {
  return { ...data, id, type };
}

function idOf(data?: Payload): string {
  return typeof data?.id === "string" ? data.id : "";
}
