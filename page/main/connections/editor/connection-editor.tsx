import { type ContextType, createRef, type ReactNode } from "react";
import {
  bastionMethodCaption,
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
  LateDialogs,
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
import { BastionLookup } from "./bastion-lookup";
import { bastionSectionCaption } from "./bastion-section";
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
  isCreatingBastion?: boolean;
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
  private readonly newBastionRef = createRef<ConfirmDialog>();
  private readonly bastion = new BastionLookup(
    () => this.dialogRef.current,
    () => this.context?.nimbraDataModel,
  );

  private knowDbTypes: string[] = [];
  /** Only the latest form that was asked for opens. */
  private lastAsked = 0;
  private folderPaths: string[] = [];
  private selectedTagsBeforeEdit: string[] = [];

  /** Resolves once the dialog is open. Without a record, a new connection is described. */
  async show(
    dbType: DBType,
    createNew: boolean,
    currentPath: string,
    record?: ConnectionDetails,
  ): Promise<void> {
    const asked = ++this.lastAsked;
    const [dbTypes, folderPaths] = await Promise.all([
      this.knowDbTypes.length > 0 ? this.knowDbTypes : ShellInterface.core.getDbTypes(),
      listFolderPaths(),
      ConnectionTags.load(),
    ]);
    if (asked !== this.lastAsked) return;
    this.knowDbTypes = dbTypes;

    this.folderPaths = folderPaths;

    const details = record ?? newConnectionRecord(currentPath || "/", this.topLevelCaptions());
    const isShown = this.bastion.begin(details);
    const { dbType: type, options } = details;
    const isThroughBastion =
      type === DBType.Ostra &&
      !options.socket &&
      options["profile-name"] &&
      options["ostra-db-system-id"];
    if (!isThroughBastion) {
      await this.open({ createNew, currentPath, details }, record?.dbType ?? dbType);
      return;
    }
    const { "compartment-id": compartmentId, ...others } = options;
    const payload = { createNew, currentPath, details: { ...details, options: others } };
    if (!others["bastion-id"]) {
      const found = await this.bastion.findBastion(compartmentId);
      if (!isShown()) return;
      if (!found) {
        this.newBastionRef.current?.show(
          noBastion,
          { refuse: "Cancel", accept: "Create New Bastion", default: "Create New Bastion" },
          "Create New Bastion",
          undefined,
          { ...payload },
        );
        return;
      }
      others["bastion-id"] = found;
    }
    await this.open(payload);
    this.bastion.showNames();
  }

  /** Resolves when the fields are there, so that something can be put into them. */
  private async open(
    payload: EditorPayload,
    dbType: DBType = payload.details.dbType,
  ): Promise<void> {
    const { details } = payload;
    const shown = { ...details, ...tunnelFlags(details) };
    const choices = {
      dbTypes: this.knowDbTypes,
      folderPaths: [newFolderChoice, ...this.folderPaths],
      tags: ConnectionTags.getCached(),
    };
    const contexts = methodContexts(connectionMethod(shown));
    this.dialogRef.current?.show(
      connectionForm(shown, choices, this.actions),
      { contexts: [dbType, ...contexts], title: connectionEditorTitle },
      { ...payload },
    );
    await new Promise<void>((drawn) =>
      this.setState(
        { isCreatingBastion: false, progressMessage: "", testResult: undefined },
        drawn,
      ),
    );
  }

  /** The connection is described while its bastion is made, and can be stored after that. */
  private handleCreateNewBastion = async (
    closure: DialogResponseClosure,
    values?: Record<string, unknown>,
  ): Promise<void> => {
    if (closure !== DialogResponseClosure.Accept || !values) return;
    const payload = values as unknown as EditorPayload;
    const isShown = this.bastion.begin(payload.details);
    await this.open(payload);
    this.dialogRef.current?.preventConfirm(true);
    this.setState({ isCreatingBastion: true });
    const isCreated = await this.bastion.createBastion(isShown);
    if (!isShown()) return;
    this.setState({ isCreatingBastion: false });
    this.dialogRef.current?.preventConfirm(!isCreated);
  };

  override render(): ReactNode {
    const { isCreatingBastion, testResult } = this.state;
    const progressMessage = isCreatingBastion
      ? "Waiting up to 5 minutes for the bastion to be created."
      : this.state.progressMessage;
    const result = testResult && (
      <Message type={testResult.type} className="testResult" role="alert">
        {testResult.text}
      </Message>
    );
    return (
      <>
        <LateDialogs>
          <ValueEditDialog
            ref={this.dialogRef}
            id="connectionEditor"
            advancedActionCaption="Test Connection"
            advancedAction={this.runTest}
            customFooter={progressMessage ? renderProgress(progressMessage) : result}
            onValidate={this.validate}
            onClose={this.handleClose}
            onSelectTab={this.handleTabSelect}
          />
        </LateDialogs>
        <ValueEditDialog
          ref={this.tagDialogRef}
          id="connectionBadgeEditor"
          onValidate={validateTags}
          onClose={this.handleTagsClose}
        />
        <ConfirmDialog ref={this.passwordClearedRef} id="confirmClearPasswordDlg" />
        <ConfirmDialog
          ref={this.newBastionRef}
          id="confirmNewBastionDialog"
          onClose={this.handleCreateNewBastion}
        />
      </>
    );
  }

  private handleTabSelect = (caption: string): void => {
    if (caption !== bastionSectionCaption) return;
    void this.bastion.loadProfiles("Error when loading Nimbra profiles");
  };

  private validate = (
    closing: boolean,
    form: DialogValues,
    payload?: Record<string, unknown>,
  ): DialogValidation => {
    // The last test tells nothing of what stands there now.
    if (!closing && this.state.testResult) this.setState({ testResult: undefined });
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
    if (closure !== DialogResponseClosure.Accept) {
      this.bastion.end();
      this.setState({ isCreatingBastion: false });
      return undefined;
    }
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
    const isShown = this.bastion.whileShown();
    this.setState({ progressMessage: "Testing the connection...", testResult: undefined });
    let testResult: ConnectionEditorState["testResult"];
    try {
      const isOpened = await testConnection(record);
      if (isOpened) testResult = { type: MessageType.Success, text: "Connection test succeeded." };
    } catch (error) {
      const text = `Connection Error: ${errorText(error)}${connectionAdvice(error, record)}`;
      testResult = { type: MessageType.Error, text };
    }
    // The editor may show another connection by now.
    if (isShown()) this.setState({ progressMessage: "", testResult });
  };

  private showTestResult(text: string): void {
    this.setState({ testResult: { type: MessageType.Error, text } });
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

    changeMethod: (method, dialog) => {
      changeMethod(method, dialog);
      if (method !== bastionMethodCaption) return;
      void this.bastion.loadProfiles("Error while loading Nimbra profiles");
    },

    bastion: this.bastion,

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

const noBastion = `There is no Bastion in the compartment of this Ostra DB System that can be used.

Do you want to create a new Bastion in the compartment of the Ostra DB System?`;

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
