import { KaloDialogType, KaloServiceAccess, snakeToCamelCase } from "../../base";
import type { ShellInterfaceSqlEditor } from "../../messaging";
import type { KaloSchema } from "../../messaging/shell/kalo-records";
import { jsonLines, readJson } from "../dialogs/checks";
import type { KaloSchemaDialogResult } from "../dialogs/schema-dialog";
import { askAndStore, changesOf, renew, report, type ShowDialog, succeeds } from "./asking";

/** Resolves with the id of the chosen service, or with an empty text when nothing was stored. */
export async function editSchema(
  show: ShowDialog,
  { kalo }: ShellInterfaceSqlEditor,
  schemaName?: string,
  schema?: KaloSchema,
): Promise<string> {
  const failure = `Error while ${schema ? "updating" : "adding"} KALO schema: `;
  let result: KaloSchemaDialogResult | undefined;
  await succeeds("Error while listing Ostra REST services: ", async () => {
    await renew(schema, () => kalo.listSchemas());
    const services = await kalo.listServices();
    const request = {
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
    };
    result = await askAndStore<KaloSchemaDialogResult>(show, request, (entered) =>
      succeeds(failure, async () => {
        await store(kalo, entered, schema);
        const service = services.find(({ id }) => id === entered.serviceId);
        if (schema && service && schema.serviceId !== service.id) {
          Object.assign(schema, { serviceId: service.id, hostCtx: service.hostCtx });
        }
        report(`The KALO schema has been ${schema ? "updated" : "added"} successfully.`);
      }),
    );
  });
  return result?.serviceId ?? "";
}

async function store(
  kalo: ShellInterfaceSqlEditor["kalo"],
  result: KaloSchemaDialogResult,
  schema?: KaloSchema,
): Promise<void> {
  const { dbSchemaName: name, ...fields } = result;
  const record = {
    ...fields,
    name,
    itemsPerPage: Number(result.itemsPerPage) || null,
    options: readJson(result.options),
    metadata: readJson(result.metadata),
  };
  const { comments, enabled, itemsPerPage, metadata, options, requestPath, requiresAuth } = record;
  if (schema) {
    const change = changesOf(record, schema);
    await kalo.updateSchema(
      ...([schema.id, change.serviceId, change.name, change.requestPath] as const),
      ...([change.requiresAuth, change.enabled, change.itemsPerPage, change.comments] as const),
      ...([change.options, change.metadata] as const),
    );
  } else {
    await kalo.addSchema(
      ...([record.serviceId, name, enabled, requestPath, requiresAuth, options] as const),
      ...([itemsPerPage ?? undefined, comments, metadata ?? undefined] as const),
    );
  }
}
