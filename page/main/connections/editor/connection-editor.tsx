import { type ContextType, createRef, type ReactNode } from "react";
import {
  connectionEditorTitle,
  DialogHost,
  DocumentContext,
  maxConnectionTags,
  socketMethodCaption,
} from "../../../app";
import {
  CommonDialogValueOption,
  type ConnectionDetails,
  DBType,
  DialogResponseClosure,
  DialogType,
  errorText,
  MessageType,
  ui,
} from "../../../base";
import {
  ComponentBase,
  type ComponentProperties,
  ConfirmDialog,
  Container,
  ContentAlignment,
  type DialogValidation,
  type DialogValues,
  Label,
  Message,
  ProgressIndicator,
  ValueEditDialog,
} from "../../../controls";
import { ShellInterface } from "../../../messaging";
import { allBadges, badgeProblem, ConnectionBadgeEditor } from "../tags/connection-badge-editor";
import { ConnectionTags, tagStyles } from "../tags/connection-tags";
import { sanitizeTags, type TagDefinitions } from "../tags/tag-definitions";
import { isConnection } from "../tree/catalogue-entries";
import { folderCaptions, folderPathOf } from "../tree/folder-paths";
import { connectionAdvice } from "./connection-advice";
import {
  connectionForm,
  type FormActions,
  newFolderChoice,
  portField,
  socketField,
} from "./connection-form";
import {
  connectionMethod,
  connectionPathCaption,
  methodContexts,
  portForMethod,
  tunnelFlags,
} from "./connection-method";
import {
  connectionFormMessages,
  credentialAddress,
  fieldsOf,
  newConnectionRecord,
  readConnectionForm,
} from "./connection-record";
import { listFolderPaths } from "./folder-choices";
import { testConnection } from "./test-connection";
import "./connection-editor.css";

export interface ConnectionEditorProperties extends ComponentProperties {
  /** An answer of false, or a promise of it, keeps the editor open. */
  onAddConnection?(record: ConnectionDetails): unknown;
  onUpdateConnection?(record: ConnectionDetails): unknown;
}

interface ConnectionEditorState {
  /** What the editor waits for, or how the last test went. Shown in the footer. */
  progressMessage: string;
  testResult?: { type: MessageType; text: string };
}

/** What travels with the dialog. */
interface EditorPayload {
  createNew: boolean;
  currentPath: string;
  details: ConnectionDetails;
}

/** Creates and edits connections. What becomes of a record is up to the owner. */
export class ConnectionEditor extends ComponentBase<
  ConnectionEditorProperties,
  ConnectionEditorState
