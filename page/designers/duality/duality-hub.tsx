import { type ComponentClass, createRef, type ReactNode, type RefObject } from "react";
import {
  type DialogRequest,
  DialogResponseClosure,
  DualityDialogType,
  errorText,
  ui,
  uuidBinary16,
} from "../../base";
import { type AwaitableValueEditDialog, ComponentBase } from "../../controls";
import { requisitions, type ShellInterfaceSqlEditor } from "../../messaging";
import type { JdvViewInfo } from "../../messaging/shell/duality-views";
import { type JdvDialogResult, JdvObjectDialog } from "./duality-dialog";

export interface JdvRequest {
  /** The dialog writes schema and name into it as they are entered. */
  jdvViewInfo: JdvViewInfo;
  /** A new design; else the stored view that the record describes. */
  createView: boolean;
  /** The view is there now. */
  onCreated?(schema: string): void;
}

/** Keeps the builder of JSON duality views, and runs the statement that comes out of it. */
export class JdvHub extends ComponentBase {
  static readonly dialogTypes: ReadonlyMap<
    DualityDialogType,
    ComponentClass & (new (props: {}) => AwaitableValueEditDialog)
  > = new Map([[DualityDialogType.JdvObject, JdvObjectDialog]]);

  private readonly dialogRefs = new Map<
    DualityDialogType,
    RefObject<AwaitableValueEditDialog | null>
  >(Array.from(JdvHub.dialogTypes.keys(), (type) => [type, createRef()]));
  /** The open ones, each with what had the focus before. */
  private readonly runningDialogs = new Map<DualityDialogType, Element | null>();

  override render(): ReactNode {
    return Array.from(JdvHub.dialogTypes, ([type, JdvDialog]) => (
      <JdvDialog key={type} ref={this.dialogRefs.get(type) as RefObject<never>} />
    ));
  }

  /** True in every case: the user has been told what went wrong. */
  async showJdvObjectDialog(
    backend: ShellInterfaceSqlEditor,
    { createView, jdvViewInfo, onCreated }: JdvRequest,
  ): Promise<boolean> {
    const { name, objects, rootTableName, rootTableSchema, schema } = jdvViewInfo;
    const answer = await this.showDialog({
      id: "jdvObjectDialog",
      type: DualityDialogType.JdvObject,
      title: "Json Duality View Builder",
      values: {
        id: uuidBinary16(),
        name,
        schemaName: schema,
        rootTableName,
        rootTableSchemaName: rootTableSchema,
        objects,
        payload: { backend, jdvViewInfo, createView },
      },
    });
    if (answer === DialogResponseClosure.Cancel) return true;
    const result = answer as JdvDialogResult;
    try {
      // Not in the user's own session: the statement would commit an open transaction.
      if (!(await backend.executeService(result.sql))) throw new Error("The connection is closed.");
      requisitions.executeRemote("refreshConnection");
      onCreated?.(result.schema);
    } catch (error) {
      void ui.showErrorMessage(`Jdv ${result.name} could not be created: ${errorText(error)}`);
    }
    return true;
  }

  async showDialog(request: DialogRequest): Promise<unknown> {
    const type = request.type as DualityDialogType;
    const dialog = this.dialogRefs.get(type)?.current;
    if (this.runningDialogs.has(type) || !dialog) return DialogResponseClosure.Cancel;
    const focused = document.activeElement;
    this.runningDialogs.set(type, focused);
    try {
      return await dialog.show(request);
    } finally {
      this.runningDialogs.delete(type);
      if (focused instanceof HTMLInputElement || focused instanceof HTMLTextAreaElement) {
        focused.focus();
      }
    }
  }
}
