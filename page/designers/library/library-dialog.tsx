import {
  baseFileName,
  CommonDialogValueOption,
  DialogResponseClosure,
  errorText,
  type LibraryDialogType,
} from "../../base";
import {
  AwaitableValueEditDialog,
  type DialogSection,
  type DialogValidation,
  type DialogValues,
  type ResourceValue,
  type ValueEditDialog,
} from "../../controls";
import { downloadFromUrl, type LibraryCode, loadFile } from "./library-code";
import type { CreateLibraryResult } from "./new-library";

export interface LibraryDialogRequest {
  type: LibraryDialogType.CreateLibraryFrom;
  id: string;
  parameters?: object;
  values: { schemaName?: string; serverVersion?: number };
}

const firstVersionWithComments = 90400;

const fileChoices = {
  JavaScript: { javaScript: ["js", "mjs"] },
  WebAssembly: { webAssembly: ["wasm"] },
};

const fileChoice = (language: keyof typeof fileChoices) => ({
  value: undefined,
  filters: fileChoices[language],
  placeholder: `<Select local ${language} file>`,
});

/** Asks for a library of the server, and loads its code from a file or an address. */
export class CreateLibraryDialog extends AwaitableValueEditDialog {
  private selectedFile?: File;
  private processedContent?: LibraryCode;
  private loading = new AbortController();
  /** The user has typed these: nothing is filled in any more. */
  private libraryNameIsSet = false;
  private commentIsSet = false;
  private hasComments = false;

  override get id(): string {
    return "createLibraryDialog";
  }

  override async show(
    request: LibraryDialogRequest,
  ): Promise<CreateLibraryResult | DialogResponseClosure> {
    const form = await this.formFor(request, () => this.newForm(request));
    const { closure, values } = await this.doShow(() => form, {
      title: "Create Library From",
      contexts: [textOf(form, "loadFrom") === "URL" ? "url" : "localFile"],
    });
    if (closure !== DialogResponseClosure.Accept) {
      this.forgetCode();
      return DialogResponseClosure.Cancel;
    }
    return {
      schemaName: textOf(values, "schemaName"),
      libraryName: textOf(values, "libraryName"),
      language: this.processedContent!.language,
      comment: this.hasComments ? textOf(values, "comment") : "",
      body: this.processedContent!.body,
    };
  }

  protected override async validateInput(
    closing: boolean,
    values: DialogValues,
  ): Promise<DialogValidation> {
    const messages: Record<string, string> = {};
    if (!textOf(values, "schemaName")) messages.schemaName = "Schema name is missing";
    if (!textOf(values, "libraryName")) messages.libraryName = "Library name is missing";
    if (!closing) return { messages };
    const isFile = textOf(values, "loadFrom") === "File";
    const key = isFile ? "localFilePath" : "url";
    const place = textOf(values, key);
    if (!place) {
      messages[key] = isFile ? "Please select a file" : "URL is missing";
      return { messages };
    }
    // Its field may still have the focus.
    if (!isFile && !this.commentIsSet) {
      values.sections.get("mainSection")!.values.comment.value = commentOf(place);
    }
    const { signal } = this.loading;
    try {
      const code = isFile
        ? await loadFile(this.selectedFile)
        : await downloadFromUrl(place, textOf(values, "language"), signal);
      // Something else was chosen meanwhile, or the dialog is gone.
      if (signal.aborted || textOf(values, key) !== place) throw new Error("Loading was cancelled");
      this.processedContent = code;
    } catch (error) {
      messages[key] = errorText(error);
    }
    // The address may answer the next time.
    return { messages, mayRetry: !isFile };
  }

  private newForm({
    values: { schemaName = "", serverVersion = 0 },
  }: LibraryDialogRequest): DialogValues {
    this.forgetCode();
    this.libraryNameIsSet = false;
    this.commentIsSet = false;
    this.hasComments = serverVersion >= firstVersionWithComments;
    return this.formOf(schemaName, this.hasComments);
  }

  private formOf(schemaName: string, hasComments: boolean): DialogValues {
    const { Grouped, Hidden, NewGroup } = CommonDialogValueOption;
    const localFilePath: ResourceValue = {
      type: "resource",
      caption: "Path",
      ...fileChoice("JavaScript"),
      multiSelection: false,
      canSelectFiles: true,
      canSelectFolders: false,
      doRead: true,
      horizontalSpan: 8,
      onChange: this.handleFile,
    };
    return {
      id: "mainSection",
      sections: new Map<string, DialogSection>([
        [
          "mainSection",
          {
            values: {
              schemaName: {
                type: "text",
                caption: "Schema Name",
                value: schemaName,
                horizontalSpan: 2,
              },
              libraryName: {
                type: "text",
                caption: "Library Name",
                value: "my_library",
                horizontalSpan: 2,
                onChange: (name) => {
                  this.libraryNameIsSet = name !== "";
                },
              },
              language: {
                type: "choice",
                caption: "Language",
                value: "JavaScript",
                choices: ["JavaScript", "WebAssembly"],
                horizontalSpan: 2,
                onChange: (language, dialog) => {
                  Object.assign(localFilePath, fileChoice(language as keyof typeof fileChoices));
                  localFilePath.description = `Select a new ${language} file`;
                  this.startAnew(dialog);
                },
              },
              loadFrom: {
                type: "choice",
                caption: "Load From",
                value: "File",
                choices: ["File", "URL"],
                horizontalSpan: 2,
                onChange: (source, dialog) => {
                  const contexts = ["localFile", "url"];
                  if (source === "URL") contexts.reverse();
                  const [add, remove] = contexts;
                  dialog.updateActiveContexts({ add: [add], remove: [remove] });
                  localFilePath.value = undefined;
                  this.startAnew(dialog);
                },
              },
              comment: {
                type: "text",
                caption: hasComments ? "Comment" : undefined,
                value: "",
                multiLine: true,
                multiLineCount: 3,
                horizontalSpan: 8,
                options: [NewGroup, Grouped, ...(hasComments ? [] : [Hidden])],
                onChange: () => {
                  this.commentIsSet = true;
                },
              },
            },
          },
        ],
        [
          "localFileSection",
          { caption: "Load From File", contexts: ["localFile"], values: { localFilePath } },
        ],
        [
          "urlSection",
          {
            caption: "Download From URL",
            contexts: ["url"],
            values: {
              url: {
                type: "text",
                caption: "URL",
                value: "",
                horizontalSpan: 8,
                onFocusLost: (url, dialog) => this.proposeComment(dialog, commentOf(url)),
              },
            },
          },
        ],
      ]),
    };
  }

  private readonly handleFile = (file: File | undefined, dialog: ValueEditDialog): void => {
    this.selectedFile = file?.name ? file : undefined;
    if (!file?.name) return;
    this.proposeComment(dialog, `Loaded from ${file.name}`);
    if (!this.libraryNameIsSet) dialog.updateInputValue(baseFileName(file.name), "libraryName");
  };

  private startAnew(dialog: ValueEditDialog): void {
    this.forgetCode();
    this.proposeComment(dialog, "");
  }

  private forgetCode(): void {
    this.loading.abort();
    this.loading = new AbortController();
    this.selectedFile = undefined;
    this.processedContent = undefined;
  }

  private proposeComment(dialog: ValueEditDialog, comment: string): void {
    if (!this.commentIsSet) dialog.updateInputValue(comment, "comment");
  }
}

const commentOf = (url: string) => url && `Downloaded from ${url}`;

function textOf({ sections }: DialogValues, key: string): string {
  for (const { values } of sections.values()) {
    if (key in values) return String(values[key].value ?? "");
  }
  return "";
}
