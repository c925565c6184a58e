import { appParameters, type DialogRequest, type DialogResponseClosure } from "../../base";
import type { DialogValidation, DialogValues } from "../../controls";
import { entriesOf, textIn } from "./checks";
import { focused, form, KaloDialog, lines, text } from "./form";

export interface KaloSdkExportDialogResult {
  serviceId: string;
  directory?: string;
  sdkLanguage: string;
  serviceUrl: string;
  addAppBaseClass: string;
  header: string;
}

interface AppBaseClasses {
  language: string;
  appBaseClasses: string[];
}

export class KaloSdkExportDialog extends KaloDialog<KaloSdkExportDialogResult> {
  override get id(): string {
    return "kaloSdkExportDialog";
  }

  override show(
    request: DialogRequest,
  ): Promise<KaloSdkExportDialogResult | DialogResponseClosure> {
    const toResult = (entries: Record<string, unknown>): KaloSdkExportDialogResult => ({
      serviceId: String(request.values?.serviceId ?? ""),
      directory: entries.directory === undefined ? undefined : textIn(entries, "directory"),
      sdkLanguage: textIn(entries, "sdkLanguage"),
      serviceUrl: textIn(entries, "serviceUrl"),
      addAppBaseClass: textIn(entries, "addAppBaseClass"),
      header: textIn(entries, "header"),
    });
    return this.ask(request, () => this.dialogValues(request), toResult, {
      title: `Export KALO SDK for ${request.parameters?.serviceName}`,
    });
  }

  dialogValues({ parameters = {}, title, values = {} }: DialogRequest): DialogValues {
    const language = String(values.sdkLanguage ?? "");
    const classes = (parameters.appBaseClasses ?? []) as AppBaseClasses[];
    const header = values.header ?? `/* Generated in ${new Date().getFullYear()}. */`;
    return form({
      caption: title,
      values: {
        ...(appParameters.embedded && {
          directory: {
            type: "resource",
            caption: "Directory",
            value: String(values.directory ?? ""),
            canSelectFiles: false,
            canSelectFolders: true,
            horizontalSpan: 8,
            description: "The directory where the SDK files should be written",
          },
        }),
        serviceUrl: text(
          "REST Service URL",
          values.serviceUrl,
          8,
          "The URL to access the REST Service",
          focused,
        ),
        sdkLanguage: {
          type: "choice",
          caption: "SDK Client API Language",
          choices: (parameters.languages ?? []) as string[],
          value: language,
          horizontalSpan: 4,
          description: "The development language that should be used for generation",
        },
        addAppBaseClass: {
          type: "choice",
          caption: "Include AppBaseClass",
          choices: classes.find((one) => one.language === language)?.appBaseClasses ?? [],
          value: String(values.addAppBaseClass ?? ""),
          optional: true,
          horizontalSpan: 4,
          description: "Add an application BaseClass with core KALO functionality.",
        },
        header: lines(
          "SDK File Header",
          header,
          4,
          8,
          "The header that should be applied to the generated SDK files.",
        ),
      },
    });
  }

  protected override validateInput(closing: boolean, values: DialogValues): DialogValidation {
    // Without a folder there is nowhere to write to, in a plain browser, too.
    const isMissing = closing && !textIn(entriesOf(values), "directory");
    const key = appParameters.embedded ? "directory" : "serviceUrl";
    return { messages: isMissing ? { [key]: "Please specify a directory." } : {} };
  }
}