> {
  static readonly maxTags = maxConnectionTags;
  static override contextType = DocumentContext;
  declare context: ContextType<typeof DocumentContext>;

  override state: ConnectionEditorState = { progressMessage: "" };

  private readonly dialogRef = createRef<ValueEditDialog>();
  private readonly tagDialogRef = createRef<ValueEditDialog>();
  private readonly passwordClearedRef = createRef<ConfirmDialog>();

  private knowDbTypes: string[] = [];
  private selectedTagsBeforeEdit: string[] = [];

  /** Resolves once the dialog is open. Without a record, a new connection is described. */
  async show(
    dbType: DBType,
    createNew: boolean,
    currentPath: string,
    record?: ConnectionDetails,
  ): Promise<void> {
    const [dbTypes, folderPaths] = await Promise.all([
      this.knowDbTypes.length > 0 ? this.knowDbTypes : ShellInterface.core.getDbTypes(),
      listFolderPaths(),
      ConnectionTags.load(),
    ]);
    this.knowDbTypes = dbTypes;

    const details = record ?? newConnectionRecord(currentPath || "/", this.topLevelCaptions());
    const shown = { ...details, ...tunnelFlags(details) };
    const choices = {
      dbTypes,
      folderPaths: [newFolderChoice, ...folderPaths],
      tags: ConnectionTags.getCached(),
    };
    const contexts = methodContexts(connectionMethod(shown));
    this.dialogRef.current?.show(
      connectionForm(shown, choices, this.actions),
      { contexts: [record?.dbType ?? dbType, ...contexts], title: connectionEditorTitle },
      { createNew, currentPath, details },
    );
  }

  override render(): ReactNode {
    const { progressMessage, testResult } = this.state;
    const result = testResult && (
      <Message type={testResult.type} className="testResult">
        {testResult.text}
      </Message>
    );
    return (
      <>
        <ValueEditDialog
          ref={this.dialogRef}
          id="connectionEditor"
          advancedActionCaption="Test Connection"
          advancedAction={this.runTest}
          customFooter={progressMessage ? renderProgress(progressMessage) : result}
          onValidate={this.validate}
          onClose={this.handleClose}
        />
        <ValueEditDialog
          ref={this.tagDialogRef}
          id="connectionBadgeEditor"
          onValidate={validateTags}
          onClose={this.handleTagsClose}
        />
        <ConfirmDialog ref={this.passwordClearedRef} id="confirmClearPasswordDlg" />
      </>
    );
  }

  private validate = (
    closing: boolean,
    form: DialogValues,
    payload?: Record<string, unknown>,
  ): DialogValidation => {
    const { createNew, details } = payload as unknown as EditorPayload;
    const taken = this.topLevelCaptions(createNew ? undefined : details.id);
    return { messages: connectionFormMessages(closing, form, taken), requiredContexts: [] };
  };

  private handleClose = (
    closure: DialogResponseClosure,
    form: DialogValues,
    payload?: Record<string, unknown>,
  ): unknown => {
    this.setState({ testResult: undefined });
    if (closure !== DialogResponseClosure.Accept) return undefined;
    const { createNew, details } = payload as unknown as EditorPayload;
    return createNew
      ? this.props.onAddConnection?.(readConnectionForm(form))
      : this.props.onUpdateConnection?.(readConnectionForm(form, details));
  };

  /** The captions of the connections that lie in no folder, but for the one being edited. */
  private topLevelCaptions(editedId?: number): string[] {
    const roots = this.context?.connectionsDataModel.roots ?? [];
    return roots
      .filter((entry) => isConnection(entry) && entry.details.id !== editedId)
      .map(({ caption }) => caption);
  }

  private runTest = async (form: DialogValues): Promise<void> => {
    const record = readConnectionForm(form);
    const field = fieldsOf(form);
    const isSocket = field("ostraDetails", "scheme") === socketMethodCaption;
    if (record.dbType === DBType.Ostra) {
      const { host, ssh, user } = record.options;
      if (!user || (!isSocket && !host)) {
        this.showTestResult("User and connection endpoint are required.");
        return;
      }
      if (record.useSSH && !ssh) {
        this.showTestResult("SSH URI is required.");
        return;
      }
      if (field("ostraAdvanced", "timeout") === undefined) delete record.options["connect-timeout"];
    }
    // One test at a time: another one would show its result under this one's name.
    if (this.state.progressMessage) return;
    this.setState({ progressMessage: "Testing the connection...", testResult: undefined });
    try {
      const isOpened = await testConnection(record);
      if (isOpened) this.showTestResult("Connection test succeeded.", MessageType.Success);
    } catch (error) {
      this.showTestResult(
        `Connection Error: ${errorText(error)}${connectionAdvice(error, record)}`,
      );
    } finally {
      this.setState({ progressMessage: "" });
    }
  };

  private showTestResult(text: string, type = MessageType.Error): void {
    this.setState({ testResult: { type, text } });
  }

  private readonly actions: FormActions = {
    changeType: (type, dialog) => {
      dialog.updateActiveContexts({
        add: [type],
        remove: this.knowDbTypes.filter((other) => other !== type),
      });
    },

    changeFolder: (path, dialog) => {
      if (path === newFolderChoice) void this.addFolder(dialog);
    },

    changeTags: (tags, dialog) => {
      if (tags.length > maxConnectionTags) {
        showTags(dialog, ConnectionTags.getCached(), tags.slice(0, maxConnectionTags));
      }
    },

    changeMethod: (method, dialog) => changeMethod(method, dialog),

    editTags: () => {
      const form = this.dialogRef.current?.getDialogValues();
      const selected = form && fieldsOf(form)("general", "tags");
      this.selectedTagsBeforeEdit = (selected as string[] | undefined) ?? [];
      this.tagDialogRef.current?.show(tagForm(ConnectionTags.getCached()), {
        title: "Connection Tags",
        autoMinWidth: true,
      });
    },

    storePassword: async (form) => {
      const account = credentialAddress(form);
      if (!account) {
        void ui.showErrorMessage("User, Host and port cannot be empty.");
        return;
      }
      const password = await ui.requestPassword({
        requestId: "userInput",
        caption: "Open Ostra Connection",
        service: account.url,
        user: account.user,
      });
      if (password === undefined) return;
      await runOrTell("Store Password Error", () =>
        ShellInterface.users.storePassword(account.url, password),
      );
    },

    clearPassword: async (form) => {
      const account = credentialAddress(form);
      if (!account) return;
      await runOrTell("Clear Password Error", async () => {
        await ShellInterface.users.clearPassword(account.url);
        const buttons = { accept: "OK", default: "OK" };
        this.passwordClearedRef.current?.show("Password was cleared.", buttons, "Password Cleared");
        void ui.showInformationMessage("Password cleared successfully.");
      });
    },
  };

  /** The folder itself is made when the connection is stored. */
  private async addFolder(dialog: ValueEditDialog): Promise<void> {
    const { closure, values } = await DialogHost.showDialog({
      id: "connectionFolderPath",
      type: DialogType.Prompt,
      title: "Create New Folder",
      values: { prompt: "Enter the name of the new folder to create:", value: "folder" },
      description: ["A connection folder is an organizational unit for connections."],
    });
    const path = closure === DialogResponseClosure.Accept ? (values?.input ?? "") : "";
    const captions = folderCaptions(path).map((caption) => caption.trim());
    dialog.updateInputValue(folderPathOf(captions), "folderPath");
  }

  private handleTagsClose = (closure: DialogResponseClosure, form: DialogValues): void => {
    const { current: dialog } = this.dialogRef;
    if (closure !== DialogResponseClosure.Accept || !dialog) return;
    const definitions = sanitizeTags(badgesOf(form));
    void runOrTell("The tags could not be stored", () => ConnectionTags.set(definitions));
    const selected = this.selectedTagsBeforeEdit.filter((name) => Object.hasOwn(definitions, name));
    showTags(dialog, definitions, selected);
  };
}

