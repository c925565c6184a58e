import {
  CommonDialogValueOption,
  type DialogRequest,
  type DialogResponseClosure,
  isRecord,
  type KaloServiceAccess,
  parseKaloAccessText,
} from "../../base";
import type { DialogValidation, DialogValues, ValueEditDialog } from "../../controls";
import type { ShellInterfaceSqlEditor } from "../../messaging";
import type { FreeRecord, KaloService } from "../../messaging/shell/kalo-records";
import { entriesOf, Problems, readJson, textIn } from "./checks";
import {
  accessChoice,
  focused,
  form,
  grouped,
  groupTitle,
  jsonText,
  KaloDialog,
  lines,
  pathChoice,
  text,
} from "./form";
import { inspectFolder, type ScriptFolder, showFolder } from "./script-folder";

export interface KaloContentSetDialogResult {
  serviceId: string;
  requestPath: string;
  requiresAuth: boolean;
  enabled: KaloServiceAccess;
  comments: string;
  options: string;
  directory: string;
  ignoreList: string;
}

const { Hidden, ReadOnly } = CommonDialogValueOption;
const usualIgnoreList = "*node_modules/*, */.*";

/** The options that the form sets itself. */
const ownOptions = ["contains_kalo_scripts", "script_definitions", "script_module_files"];

export class KaloContentSetDialog extends KaloDialog<KaloContentSetDialogResult> {
  private backend!: ShellInterfaceSqlEditor;
  private services: KaloService[] = [];
  /** What the stored options say of scripts; it goes back unchanged. */
  private stored: FreeRecord = {};
  private language?: string;
  /** A slow answer about a former folder must not replace that of a later one. */
  private lastInspection = 0;

  override get id(): string {
    return "kaloContentSetDialog";
  }

  override async show(
    request: DialogRequest,
  ): Promise<KaloContentSetDialogResult | DialogResponseClosure> {
    const { payload } = request.values as { payload: { backend: ShellInterfaceSqlEditor } };
    this.backend = payload.backend;
    this.services = (request.parameters?.services ?? []) as KaloService[];
    const values = await this.formFor(request, () => this.dialogValues(request, this.services));
    const contexts = (await this.updateKaloScriptSection(values))?.add ?? [];
    return this.ask(request, () => values, this.processResults, {
      title: "KALO Content Set",
      contexts,
    });
  }

  dialogValues({ title, values = {} }: DialogRequest, services: KaloService[]): DialogValues {
    const options = values.options ? (JSON.parse(String(values.options)) as FreeRecord) : {};
    const definitions = (options.script_definitions ?? {}) as FreeRecord;
    this.stored = Object.fromEntries(
      ["script_definitions", "script_module_files"].flatMap((name) =>
        name in options ? [[name, options[name]]] : [],
      ),
    );
    const others = Object.entries(options).filter(([name]) => !ownOptions.includes(name));
    const optionsText =
      others.length > 0 ? JSON.stringify(Object.fromEntries(others), undefined, 4) : "";
    const readOnly = { options: [ReadOnly] };
    const service = services.find(({ id }) => id === values.serviceId) ?? services[0];
    return form(
      {
        caption: title,
        values: {
          requestPath: text(
            "Request Path",
            values.requestPath,
            3,
            "The request path to access the content, has to start with /",
            focused,
          ),
          service: pathChoice(
            "REST Service Path",
            services.map(({ fullServicePath }) => fullServicePath),
            service?.fullServicePath,
            3,
            "The KALO Service to hold the content",
          ),
          flags: groupTitle("Access Control", 2),
          enabled: accessChoice(values.enabled),
          requiresAuth: grouped(
            "Auth. Required",
            (values.requiresAuth as boolean | undefined) ?? true,
            2,
          ),
          directory: {
            type: "resource",
            caption: "Folder to upload",
            value: String(values.directory ?? ""),
            canSelectFiles: false,
            canSelectFolders: true,
            horizontalSpan: 5,
            description:
              "The folder that should be uploaded, including all its files and sub-folders",
            onChange: (_, dialog) => void this.onDirectoryChange(dialog),
          },
          ignoreList: text(
            "Files to ignore",
            usualIgnoreList,
            3,
            "A list of files to ignore, use * and ? as wildcards",
          ),
        },
      },
      {
        settingsSection: {
          caption: "Settings",
          values: {
            comments: lines("Comments", values.comments, 3),
            containsKaloScripts: {
              type: "boolean",
              caption: "KALO Scripts",
              label: "Enable KALO Scripts",
              value: false,
              horizontalSpan: 4,
              options: [Hidden],
              description:
                "Load and enabled the KALO scripts and triggers from this content set and create the corresponding endpoints",
              onChange: (isOn, dialog) =>
                dialog.updateActiveContexts(
                  isOn ? { add: ["KaloScripts"] } : { remove: ["KaloScripts"] },
                ),
            },
          },
        },
        scriptSection: {
          caption: "KALO Scripts",
          contexts: ["KaloScripts"],
          values: {
            kaloScriptLanguage: text(
              "Language",
              definitions.language ?? "",
              2,
              "KALO Script language",
              readOnly,
            ),
            buildFolder: text(
              "Build Folder",
              definitions.build_folder ?? "build",
              3,
              "Path of the build folder, for compiled languages",
              readOnly,
            ),
            staticContentFolder: text(
              "Static Content Folder",
              definitions.static_content_folder ?? "",
              3,
              "The path of the static files that should be served",
              readOnly,
            ),
            scriptModuleDefinitions: {
              ...lines(
                "Module Definitions",
                "",
                10,
                8,
                "A listing of the module and script definitions",
              ),
              ...readOnly,
            },
          },
        },
        scriptInterfacesSection: {
          caption: "KALO Script Interfaces",
          contexts: ["KaloScripts"],
          values: {
            scriptInterfaceDefinitions: {
              ...lines(
                "Interface Definitions",
                "",
                12,
                8,
                "A listing of the interface definitions",
              ),
              ...readOnly,
            },
          },
        },
        scriptErrorsSection: {
          caption: "KALO Scripts Errors",
          contexts: ["KaloScripts", "KaloScriptErrors"],
          values: {
            errors: {
              ...lines(
                "KALO Script Errors",
                "",
                12,
                8,
                "Errors that occurred while parsing the KALO Scripts",
              ),
              ...readOnly,
            },
          },
        },
        optionsSection: {
          caption: "Options",
          values: {
            options: jsonText("Options", optionsText, 10),
          },
        },
      },
    );
  }

