import { DialogResponseClosure, DualityDialogType, errorText, ui, uuidBinary16 } from "../../base";
import { DialogHub, type DialogTypes } from "../../controls";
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
export class JdvHub extends DialogHub<DualityDialogType> {
  protected readonly dialogTypes: DialogTypes<DualityDialogType> = [
    [DualityDialogType.JdvObject, JdvObjectDialog],
  ];

  /** True in every case: the user has been told what went wrong, and could mend it. */
  async showJdvObjectDialog(
    backend: ShellInterfaceSqlEditor,
    { createView, jdvViewInfo, onCreated }: JdvRequest,
  ): Promise<boolean> {
    const { name, objects, rootTableName, rootTableSchema, schema } = jdvViewInfo;
    const request = {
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
    };
    const { showDialog } = this;
    for (;;) {
      const answer = await showDialog(request);
      if (answer === DialogResponseClosure.Cancel) return true;
      const result = answer as JdvDialogResult;
      try {
        // Not in the user's own session: the statement would commit an open transaction.
        const isOpen = await backend.executeService(result.sql);
        if (!isOpen) throw new Error("The connection is closed.");
        requisitions.executeRemote("refreshConnection");
        onCreated?.(result.schema);
        return true;
      } catch (error) {
        void ui.showErrorMessage(`Jdv ${result.name} could not be created: ${errorText(error)}`);
      }
    }
  }
}
