import { writeJson } from "../../../protocol/exact-json";
import {
  CommonDialogValueOption,
  type DialogRequest,
  type DialogResponseClosure,
  type KaloServiceAccess,
  parseKaloAccessText,
  toPascalCaseName,
} from "../../base";
import type { DialogValidation, DialogValues } from "../../controls";
import type { ShellInterfaceSqlEditor } from "../../messaging";
import type {
  FreeRecord,
  KaloDbObject,
  KaloObject,
  KaloSchema,
  KaloService,
} from "../../messaging/shell/kalo-records";
import { KaloObjectFieldEditor } from "../fields/field-editor";
import { FieldModel } from "../fields/field-model";
import { isRoutine, type KaloObjectFieldEditorValues } from "../fields/records";
import { editedObjects } from "../fields/write-back";
import { entriesOf, jsonLines, Problems, readJson, textIn } from "./checks";
import {
  accessChoice,
  focused,
  form,
  grouped,
  groupTitle,
  jsonText,
  KaloDialog,
  pathChoice,
  serviceFor,
  text,
} from "./form";

export interface KaloDbObjectDialogResult {
  objectType: string;
  servicePath: string;
  dbSchemaPath: string;
  dbSchemaId?: string;
  requestPath: string;
  requiresAuth: boolean;
  enabled: KaloServiceAccess;
  itemsPerPage: string;
  comments: string;
  mediaType: string;
  authStoredProcedure: string;
  crudOperationFormat: string;
  autoDetectMediaType: boolean;
  options: FreeRecord | null;
  metadata: FreeRecord | null;
  name: string;
  crudOperations: string[];
  /** Nothing where they are as they were read. */
  objects?: KaloObject[];
}

interface Payload {
  backend: ShellInterfaceSqlEditor;
  dbObject: KaloDbObject;
  createObject: boolean;
}

/** The form in which a table, view or routine is published. */
export class KaloDbObjectDialog extends KaloDialog<KaloDbObjectDialogResult> {
  private payload!: Payload;
  private current?: DialogValues;

  override get id(): string {
    return "kaloDbObjectDialog";
  }

  override show(
    request: DialogRequest,
    caption?: string,
  ): Promise<KaloDbObjectDialogResult | DialogResponseClosure> {
    const services = (request.parameters?.services ?? []) as KaloService[];
    const schemas = (request.parameters?.schemas ?? []) as KaloSchema[];
    this.payload = request.values?.payload as Payload;
    const createValues = () => {
      this.current = this.createDialogValues(request, services, schemas, caption);
      return this.current;
    };
    return this.ask(request, createValues, (entries) => this.processResults(schemas, entries), {
      title: "Ostra REST Object",
      autoResize: true,
    });
  }

  createDialogValues(
    { values = {} }: DialogRequest,
    services: KaloService[],
    schemas: KaloSchema[],
    caption?: string,
  ): DialogValues {
    const { backend, createObject, dbObject } = this.payload;
    const service = serviceFor(values.serviceId, services);
    const schema = schemas.find(({ id }) => id === values.dbSchemaId);
    const parts = [service?.urlContextRoot, schema?.requestPath, dbObject.name];
    const tree: KaloObjectFieldEditorValues = {
      servicePath: service?.urlContextRoot ?? "",
      dbSchemaName: schema?.name ?? "",
      dbSchemaPath: schema?.requestPath ?? "",
      dbObject,
      defaultKaloObjectName: parts.map((part = "") => toPascalCaseName(part)).join(""),
      crudOperations: (values.crudOperations ?? []) as string[],
      kaloObjects: [],
      currentTreeItems: [],
      createDbObject: createObject,
      load: "loading",
    };
    const fixed = createObject ? {} : { options: [CommonDialogValueOption.Disabled] };
    return form(
      {
        caption,
        values: {
          service: {
            ...pathChoice(
              "REST Service Path",
              services.map(({ fullServicePath }) => fullServicePath),
              service?.fullServicePath,
              2,
              "The path of the REST Service",
            ),
            ...fixed,
          },
          schema: {
            ...pathChoice(
              "REST Schema Path",
              schemas.map(({ requestPath }) => requestPath),
              schema?.requestPath,
              2,
              "The path of the REST Schema",
            ),
            ...fixed,
          },
          requestPath: text(
            "REST Object Path",
            values.requestPath,
            2,
            "The path, has to starts with /",
            focused,
          ),
          flags: groupTitle("Access Control", 1),
          enabled: accessChoice(values.enabled),
          requiresAuth: grouped(
            "Auth. Required",
            (values.requiresAuth as boolean | undefined) ?? true,
            2,
          ),
        },
      },
      {
        kaloObject: {
          caption: isRoutine(dbObject) ? "Parameters/Result Sets" : "Data Mapping",
          expand: true,
          values: {
            tree: {
              type: "custom",
              value: tree,
              horizontalSpan: 8,
              component: (
                <KaloObjectFieldEditor
                  backend={backend}
                  getCurrentDbObject={this.handleGetCurrentDbObject}
                />
              ),
            },
          },
        },
        settingsSection: {
          caption: "Settings",
          values: {
            crudOperationFormat: {
              type: "choice",
              caption: "Result Format",
              choices: ["FEED", "ITEM", "MEDIA"],
              value: String(values.crudOperationFormat ?? ""),
              horizontalSpan: 2,
            },
            itemsPerPage: text("Items per Page", values.itemsPerPage, 2),
            comments: text("Comments", values.comments, 4),
            mediaType: text("Media Type", values.mediaType, 4, "The HTML MIME Type of the result"),
            autoDetectMediaType: {
              type: "boolean",
              caption: "Automatically Detect Media Type",
              value: Boolean(values.autoDetectMediaType),
              horizontalSpan: 4,
            },
          },
        },
        authorizationSection: {
          caption: "Authorization",
          values: {
            authStoredProcedure: text(
              "Custom Stored Procedure used for Authorization",
              values.authStoredProcedure,
              8,
            ),
          },
        },
        optionsSection: {
          caption: "Options",
          values: {
            options: jsonText("Options", jsonLines(values.options)),
            metadata: jsonText(
              "Metadata",
              jsonLines(values.metadata),
              8,
              "Metadata settings in JSON format",
            ),
          },
        },
      },
    );
  }

