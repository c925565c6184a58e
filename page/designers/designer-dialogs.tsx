import { Component, createRef, type ReactNode } from "react";
import { DialogResponseClosure, errorText, Lifetime, ui } from "../base";
import type { DialogsProperties } from "../main/feature";
import { requisitions, type ShellInterfaceSqlEditor } from "../messaging";
import type { JdvHub, JdvRequest } from "./duality/duality-hub";
import type { CreateLibraryDialog, LibraryDialogRequest } from "./library/library-dialog";
import type { CreateLibraryResult } from "./library/new-library";

declare module "../messaging/hub-events" {
  interface HubEvents {
    /** Without a backend: for the connection on the screen. */
    showJdvObjectDialog: JdvRequest & { backend?: ShellInterfaceSqlEditor };
    showCreateLibraryDialog: LibraryDialogRequest & {
      backend?: ShellInterfaceSqlEditor;
      onCreated?(library: CreateLibraryResult): void;
    };
  }
}

interface DialogParts {
  Hub: typeof JdvHub;
  LibraryDialog: typeof CreateLibraryDialog;
}

/** The dialogs in which objects of a schema are made. Their code comes with the first request. */
export class DesignerDialogs extends Component<DialogsProperties, { parts?: DialogParts }> {
  override state: { parts?: DialogParts } = {};

  private readonly hubRef = createRef<JdvHub>();
  private readonly libraryRef = createRef<CreateLibraryDialog>();
  private readonly lifetime = new Lifetime();

  override componentDidMount(): void {
    this.lifetime.own(
      requisitions.registerAll({
        showJdvObjectDialog: async ({ backend = this.pageBackend, ...request }) => {
          if (!backend) return false;
          await this.loadParts();
          return (await this.hubRef.current?.showJdvObjectDialog(backend, request)) ?? false;
        },
        showCreateLibraryDialog: async ({ backend = this.pageBackend, onCreated, ...request }) => {
          if (!backend) {
            void ui.showErrorMessage("Library cannot be created: no connection workspace");
            return false;
          }
          await this.loadParts();
          return this.createLibrary(backend, request, onCreated ?? this.reportLibrary);
        },
      }),
    );
  }

  override componentWillUnmount(): void {
    this.lifetime.end();
  }

  override render(): ReactNode {
    const { parts } = this.state;
    return (
      parts && (
        <>
          <parts.Hub ref={this.hubRef} {...this.props} />
          <parts.LibraryDialog ref={this.libraryRef} />
        </>
      )
    );
  }

  private get pageBackend(): ShellInterfaceSqlEditor | undefined {
    return this.props.page?.connection.backend;
  }

  private async loadParts(): Promise<void> {
    if (this.state.parts) return;
    const [{ JdvHub: Hub }, { CreateLibraryDialog: LibraryDialog }] = await Promise.all([
      import("./duality/duality-hub"),
      import("./library/library-dialog"),
    ]);
    await new Promise<void>((drawn) => this.setState({ parts: { Hub, LibraryDialog } }, drawn));
  }

  private async createLibrary(
    backend: ShellInterfaceSqlEditor,
    request: LibraryDialogRequest,
    onCreated: (library: CreateLibraryResult) => void,
  ): Promise<boolean> {
    for (;;) {
      const item = ui.createStatusBarItem();
      try {
        const library = await this.libraryRef.current?.show(request);
        if (!library) {
          void ui.showInformationMessage("Library could NOT be created!");
          return true;
        }
        if (library === DialogResponseClosure.Cancel) return true;
        const result = library as CreateLibraryResult;
        item.text = `$(loading~spin) Creating Library ${result.libraryName} in the DB...`;
        const { createLibrary } = await import("./library/new-library");
        await createLibrary(backend, result);
        onCreated(result);
        return true;
      } catch (error) {
        void ui.showErrorMessage(`Error while creating library: ${errorText(error)}`);
      } finally {
        item.dispose();
      }
    }
  }

  private readonly reportLibrary = ({
    language,
    libraryName,
    schemaName,
  }: CreateLibraryResult): void => {
    void ui.showInformationMessage(
      `${language} library ${schemaName}.${libraryName} successfully created!`,
    );
    void this.props.page?.connection.refresh?.();
  };
}
