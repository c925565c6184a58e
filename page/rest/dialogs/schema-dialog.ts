import {
  type DialogRequest,
  type DialogResponseClosure,
  type KaloServiceAccess,
  parseKaloAccessText,
} from "../../base";
import type { DialogValidation, DialogValues } from "../../controls";
import type { KaloService } from "../../messaging/shell/kalo-records";
import { entriesOf, Problems, textIn } from "./checks";
import {
  accessChoice,
  focused,
  form,
  groupTitle,
  jsonText,
  KaloDialog,
  pathChoice,
  serviceFor,
  text,
} from "./form";

export interface KaloSchemaDialogResult {
  dbSchemaName: string;
  serviceId: string;
  requestPath: string;
  requiresAuth: boolean;
  enabled: KaloServiceAccess;
  itemsPerPage: string;
  comments: string;
  options: string;
  metadata: string;
}

export class KaloSchemaDialog extends KaloDialog<KaloSchemaDialogResult> {
  override get id(): string {
    return "kaloSchemaDialog";
  }

  override show(request: DialogRequest): Promise<KaloSchemaDialogResult | DialogResponseClosure> {
    const services = (request.parameters?.services ?? []) as KaloService[];
    const toResult = (entries: Record<string, unknown>): KaloSchemaDialogResult => ({
      dbSchemaName: textIn(entries, "dbSchemaName"),
      serviceId:
        services.find(({ fullServicePath = "" }) => fullServicePath === entries.service)?.id ?? "",
      requestPath: textIn(entries, "requestPath"),
      requiresAuth: Boolean(request.values?.requiresAuth),
      enabled: parseKaloAccessText(textIn(entries, "enabled")),
      itemsPerPage: textIn(entries, "itemsPerPage"),
      comments: textIn(entries, "comments"),
      options: textIn(entries, "options"),
      metadata: textIn(entries, "metadata"),
    });
    return this.ask(request, () => this.dialogValues(request, services), toResult, {
      title: "Ostra REST Schema",
    });
  }

  dialogValues({ title, values = {} }: DialogRequest, services: KaloService[]): DialogValues {
    return form(
      {
        caption: title,
        values: {
          service: pathChoice(
            "REST Service Path",
            services.map(({ fullServicePath }) => fullServicePath),
            serviceFor(values.serviceId, services)?.fullServicePath,
            3,
            "The path of the REST Service this REST Schema belongs to.",
          ),
          requestPath: text(
            "REST Schema Path",
            values.requestPath,
            3,
            "The request path to access the schema, has to start with / and needs to be unique.",
            focused,
          ),
          flagsTitle: groupTitle("REST Schema Flags", 2),
          enabled: accessChoice(values.enabled),
        },
      },
      {
        settingsSection: {
          caption: "Settings",
          values: {
            dbSchemaName: text(
              "Database Schema Name",
              values.dbSchemaName,
              5,
              "The name of the corresponding database schema.",
            ),
            itemsPerPage: text("Items per Page", values.itemsPerPage, 3),
            comments: text(
              "Comments",
              values.comments,
              8,
              "Comments to describe this REST Schema.",
            ),
          },
        },
        optionsSection: {
          caption: "Options",
          values: {
            options: jsonText("Options", values.options),
          },
        },
        metadataSection: {
          caption: "Metadata",
          values: {
            metadata: jsonText("Metadata:", values.metadata, 8, "Metadata settings in JSON format"),
          },
        },
      },
    );
  }

  protected override validateInput(closing: boolean, values: DialogValues): DialogValidation {
    if (!closing) return { messages: {} };
    const { messages } = new Problems(entriesOf(values))
      .needs("dbSchemaName", "The database schema name must not be empty.")
      .path("requestPath")
      .itemsPerPage()
      .json("options")
      .json("metadata");
    return { messages, requiredContexts: [] };
  }
}
