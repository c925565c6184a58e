import { type ComponentClass, createRef, type ReactNode, type RefObject } from "react";
import { type DialogRequest, DialogResponseClosure, ui } from "../../base";
import { ComponentBase, type ComponentProperties } from "../component-base";
import type { AwaitableValueEditDialog } from "./awaitable-value-edit-dialog";
import { LateDialogs } from "./dialog";

/** By their kinds, in the order in which they are drawn. */
export type DialogTypes<Kind> = ReadonlyArray<
  readonly [Kind, ComponentClass & (new (props: {}) => AwaitableValueEditDialog)]
>;

export interface DialogHubProperties extends ComponentProperties {
  /** The one on the screen, if any. */
  page?: object;
  pages?: readonly object[];
}

/**
 * Keeps the dialogs of a feature. One of each kind can be open. Those that take their time to load open
 * on the page where they were asked for, once the user is there.
 */
export abstract class DialogHub<Kind> extends ComponentBase<DialogHubProperties> {
  private readonly dialogRefs = new Map<Kind, RefObject<AwaitableValueEditDialog | null>>();
  /** With their pages. */
  private readonly runningDialogs = new Map<Kind, object | undefined>();

  protected abstract readonly dialogTypes: DialogTypes<Kind>;

  override render(): ReactNode {
    return this.dialogTypes.map(([kind, Dialog]) => {
      const ref = this.dialogRefs.get(kind) ?? createRef();
      this.dialogRefs.set(kind, ref);
      return (
        <LateDialogs key={String(kind)} opening={() => this.openingOf(kind)}>
          <Dialog ref={ref as RefObject<never>} />
        </LateDialogs>
      );
    });
  }

  /**
   * Shows dialogs on the page that is on the screen now. One that is open already answers a second request
   * with Cancel.
   */
  get showDialog(): (request: DialogRequest) => Promise<unknown> {
    const { page } = this.props;
    return async (request) => {
      const kind = request.type as Kind;
      const dialog = this.dialogRefs.get(kind)?.current;
      if (this.runningDialogs.has(kind) || !dialog) {
        if (this.openingOf(kind) === "later") {
          void ui.showInformationMessage("This dialog is still open on another page.");
        }
        return DialogResponseClosure.Cancel;
      }
      this.runningDialogs.set(kind, page);
      try {
        return await dialog.show(request);
      } finally {
        this.runningDialogs.delete(kind);
      }
    };
  }

  private openingOf(kind: Kind): "now" | "later" | "never" {
    const { page: shown, pages } = this.props;
    const page = this.runningDialogs.get(kind);
    if (page === shown) return "now";
    return page && !pages?.includes(page) ? "never" : "later";
  }
}