/** Shows the fields that the method needs, and keeps what the user has typed into the others. */
function changeMethod(method: string, dialog: ValueEditDialog): void {
  const form = dialog.getDialogValues();
  const values = form.sections.get("ostraDetails")?.values;
  const { hostName, port, scheme } = values ?? {};
  if (!values || scheme?.type !== "choice" || hostName?.type !== "text" || !port) return;

  const isSocket = method === socketMethodCaption;
  scheme.trailingDescription = connectionPathCaption(method);
  hostName.options = isSocket ? [CommonDialogValueOption.Hidden] : [];
  const number =
    port.type === "number" && port.value !== undefined ? Number(port.value) : undefined;
  values.port = isSocket ? socketField("Path") : portField(method, portForMethod(method, number));
  const add = methodContexts(method);
  const remove = ["useSSH", "useVESK"].filter((context) => !add.includes(context));
  dialog.updateActiveContexts({ add, remove });
  dialog.setDialogValues(form);
}

function showTags(dialog: ValueEditDialog, definitions: TagDefinitions, selected: string[]): void {
  dialog.updateSetValue(Object.keys(definitions), selected, "tags", tagStyles(definitions));
}

function tagForm(badges: TagDefinitions): DialogValues {
  const component = <ConnectionBadgeEditor />;
  const value = { badges };
  return {
    id: "connectionBadgeEditor",
    sections: new Map([
      [
        "badges",
        {
          values: {
            badges: { type: "custom", caption: "Tags", value, component, horizontalSpan: 8 },
          },
        },
      ],
    ]),
  };
}

function badgesOf(form: DialogValues): TagDefinitions {
  return allBadges(fieldsOf(form)("badges", "badges") as Parameters<typeof allBadges>[0]);
}

function validateTags(_closing: boolean, form: DialogValues): DialogValidation {
  const problem = badgeProblem(badgesOf(form));
  return { messages: problem ? { badges: problem } : {} };
}

function renderProgress(message: string) {
  return (
    <Container id="connectionEditorProgressContainer" crossAlignment={ContentAlignment.Center}>
      <ProgressIndicator
        id="loadingProgressIndicator"
        indicatorWidth={25}
        indicatorHeight={25}
        stroke={1}
        backgroundOpacity={0.95}
      />
      <Label id="progressMessageId" caption={message} />
    </Container>
  );
}

/** For what the user has asked for with a button. */
async function runOrTell(what: string, action: () => Promise<void>): Promise<void> {
  try {
    await action();
  } catch (error) {
    void ui.showErrorMessage(`${what}: ${errorText(error)}`);
  }
}
