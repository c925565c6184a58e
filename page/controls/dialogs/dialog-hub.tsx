import { type ComponentClass, createRef, type ReactNode, type RefObject } from "react";
import { type DialogRequest, DialogResponseClosure } from "../../base";
import { ComponentBase } from "../component-base";
import type { AwaitableValueEditDialog } from "./awaitable-value-edit-dialog";

/** By their kinds, in the order in which they are drawn. */
export type DialogTypes<Kind> = ReadonlyArray<
  readonly [Kind, ComponentClass & (new (props: {}) => AwaitableValueEditDialog)]
>;

/** Keeps the dialogs of a feature. One of each kind can be open. */
export abstract class DialogHub<Kind> extends ComponentBase {
  private readonly dialogRefs = new Map<Kind, RefObject<AwaitableValueEditDialog | null>>();
  private readonly runningDialogs = new Set<Kind>();

  protected abstract readonly dialogTypes: DialogTypes<Kind>;

  override render(): ReactNode {
    return this.dialogTypes.map(([kind, Dialog]) => {
      const ref = this.dialogRefs.get(kind) ?? createRef();
      this.dialogRefs.set(kind, ref);
      return <Dialog key={String(kind)} ref={ref as RefObject<never>} />;
    });
  }

  /** A dialog that is open already answers a second request with Cancel. */
  showDialog = async (request: DialogRequest): Promise<unknown> => {
    const kind = request.type as Kind;
    const dialog = this.dialogRefs.get(kind)?.current;
    if (this.runningDialogs.has(kind) || !dialog) return DialogResponseClosure.Cancel;
    this.runningDialogs.add(kind);
    try {
      return await givingFocusBack(() => dialog.show(request));
    } finally {
      this.runningDialogs.delete(kind);
    }
  };
}

/** What was being typed goes on where it was. */
export async function givingFocusBack<Result>(show: () => Promise<Result>): Promise<Result> {
  const focused = document.activeElement;
  try {
    return await show();
  } finally {
    if (focused instanceof HTMLInputElement || focused instanceof HTMLTextAreaElement) {
      focused.focus();
    }
  }
}
