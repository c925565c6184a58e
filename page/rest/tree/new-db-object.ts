import { CdmEntityType, dbObjectKaloTypes } from "../../app";
import { KaloServiceAccess, snakeToCamelCase, ui } from "../../base";
import type { SchemaObject } from "../../main/connections/tree/schema-objects";
import type { ShellInterfaceSqlEditor } from "../../messaging";
import type { KaloDbObject } from "../../messaging/shell/kalo-records";
import { choose, isConfirmed } from "./questions";

/** Says what is missing before anything can be published. */
export async function checkKaloStatus(
  { kalo }: ShellInterfaceSqlEditor,
  needsService: boolean,
): Promise<boolean> {
  const { serviceConfigured, serviceCount } = await kalo.status();
  const problem = !serviceConfigured
    ? "The REST Service support is not configured yet for this connection."
    : needsService && serviceCount === 0
      ? "Please create a REST Service first."
      : undefined;
  if (problem) void ui.showErrorMessage(problem);
  return problem === undefined;
}

/** What the dialog for a new REST object begins with. The schema is added to the service on the way. */
export async function createNewDbObject(entry: SchemaObject): Promise<KaloDbObject> {
  const { kalo } = entry.connection.backend;
  const service = await chooseService(kalo);
  const schemas = await kalo.listSchemas(service.id);
  const schema = schemas.find(({ name }) => name === entry.schema);
  const dbSchemaId = schema?.id ?? (await addSchema(kalo, service.id, entry.schema));
  return {
    id: "",
    name: entry.caption,
    comments: "",
    crudOperations: [entry.type === CdmEntityType.StoredProcedure ? "UPDATE" : "READ"],
    crudOperationFormat: "FEED",
    dbSchemaId,
    enabled: KaloServiceAccess.Enabled,
    objectType: dbObjectKaloTypes.get(entry.type) ?? "",
    requestPath: `/${snakeToCamelCase(entry.caption)}`,
    requiresAuth: 1,
    rowUserOwnershipEnforced: 0,
    serviceId: service.id,
    autoDetectMediaType: 0,
    schemaName: entry.schema,
  };
}

async function chooseService(kalo: ShellInterfaceSqlEditor["kalo"]) {
  const services = await kalo.listServices();
  if (services.length === 0) {
    throw new Error("Please create a REST Service before adding DB Objects.");
  }
  const only = services.length === 1 ? services[0] : services.find(({ isCurrent }) => isCurrent);
  const question = {
    title: "Select a connection for SQL execution",
    prompt: "Select",
  };
  const service =
    only ?? (await choose(question, services, ({ urlContextRoot }) => urlContextRoot));
  if (!service) throw new Error("No REST Service selected.");
  return service;
}

async function addSchema(
  kalo: ShellInterfaceSqlEditor["kalo"],
  serviceId: string,
  name: string,
): Promise<string> {
  const prompt = `The database schema ${name} has not been added to the REST Service. Do you want to add the schema now?`;
  if (!(await isConfirmed("confirmKaloSchemaCreation", prompt, "Yes", "No", "Yes"))) {
    throw new Error("Operation canceled.");
  }
  const path = `/${snakeToCamelCase(name)}`;
  const id = await kalo.addSchema(serviceId, name, KaloServiceAccess.Enabled, path, false);
  void ui.showInformationMessage(`The KALO schema ${name} has been added successfully.`);
  return id;
}
