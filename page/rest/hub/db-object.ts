import { KaloDialogType, ui } from "../../base";
import { requisitions, type ShellInterfaceSqlEditor } from "../../messaging";
import type { KaloDbObject, KaloObject } from "../../messaging/shell/kalo-records";
import type { KaloDbObjectDialogResult } from "../dialogs/db-object-dialog";
import { newColumns } from "../fields/write-back";
import { askAndStore, changesOf, renew, report, type ShowDialog, succeeds } from "./asking";

/** Publishes a table, view or routine, or changes how it is published. */
export async function editDbObject(
  show: ShowDialog,
  backend: ShellInterfaceSqlEditor,
  { createObject, dbObject: listed }: { dbObject: KaloDbObject; createObject: boolean },
): Promise<boolean> {
  const { kalo } = backend;
  // What is typed belongs to the dialog until it is stored.
  let dbObject = { ...listed };
  const verb = createObject ? "created" : "updated";
  await succeeds(`The KALO Database Object ${listed.name} cannot be shown: `, async () => {
    if (!createObject) await renew(listed, () => kalo.listDbObjects(listed.dbSchemaId ?? ""));
    dbObject = { ...listed };
    const services = await kalo.listServices();
    const schemas = await kalo.listSchemas(listed.serviceId || undefined);
    const published = createObject ? [] : await kalo.getObjects(listed.id);
    const request = {
      id: "kaloDbObjectDialog",
      type: KaloDialogType.KaloDbObject,
      parameters: { services, schemas },
      values: {
        ...listed,
        requiresAuth: listed.requiresAuth === 1,
        autoDetectMediaType: listed.autoDetectMediaType === 1,
        payload: { backend, dbObject, createObject },
      },
    };
    await askAndStore<KaloDbObjectDialogResult>(show, request, async (result) => {
      if (!(await mayPublish(published, result.objects))) return false;
      return succeeds(
        `The KALO Database Object ${result.name} could not be ${verb}: `,
        async () => {
          const schemaId = await store(backend, listed, result, createObject);
          Object.assign(listed, dbObject, { dbSchemaId: schemaId });
          report(`The KALO Database Object ${result.name} was successfully ${verb}.`);
          void requisitions.execute("refreshKaloServiceSdk", undefined);
        },
      );
    });
  });
  return true;
}

/** Who came to change something else may not have seen what would go out. */
async function mayPublish(published: KaloObject[], edited = published): Promise<boolean> {
  const columns = newColumns(edited);
  const isRemoved = ({ id }: KaloObject) => !edited.some((one) => one.id === id);
  const reasons = [
    columns.length > 0 && `These are new, and ticked: ${columns.join(", ")}.`,
    published.some(isRemoved) &&
      "A described result was removed: those behind it take its place, and where none is left, clients get all results with all columns.",
  ].filter(Boolean);
  if (reasons.length === 0) return true;
  const question = `${reasons.join(" ")} Do you want to publish them?`;
  return (await ui.confirm(question, "Publish", "Cancel")) === "Publish";
}

async function store(
  { kalo }: ShellInterfaceSqlEditor,
  listed: KaloDbObject,
  result: KaloDbObjectDialogResult,
  isNew: boolean,
): Promise<string> {
  const { authStoredProcedure = "", id, name: formerName, requestPath: formerPath } = listed;
  const { dbSchemaPath, servicePath, ...fields } = result;
  const service = (await kalo.listServices()).find((one) => one.fullServicePath === servicePath);
  const schemas = service ? await kalo.listSchemas(service.id) : [];
  const schema = schemas.find(({ requestPath }) => requestPath === dbSchemaPath);
  if (!schema) throw new Error("The schema does not belong to the chosen REST service.");
  const itemsPerPage = Number(result.itemsPerPage) || undefined;
  const options = result.options ?? undefined;
  const metadata = result.metadata ?? undefined;
  if (isNew) {
    await kalo.addDbObject(
      ...([result.name, result.objectType, false, result.requestPath, result.enabled] as const),
      ...([result.crudOperationFormat, result.requiresAuth, result.autoDetectMediaType] as const),
      ...([options, metadata, itemsPerPage, schema.id, undefined, result.comments] as const),
      ...([result.mediaType, result.authStoredProcedure || authStoredProcedure] as const),
      result.objects,
    );
  } else {
    const { crudOperations: _, objectType: __, ...value } = fields;
    const change = changesOf({ ...value, itemsPerPage: itemsPerPage ?? null }, listed);
    const stored = { ...change, dbSchemaId: schema.id };
    await kalo.updateDbObject(id, formerName, formerPath, schema.id, stored);
  }
  return schema.id;
}
