import { ScriptingApi } from "../../../app";
import { MessageType } from "../../../base";
import { requisitions } from "../../../messaging";
import type { ConnectionPage } from "../../documents/open-document";
import { listedCode } from "../../documents/rest-sdk";
import type { ExecutionContext } from "../../editor/blocks/execution-context";
import type { ScriptMessage } from "./worker/script-messages";

type Fields = Omit<ScriptMessage, "api">;
type Answer = (fields: Fields, page: ConnectionPage, block: ExecutionContext) => unknown;

const idIn = (fields: Fields, name: string) => {
  const id = fields[name];
  return typeof id === "string" && id !== "" ? id : undefined;
};

/**
 * What scripts ask for about REST services. Most of it opens a dialog, which works with the connection on
 * the screen: that is the script's own once the user is there.
 */
const answers: Partial<Record<ScriptingApi, Answer>> = {
  [ScriptingApi.KaloPrintSdkCode]: (_, { work }, block) => {
    const { code } = work.rest;
    if (code) block.addText({ type: MessageType.Info, content: listedCode(code) });
  },
  [ScriptingApi.KaloSetCurrentService]: async (fields, { connection, work }) => {
    const id = idIn(fields, "serviceId");
    if (!id) return;
    await connection.backend.kalo.setCurrentService(id);
    await work.rest.refresh();
    requisitions.executeRemote("refreshConnection");
  },
  [ScriptingApi.KaloEditService]: async (fields, { connection, shown }) => {
    const id = idIn(fields, "serviceId");
    const service = id && (await connection.backend.kalo.getService(id));
    await shown();
    void requisitions.execute("showKaloServiceDialog", service || undefined);
  },
  [ScriptingApi.KaloExportServiceSdk]: async (fields, { connection, shown }) => {
    const serviceId = idIn(fields, "serviceId");
    if (!serviceId) return;
    await connection.backend.kalo.getService(serviceId);
    const connectionId = connection.details.id;
    await shown();
    void requisitions.execute("showKaloSdkExportDialog", { serviceId, connectionId });
  },
  [ScriptingApi.KaloAddContentSet]: async (fields, { connection, shown }) => {
    const serviceId = idIn(fields, "serviceId");
    if (!serviceId) return;
    await connection.backend.kalo.getService(serviceId);
    const directory = idIn(fields, "directory");
    await shown();
    void requisitions.execute("showKaloContentSetDialog", { serviceId, directory });
  },
  [ScriptingApi.KaloSetServiceUrl]: (fields, { work }) =>
    work.rest.setServiceUrl(String(fields.serviceUrl)),
  [ScriptingApi.KaloAuthenticate]: async (fields, { shown, work }, block) => {
    work.rest.expectLogin(block);
    await shown();
    void requisitions.execute("requestKaloAuthentication", {
      requestId: "userInput",
      service: idIn(fields, "serviceUrl"),
      user: idIn(fields, "userName"),
      payload: {
        authPath: idIn(fields, "authPath"),
        authApp: idIn(fields, "authApp"),
        contextId: block.id,
      },
    });
  },
  [ScriptingApi.KaloEditSchema]: async (fields, { connection, shown }) => {
    const id = idIn(fields, "schemaId");
    if (!id) return;
    const schema = await connection.backend.kalo.getSchema(id);
    await shown();
    void requisitions.execute("showKaloSchemaDialog", { schemaName: schema.name, schema });
  },
  [ScriptingApi.KaloEditDbObject]: async (fields, { connection, shown }) => {
    const id = idIn(fields, "dbObjectId");
    if (!id) return;
    const dbObject = await connection.backend.kalo.getDbObject(id);
    await shown();
    void requisitions.execute("showKaloDbObjectDialog", { dbObject, createObject: false });
  },
  [ScriptingApi.KaloRefreshSdkCode]: (_, { work }) => work.rest.reload(),
};

export async function answerRestRequest(
  { api, ...fields }: ScriptMessage,
  page: ConnectionPage,
  block: ExecutionContext,
): Promise<void> {
  try {
    await answers[api]?.(fields, page, block);
  } catch (error) {
    const content = (error as Error).stack ?? String(error);
    block.addText({ type: MessageType.Error, content, language: "ansi" });
  }
}
