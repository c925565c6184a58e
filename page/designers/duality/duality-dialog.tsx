import { DialogHost } from "../../app";
import {
  CommonDialogValueOption,
  type DialogRequest,
  DialogResponseClosure,
  DialogType,
  ui,
} from "../../base";
import {
  AwaitableValueEditDialog,
  type DialogSection,
  type DialogValidation,
  type DialogValues,
} from "../../controls";
import type { ShellInterfaceSqlEditor } from "../../messaging";
import type { JdvViewInfo } from "../../messaging/shell/duality-views";
import { loadMessages } from "./checks";
import { JdvObjectFieldEditor } from "./field-editor";
import type { JdvEditorValue } from "./records";

/** What a view is created or replaced with. */
export interface JdvDialogResult {
  name: string;
  schema: string;
  sql: string;
}

interface JdvPayload {
  backend?: ShellInterfaceSqlEditor;
  jdvViewInfo?: JdvViewInfo;
  createView?: boolean;
}

const systemSchemas = new Set([
  "ostra",
  "ostra_korbe_cluster_metadata",
  "ostra_rest_service_metadata",
  "ostra_tasks",
  "performance_schema",
  "sys",
  "information_schema",
]);

/** The form in which a JSON duality view is designed. */
export class JdvObjectDialog extends AwaitableValueEditDialog {
  private backend?: ShellInterfaceSqlEditor;
  /** The caller's own record: it gets schema and name as they are entered. */
  private jdvViewInfo?: JdvViewInfo;
  private schemasWithTables: Record<string, string[]> = {};
  private dialogValues?: DialogValues;

  override get id(): string {
    return "jdvObjectDialog";
  }

  override async show(
    request: DialogRequest,
    caption?: string,
  ): Promise<JdvDialogResult | DialogResponseClosure> {
    const { backend, createView, jdvViewInfo } = (request.values?.payload ?? {}) as JdvPayload;
    if (!jdvViewInfo || createView === undefined || !backend) {
      void ui.showErrorMessage("Cannot open dialog: invalid request received.");
      return DialogResponseClosure.Cancel;
    }
    this.backend = backend;
    this.jdvViewInfo = jdvViewInfo;
    const form = await this.formFor(request, async () =>
      this.createDialogValues(await this.newDesign(backend, jdvViewInfo, createView), caption),
    );
    const outcome = await this.doShow(() => form, {
      title: "Json Duality View Builder",
      autoResize: true,
    });
    return outcome.closure === DialogResponseClosure.Accept
      ? this.processResults(outcome.values)
      : DialogResponseClosure.Cancel;
  }

  private async newDesign(
    backend: ShellInterfaceSqlEditor,
    jdvViewInfo: JdvViewInfo,
    createView: boolean,
  ): Promise<JdvEditorValue> {
    const [schemasWithTables, sqlMode] = await Promise.all([
      readTables(backend),
      readSqlMode(backend),
    ]);
    this.schemasWithTables = schemasWithTables;
    return {
      jdvSchema: jdvViewInfo.schema,
      defaultJdvName: jdvViewInfo.name,
      createView,
      jdvViewInfo,
      jdvObjects: [],
      currentTreeItems: [],
      sqlMode,
    };
  }

  protected override async validateInput(
    closing: boolean,
    values: DialogValues,
  ): Promise<DialogValidation> {
    const { name, schema, tree } = entriesOf(values);
    const messages: Record<string, string> = {};
    if (!name) messages.viewName = "Json duality view name must not be empty.";
    const [problem] = JdvObjectFieldEditor.validateJdvObjectFields(tree);
    // That something loads is worth a word only to who wants to go on already.
    if (problem && (closing || problem !== loadMessages.loading)) messages.tree = problem;
    const isValid = name !== "" && !problem;
    const isKept = closing && isValid && !(await this.mayReplace(schema, name, tree));
    if (isKept) messages.viewName = `The view ${schema}.${name} exists.`;
    return { messages, mayRetry: isKept };
  }

