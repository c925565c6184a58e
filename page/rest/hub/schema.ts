import { KaloDialogType, KaloServiceAccess, snakeToCamelCase } from "../../base";
import type { ShellInterfaceSqlEditor } from "../../messaging";
import type { KaloSchema } from "../../messaging/shell/kalo-records";
import { jsonLines } from "../dialogs/checks";
import type { KaloSchemaDialogResult } from "../dialogs/schema-dialog";
import { ask, recordOf, report, type ShowDialog, succeeds } from "./asking";

/** Resolves with the id of the chosen service, or with an empty text when nothing was stored. */
export async function editSchema(
  show: ShowDialog,
  { kalo }: ShellInterfaceSqlEditor,
  schemaName?: string,
  schema?: KaloSchema,
): Promise<string> {
  let result: KaloSchemaDialogResult | undefined;
  let services: Awaited<ReturnType<typeof kalo.listServices>> = [];
  await succeeds("Error while listing Ostra REST services: ", async () => {
    services = await kalo.listServices();
    result = await ask(show, {
      id: "kaloSchemaDialog",
      type: KaloDialogType.KaloSchema,
      title: schema
        ? "Adjust the REST Schema Configuration"
        : "Enter Configuration Values for the New REST Schema",
      parameters: { services },
      values: {
        serviceId: schema?.serviceId,
        dbSchemaName: schema?.name ?? schemaName,
        requestPath: schema?.requestPath ?? `/${snakeToCamelCase(schemaName || "schema")}`,
        requiresAuth: schema?.requiresAuth === 1,
        enabled: schema?.enabled ?? KaloServiceAccess.Enabled,
        itemsPerPage: schema?.itemsPerPage,
        comments: schema?.comments ?? "",
        options: jsonLines(schema?.options),
        metadata: jsonLines(schema?.metadata),
      },
    });
  });
  if (!result) return "";
  const { comments, dbSchemaName, enabled, requestPath, requiresAuth, serviceId } = result;
  const itemsPerPage = Number(result.itemsPerPage) || null;
  const options = recordOf(result.options);
  const metadata = recordOf(result.metadata) ?? undefined;
  const failure = `Error while ${schema ? "updating" : "adding"} KALO schema: `;
  const isStored = await succeeds(failure, async () => {
    if (schema) {
      await kalo.updateSchema(
        ...([schema.id, serviceId, dbSchemaName, requestPath, requiresAuth, enabled] as const),
        ...([itemsPerPage, comments, options, metadata] as const),
      );
      const service = services.find(({ id }) => id === serviceId);
      if (service && schema.serviceId !== serviceId) {
        Object.assign(schema, { serviceId, hostCtx: service.hostCtx });
      }
    } else {
      await kalo.addSchema(
        ...([serviceId, dbSchemaName, enabled, requestPath, requiresAuth, options] as const),
        ...([itemsPerPage ?? undefined, comments, metadata] as const),
      );
    }
    report(`The KALO schema has been ${schema ? "updated" : "added"} successfully.`);
  });
  return isStored ? serviceId : "";
}
