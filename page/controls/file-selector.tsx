import type { ChangeEvent, KeyboardEvent, ReactNode } from "react";
import { appParameters, selectFile } from "../base";
import { requisitions } from "../messaging";
import { Button } from "./button";
import { ComponentBase, type ComponentProperties } from "./component-base";
import { Container } from "./container";
import { Input, type InputProperties } from "./input";
import { ContentAlignment } from "./layout";
import "./file-selector.css";

declare module "../messaging/hub-events" {
  interface HubEvents {
    showOpenDialog: OpenDialogRequest;
    showOpenDialogWithRead: OpenDialogRequest;
    /** The answer to both. */
    selectFile: SelectedFiles;
  }
}

export interface FileSelectorProperties extends ComponentProperties {
  path?: string;
  placeholder?: string;
  /** Title of the host's dialog, and the caption of its main button. */
  title?: string;
  openLabel?: string;
  canSelectFiles?: boolean;
  canSelectFolders?: boolean;
  /** File extensions without the dot, by the name of their kind. */
  filters?: Record<string, string[]>;
  multiSelection?: boolean;
  /** The host also reads the chosen files. */
  doRead?: boolean;
  readOnly?: boolean;

  /** A typed path comes as an empty file of that name. */
  onChange?(files: File[], props: Readonly<FileSelectorProperties>): void;
  onConfirm?(event: KeyboardEvent, props: Readonly<FileSelectorProperties>): void;
  onCancel?(event: KeyboardEvent, props: Readonly<FileSelectorProperties>): void;
}

/** The host's answer to an open dialog. Every selector of the page sees it. */
interface OpenDialogRequest {
  id?: string;
  default?: string;
  title?: string;
  canSelectFiles?: boolean;
  canSelectFolders?: boolean;
  canSelectMany?: boolean;
  filters?: Record<string, string[]>;
  openLabel?: string;
}

interface SelectedFiles {
  resourceId?: string;
  file: Array<{
    path: string;
    content?: Uint8Array<ArrayBuffer> | ArrayBuffer;
    fingerprint?: string;
  }>;
}

/** A path with a button to browse for it. */
export class FileSelector extends ComponentBase<FileSelectorProperties> {
  constructor(props: FileSelectorProperties) {
    super(props);

    this.addHandledProperties(
      "id",
      "path",
      "placeholder",
      "title",
      "openLabel",
      "canSelectFiles",
      "canSelectFolders",
      "filters",
      "multiSelection",
      "doRead",
      "readOnly",
      "disabled",
      "aria-label",
    );
  }

  override componentDidMount(): void {
    this.lifetime.own(requisitions.register("selectFile", this.handleSelectedFiles));
  }

  override render(): ReactNode {
    const {
      canSelectFolders = false,
      disabled,
      doRead,
      id,
      path,
      placeholder,
      readOnly,
    } = this.props;

    return (
      <Container
        className={this.getEffectiveClassNames(["fileSelector"])}
        crossAlignment={ContentAlignment.Center}
        fixedScrollbars={false}
        {...this.unhandledProperties}
      >
        <Input
          id={id}
          aria-label={this.props["aria-label"]}
          value={path}
          placeholder={placeholder}
          spellCheck={false}
          readOnly={doRead || readOnly}
          disabled={disabled}
          onChange={this.handleInputChange}
          onConfirm={this.handleConfirm}
          onCancel={this.handleCancel}
        />
        {(!canSelectFolders || appParameters.embedded) && (
          <Button
            id={id && `${id}Btn`}
            caption="..."
            aria-label="Browse"
            disabled={disabled}
            onClick={this.handleBrowse}
          />
        )}
      </Container>
    );
  }

  private handleBrowse = async (): Promise<void> => {
    const { canSelectFiles = true, canSelectFolders = false, doRead, filters, id } = this.props;
    const { multiSelection = false, openLabel, path, title } = this.props;

    if (appParameters.embedded) {
      requisitions.executeRemote(doRead ? "showOpenDialogWithRead" : "showOpenDialog", {
        id,
        default: path,
        title,
        canSelectFiles,
        canSelectFolders,
        canSelectMany: multiSelection,
        filters,
        openLabel,
      });

      return;
    }

    const accepted = Object.values(filters ?? {})
      .flat()
      .map((extension) => `.${extension}`);
    this.props.onChange?.((await selectFile(accepted, multiSelection)) ?? [], this.props);
  };

  private handleSelectedFiles = async ({ file, resourceId }: SelectedFiles): Promise<boolean> => {
    if (resourceId !== this.props.id) return false;

    const files = file.map(({ content, path }) => new File(content ? [content] : [], path));
    this.props.onChange?.(files, this.props);
    return true;
  };

  private handleInputChange = (_event: ChangeEvent, { value = "" }: InputProperties): void => {
    const typed = new File([], value, { type: "application/octet-stream" });
    this.props.onChange?.([typed], this.props);
  };

  private handleConfirm = (event: KeyboardEvent): void => this.props.onConfirm?.(event, this.props);

  private handleCancel = (event: KeyboardEvent): void => this.props.onCancel?.(event, this.props);
}