  /** Asks, unless there is no such view or it is the edited one itself. */
  private async mayReplace(schema: string, name: string, tree: JdvEditorValue): Promise<boolean> {
    const { defaultJdvName, jdvSchema, jdvViewInfo } = tree;
    const isStored = jdvViewInfo.id !== "";
    if (isStored && schema === jdvSchema && name === defaultJdvName) return true;
    const views = (await this.backend?.getSchemaObjectNames(schema, "View")) ?? [];
    if (!views.some((view) => view.toLowerCase() === name.toLowerCase())) return true;
    const { closure } = await DialogHost.showDialog({
      id: "replaceJdv",
      type: DialogType.Confirm,
      parameters: {
        title: "Replace View",
        prompt: `The view ${schema}.${name} exists. Do you want to replace it?`,
        accept: "Replace",
        refuse: "No",
        default: "No",
      },
    });
    return closure === DialogResponseClosure.Accept;
  }

  private processResults(values: DialogValues): JdvDialogResult {
    const { name, schema, tree } = entriesOf(values);
    tree.jdvViewInfo = this.handleGetCurrentJdvInfo();
    return { name, schema, sql: JdvObjectFieldEditor.buildDataMappingViewSql(tree) };
  }

  private readonly handleGetCurrentJdvInfo = (): JdvViewInfo => {
    const { name, schema } = entriesOf(this.dialogValues!);
    return Object.assign(this.jdvViewInfo!, { name, schema });
  };

  private createDialogValues(tree: JdvEditorValue, caption?: string): DialogValues {
    const { AutoFocus, Disabled } = CommonDialogValueOption;
    const { createView, jdvViewInfo } = tree;
    this.dialogValues = {
      id: "mainSection",
      sections: new Map<string, DialogSection>([
        [
          "mainSection",
          {
            caption,
            values: {
              viewSchema: {
                type: "choice",
                caption: "JSON Duality View Schema Name",
                value: jdvViewInfo.schema,
                choices: Object.keys(this.schemasWithTables),
                horizontalSpan: 4,
                description: "The schema where the duality view is created",
              },
              viewName: {
                type: "text",
                caption: "JSON Duality View Name",
                value: jdvViewInfo.name,
                horizontalSpan: 4,
                options: createView ? [AutoFocus] : [AutoFocus, Disabled],
              },
            },
          },
        ],
        [
          "jdvEditSection",
          {
            caption: "Select View Mapping",
            groupName: "group1",
            expand: true,
            values: {
              tree: {
                type: "custom",
                // A single page has no tab to bear its name.
                caption: "Select View Mapping",
                value: tree,
                horizontalSpan: 8,
                component: (
                  <JdvObjectFieldEditor
                    backend={this.backend!}
                    schemasWithTables={this.schemasWithTables}
                    getCurrentJdvInfo={this.handleGetCurrentJdvInfo}
                  />
                ),
              },
            },
          },
        ],
      ]),
    };
    return this.dialogValues;
  }
}

function entriesOf({ sections }: DialogValues) {
  const { viewName, viewSchema } = sections.get("mainSection")!.values;
  return {
    name: String(viewName.value ?? ""),
    schema: String(viewSchema.value ?? ""),
    tree: sections.get("jdvEditSection")!.values.tree.value as JdvEditorValue,
  };
}

/** All at once: a server can have hundreds of schemas. Their order stays that of the server. */
async function readTables(backend: ShellInterfaceSqlEditor): Promise<Record<string, string[]>> {
  const schemas = await backend.getCatalogObjects("Schema");
  const read = async (schema: string) =>
    [schema, await backend.getSchemaObjectNames(schema, "Table")] as const;
  const own = schemas.filter((schema) => !systemSchemas.has(schema));
  return Object.fromEntries(await Promise.all(own.map(read)));
}

/** It says how a text is written. */
async function readSqlMode(backend: ShellInterfaceSqlEditor): Promise<string> {
  const result = await backend.executeService("SELECT @@sql_mode");
  return String(result?.rows?.[0]?.[0] ?? "");
}
