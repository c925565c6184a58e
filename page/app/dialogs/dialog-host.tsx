import { createRef, type ReactNode } from "react";
import {
  type CloudDialogType,
  CommonDialogValueOption,
  type DialogRequest,
  type DialogResponse,
  DialogResponseClosure,
  DialogType,
} from "../../base";
import {
  ComponentBase,
  ConfirmDialog,
  type DialogValidation,
  type DialogValue,
  type DialogValues,
  ValueEditDialog,
} from "../../controls";
import { requisitions } from "../../messaging";
import type { ValueDialogBase } from "./value-dialog-base";

type Payload = Record<string, unknown>;

type FormValues = Record<string, DialogValue>;

/** A small form. What has several pages or loads something is a dialog of its own. */
export interface Form<Values extends FormValues> {
  title: string;
  description?: string[];
  values: Values;
  /** What is wrong, by key. The form stays open until nothing is. */
  problems?(answer: FormAnswer<Values>): { [Key in keyof Values]?: string };
}

/** What stands in each field in the end. */
export type FormAnswer<Values extends FormValues> = {
  [Key in keyof Values]: Extract<DialogValue, { type: Values[Key]["type"] }>["value"];
};

/** What becomes of the answer of an open dialog: it goes to a waiting caller, or out as an event. */
type Slot = (response: DialogResponse) => void;

interface OpenForm extends Pick<Form<FormValues>, "problems"> {
  close(closure: DialogResponseClosure, answer: Payload): void;
}

const announce: Slot = (response) => void requisitions.execute("dialogResponse", response);

/** Shows dialogs for code that has none of its own. Of each kind one can be open at a time. */
export class DialogHost extends ComponentBase {
  private static instance?: DialogHost;
  private static readonly cloudDialogs = new Map<CloudDialogType, typeof ValueDialogBase>();

  private readonly valueDialogRef = createRef<ValueEditDialog>();
  private readonly confirmDialogRef = createRef<ConfirmDialog>();
  private readonly cloudDialogRefs = new Map<CloudDialogType, ValueDialogBase>();

  /** Prompts and selections are forms, too. */
  private openForm?: OpenForm;
  private confirmSlot?: Slot;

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

  /**
   * Resolves with what was entered, or with nothing when the user has thought better of it. Fails when
   * another form, prompt or selection is open.
   */
  static async showForm<const Values extends FormValues>(
    form: Form<Values>,
  ): Promise<FormAnswer<Values> | undefined> {
    const host = DialogHost.instance;
    if (!host) throw new Error("DialogHost instance not initialized.");
    return new Promise((resolve, reject) => {
      const isShown = host.showValues(form as unknown as Form<FormValues>, (closure, answer) =>
        resolve(
          closure === DialogResponseClosure.Accept ? (answer as FormAnswer<Values>) : undefined,
        ),
      );
      if (!isShown) reject(new Error("Another question is open already."));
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
    cloudDialog.show(request, request.title ?? "");
    return true;
  };

  override render(): ReactNode {
    return (
      <>
        <ValueEditDialog
          ref={this.valueDialogRef}
          onValidate={this.validateForm}
          onClose={this.handleValueDialogClose}
        />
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
      case DialogType.Select: {
        const { description, title = "Feedback Requested", type } = request;
        const isPrompt = type === DialogType.Prompt;
        const form = {
          title,
          description: isPrompt ? description : undefined,
          values: isPrompt ? promptValues(request) : selectionValues(request),
        };
        const data = payloadOf(request);
        return this.showValues(form, (closure, { input }) =>
          slot({ id: idOf(data), type, closure, values: { input: input as string }, data }),
        );
      }
      case DialogType.Confirm:
        if (this.confirmSlot) return false;
        this.confirmSlot = slot;
        this.showConfirmation(request);
        return true;
      default:
        return false;
    }
  }

  /** False when another one is open. */
  private showValues(form: Form<FormValues>, close: OpenForm["close"]): boolean {
    if (this.openForm) return false;
    this.openForm = { ...form, close };
    const { description, title, values } = form;
    const first = Object.keys(values).find((key) => values[key].type !== "description");
    // The dialog writes into what it is given.
    const fields = Object.entries(values).map(([key, value]) => {
      const options = key === first ? [CommonDialogValueOption.AutoFocus] : [];
      return [key, { horizontalSpan: 8, options, ...value }];
    });
    this.valueDialogRef.current?.show(
      {
        id: "promptDialog",
        sections: new Map([["prompt", { values: Object.fromEntries(fields) }]]),
      },
      { title, description, autoMinWidth: true, options: { backgroundOpacity: 0.5 } },
    );
    return true;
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

  private validateForm = (isClosing: boolean, values: DialogValues): DialogValidation => {
    const problems = isClosing ? this.openForm?.problems?.(answerOf(values)) : undefined;
    const told = Object.entries(problems ?? {}).flatMap(([key, text]) =>
      text ? [[key, text]] : [],
    );
    return { messages: Object.fromEntries(told) };
  };

  private handleValueDialogClose = (closure: DialogResponseClosure, values: DialogValues): void => {
    const form = this.openForm;
    this.openForm = undefined;
    form?.close(closure, answerOf(values));
  };

  private handleConfirmDialogClose = (closure: DialogResponseClosure, data: Payload = {}): void => {
    const slot = this.confirmSlot;
    this.confirmSlot = undefined;
    slot?.({ id: idOf(data), type: DialogType.Confirm, closure, data });
  };

  private handleCloudDialogClose(
    type: CloudDialogType,
    closure: DialogResponseClosure,
    data?: Payload,
  ): void {
    announce({ id: idOf(data), type, closure, data });
  }
}

function promptValues({ values }: DialogRequest): FormValues {
  const { placeholder, prompt, value = "" } = values ?? {};
  return { input: { type: "text", caption: prompt, placeholder, value } };
}

function selectionValues({ description = [], parameters }: DialogRequest): FormValues {
  const { default: position, options: choices = [], prompt } = parameters ?? {};
  const value = choices[Number(position) - 1];
  return {
    ...Object.fromEntries(
      description.map((caption, index) => [
        `description${index}`,
        { type: "description", caption },
      ]),
    ),
    input: { type: "choice", caption: prompt, choices, value },
  };
}

function answerOf({ sections }: DialogValues): Payload {
  const values = Object.entries(sections.get("prompt")?.values ?? {});
  return Object.fromEntries(values.map(([key, { value }]) => [key, value]));
}

function payloadOf({ data, id, type }: DialogRequest): Payload {
  return { ...data, id, type };
}

function idOf(data?: Payload): string {
  return typeof data?.id === "string" ? data.id : "";
}
