import { createRef, type ReactNode } from "react";
import { ValueDialogBase } from "../../app";
import { type DialogRequest, DialogResponseClosure } from "../../base";
import { type DialogSection, type DialogValues, ValueEditDialog } from "../../controls";

/** The values of a form by their keys. Forms give each key only once. */
export type FormRecord = Record<string, unknown>;

/** What tells the dialogs of the cloud apart. */
export interface CloudForm {
  id: string;
  /** That of the request without one, which then heads the form. */
  title?: string;
  sections(request: DialogRequest, title: string): Record<string, DialogSection>;
  /** What is wrong, by key. */
  problems(record: FormRecord): Record<string, string>;
  /** The fields of the answer, in their order. */
  answer: readonly string[];
}

/** Collects what a command of the cloud needs, and answers with a flat record. */
export function formDialog(form: CloudForm): typeof ValueDialogBase {
  return class extends ValueDialogBase {
    private readonly dialogRef = createRef<ValueEditDialog>();

    override show(request: DialogRequest, title: string): void {
      const sections = new Map(Object.entries(form.sections(request, title)));
      this.dialogRef.current?.show({ id: form.id, sections }, { title: form.title ?? title });
    }

    override render(): ReactNode {
      return (
        <ValueEditDialog
          ref={this.dialogRef}
          id={form.id}
          onValidate={(isClosing, values) => ({
            messages: isClosing ? form.problems(recordOf(values)) : {},
          })}
          onClose={(closure, values) => {
            if (closure !== DialogResponseClosure.Accept) {
              this.props.onClose?.(closure);
              return;
            }
            const record = recordOf(values);
            const answer = form.answer.map((key) => [key, record[key]]);
            this.props.onClose?.(closure, Object.fromEntries(answer));
          }}
        />
      );
    }
  };
}

function recordOf({ sections }: DialogValues): FormRecord {
  return Object.fromEntries(
    Array.from(sections.values()).flatMap(({ values }) =>
      Object.entries(values).map(([key, { value }]) => [key, value]),
    ),
  );
}

/** The wished one when it is offered, else the first. */
export function chosenShape(shapes: readonly string[], wished: unknown): string {
  return shapes.find((shape) => shape === wished) ?? shapes[0] ?? "";
}