  /** Looks into the folder. Answers which pages that changes; nothing when a later look has begun. */
  async updateKaloScriptSection(
    values: DialogValues,
  ): Promise<{ add: string[]; remove: string[] } | undefined> {
    this.lastInspection++;
    const inspection = this.lastInspection;
    const entries = entriesOf(values);
    const [directory, ignoreList] = ["directory", "ignoreList"].map((key) => textIn(entries, key));
    const found: ScriptFolder = await inspectFolder(this.backend, directory, ignoreList);
    if (inspection !== this.lastInspection) return undefined;
    this.language = found.language;
    const { containsKaloScripts } = values.sections.get("settingsSection")!.values;
    containsKaloScripts.options = found.language ? [] : [Hidden];
    return showFolder(values, found);
  }

  async onDirectoryChange(dialog: ValueEditDialog): Promise<void> {
    const values = dialog.getDialogValues();
    // Who types a path is not told of each folder that isn't there.
    const contexts = await this.updateKaloScriptSection(values).catch(() => undefined);
    if (!contexts) return;
    dialog.setDialogValues(values);
    dialog.updateActiveContexts(contexts);
  }

  protected override validateInput(closing: boolean, values: DialogValues): DialogValidation {
    if (!closing) return { messages: {} };
    const entries = entriesOf(values);
    const { messages } = new Problems(entries).path("requestPath");
    const problem = optionsProblem(textIn(entries, "options"));
    if (problem) messages.options = `The options need to confirm to JSON format. (${problem})`;
    if (entries.containsKaloScripts && entries.errors) {
      messages.errors = "The KALO scripts errors need to be fixed before loading the content set.";
    }
    return { messages, requiredContexts: [] };
  }

  private readonly processResults = (
    entries: Record<string, unknown>,
  ): KaloContentSetDialogResult => {
    const options = {
      ...readJson(textIn(entries, "options")),
      contains_kalo_scripts: Boolean(entries.containsKaloScripts),
      ...(entries.containsKaloScripts ? { kalo_scripting_language: this.language } : {}),
      ...this.stored,
    };
    const service = this.services.find(
      ({ fullServicePath = "" }) => fullServicePath === entries.service,
    );
    return {
      serviceId: service?.id ?? "",
      requestPath: textIn(entries, "requestPath"),
      requiresAuth: Boolean(entries.requiresAuth),
      enabled: parseKaloAccessText(textIn(entries, "enabled")),
      comments: textIn(entries, "comments"),
      options: JSON.stringify(options, undefined, 4),
      directory: textIn(entries, "directory"),
      ignoreList: textIn(entries, "ignoreList"),
    };
  };
}

function optionsProblem(json: string): string | undefined {
  if (!json.trim()) return undefined;
  try {
    return isRecord(readJson(json)) ? undefined : "The text must hold a record.";
  } catch (error) {
    return (error as Error).message;
  }
}
