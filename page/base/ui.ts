import type { PasswordRequest } from "./dialogs";
import type { StatusBarAlignment } from "./ui-enums";

/** Shows messages and questions on behalf of code that has no component of its own. */
export interface UiLayer {
  /** With `modal` the message comes as a dialog with the given buttons; its answer is not awaited. */
  showInformationMessage(
    message: string,
    options?: MessageOptions,
    accept?: string,
    refuse?: string,
    alternative?: string,
  ): Promise<unknown>;
  showWarningMessage(message: string, options?: MessageOptions): Promise<unknown>;
  showErrorMessage(message: string, options?: MessageOptions): Promise<unknown>;
  createStatusBarItem(id: string, alignment?: StatusBarAlignment, priority?: number): StatusItem;
  createStatusBarItem(alignment?: StatusBarAlignment, priority?: number): StatusItem;
  /** Shows a text for a time in milliseconds, or until the promise settles. */
  setStatusBarMessage(text: string, until?: number | Promise<unknown>): { dispose(): unknown };
  /** Resolves with the caption of the button that was pressed, or with nothing. */
  confirm(
    prompt: string,
    accept: string,
    refuse: string,
    alternative?: string,
  ): Promise<string | undefined>;
  /** Resolves with the password, or with nothing when the user cancels. */
  requestPassword(request: PasswordRequest): Promise<string | undefined>;
  showInputBox(
    title: string,
    placeholder?: string,
    prompt?: string,
    value?: string,
  ): Promise<string | undefined>;
}

export interface MessageOptions {
  modal?: boolean;
  title?: string;
  detail?: string;
  /** Ends when a message that is no dialog no longer holds: it leaves the screen before its time. */
  until?: AbortSignal;
  /** How long information stays that is no dialog, in milliseconds. */
  timeout?: number;
}

export interface StatusItem {
  text: string;
  tooltip?: string;
  show(): void;
  hide(): void;
  dispose(): void;
}

function complain(): void {
  console.error("Internal error: the UI layer has not been set up.");
}

async function complainAndResolve(): Promise<undefined> {
  complain();
}

/** The page's one facade for messages; the app root takes it over with `setUi`. */
export let ui: UiLayer = {
  showInformationMessage: complainAndResolve,
  showWarningMessage: complainAndResolve,
  showErrorMessage: complainAndResolve,
  createStatusBarItem: () => {
    complain();
    return {} as StatusItem;
  },
  setStatusBarMessage: () => {
    complain();
    return -1 as unknown as { dispose(): unknown };
  },
  confirm: complainAndResolve,
  requestPassword: complainAndResolve,
  showInputBox: complainAndResolve,
};

export function setUi(layer: UiLayer): void {
  ui = layer;
}