  protected override validateInput(closing: boolean, values: DialogValues): DialogValidation {
    if (!closing) return { messages: {} };
    const entries = entriesOf(values);
    const { messages } = new Problems(entries)
      .path("requestPath", undefined, "The request path must start with '/'.")
      .itemsPerPage()
      .json("options", "The options must contain a valid JSON string.")
      .json("metadata", "The metadata field must contain a valid JSON string.");
    const tree = entries.tree as KaloObjectFieldEditorValues;
    if (!tree.dbObject.name) messages.requestPath ??= "The object name must not be empty.";
    // What is not there yet would be missing in the stored mapping. By now the table may have its right name.
    if (tree.load === "failed") void FieldModel.of(tree, this.payload.backend.kalo).start();
    if (tree.load === "loading") messages.tree = "The fields are still being loaded.";
    return { messages, requiredContexts: [] };
  }

  private processResults(
    schemas: KaloSchema[],
    entries: Record<string, unknown>,
  ): KaloDbObjectDialogResult {
    const tree = entries.tree as KaloObjectFieldEditorValues;
    KaloObjectFieldEditor.updateKaloObjectFields(tree);
    const objects = editedObjects(tree);
    const dbSchemaPath = textIn(entries, "schema");
    return {
      objectType: this.payload.dbObject.objectType,
      servicePath: textIn(entries, "service"),
      dbSchemaPath,
      dbSchemaId: schemas.find(({ requestPath }) => requestPath === dbSchemaPath)?.id,
      requestPath: textIn(entries, "requestPath"),
      requiresAuth: Boolean(entries.requiresAuth),
      enabled: parseKaloAccessText(textIn(entries, "enabled")),
      itemsPerPage: textIn(entries, "itemsPerPage"),
      comments: textIn(entries, "comments"),
      mediaType: textIn(entries, "mediaType"),
      authStoredProcedure: textIn(entries, "authStoredProcedure"),
      crudOperationFormat: textIn(entries, "crudOperationFormat"),
      autoDetectMediaType: Boolean(entries.autoDetectMediaType),
      options: readJson(textIn(entries, "options")),
      metadata: readJson(textIn(entries, "metadata")),
      name: tree.dbObject.name,
      crudOperations: tree.crudOperations,
      objects: writeJson(objects) === tree.readObjects ? undefined : objects,
    };
  }

  /** Nothing while the metadata are no valid JSON text. */
  private readonly handleGetCurrentDbObject = (): KaloDbObject | undefined => {
    const entries = entriesOf(this.current!);
    if (new Problems(entries).json("metadata").messages.metadata) return undefined;
    return Object.assign(this.payload.dbObject, {
      requestPath: textIn(entries, "requestPath"),
      enabled: parseKaloAccessText(textIn(entries, "enabled")),
      requiresAuth: Number(Boolean(entries.requiresAuth)),
      metadata: readJson(textIn(entries, "metadata")) ?? undefined,
    });
  };
}
