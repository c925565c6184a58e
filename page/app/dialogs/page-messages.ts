import {
  DialogResponseClosure,
  DialogType,
  type MessageOptions,
  NotificationType,
  type PasswordRequest,
  type StatusBarAlignment,
  type StatusItem,
  type UiLayer,
} from "../../base";
import { type NotificationCenter, type PasswordDialog, StatusBar } from "../../controls";
import { requisitions } from "../../messaging";
import { DialogHost } from "./dialog-host";
import { Mutex } from "./mutex";

/** Shows the messages and questions of the whole page with the controls of its root. */
export class PageMessages implements UiLayer {
  /** Password requests queue up: two dialogs at once would get each other's answers. */
  private readonly passwordDialogMutex = new Mutex();

  constructor(
    private readonly controls: {
      notificationCenter(): NotificationCenter | null;
      passwordDialog(): PasswordDialog | null;
    },
  ) {}

  async showInformationMessage(
    message: string,
    options?: MessageOptions,
    accept?: string,
    refuse?: string,
    alternative?: string,
  ): Promise<unknown> {
    if (!options?.modal) return this.notify(NotificationType.Information, message, options);
    const { detail, title = "Information" } = options;
    void requisitions.execute("showDialog", {
      id: "uiInformationMessage",
      type: DialogType.Confirm,
      description: detail ? [detail] : undefined,
      parameters: { title, prompt: message, accept, refuse, alternative },
    });
    return undefined;
  }

  showWarningMessage(message: string, options?: MessageOptions): Promise<unknown> {
    return this.notify(NotificationType.Warning, message, options);
  }

  showErrorMessage(message: string, options?: MessageOptions): Promise<unknown> {
    return this.notify(NotificationType.Error, message, options);
  }

  createStatusBarItem(
    ...options:
      | [id: string, alignment?: StatusBarAlignment, priority?: number]
      | [alignment?: StatusBarAlignment, priority?: number]
  ): StatusItem {
    const id = typeof options[0] === "string" ? (options.shift() as string) : undefined;
    const [alignment, priority] = options as [StatusBarAlignment?, number?];
    return StatusBar.createStatusBarItem({ id, alignment, priority });
  }

  setStatusBarMessage(text: string, until?: number | Promise<unknown>): { dispose(): void } {
    return StatusBar.setStatusBarMessage(text, until);
  }

  async confirm(
    prompt: string,
    accept: string,
    refuse: string,
    alternative?: string,
  ): Promise<string | undefined> {
    const { closure } = await DialogHost.showDialog({
      id: "vyr.general.confirm",
      type: DialogType.Confirm,
      parameters: { title: "Confirmation", prompt, accept, refuse, alternative, default: "No" },
    });
    // The refuse button answers nothing: callers compare with the other captions.
    const answers: Partial<Record<DialogResponseClosure, string>> = {
      [DialogResponseClosure.Accept]: accept,
      [DialogResponseClosure.Alternative]: alternative,
      [DialogResponseClosure.Cancel]: refuse,
    };
    return answers[closure];
  }

  async requestPassword(request: PasswordRequest): Promise<string | undefined> {
    const unlock = await this.passwordDialogMutex.lock();
    try {
      return await this.controls.passwordDialog()?.show(request);
    } finally {
      unlock();
    }
  }

  async showInputBox(
    title: string,
    placeholder?: string,
    prompt?: string,
    value?: string,
  ): Promise<string | undefined> {
    const { closure, values } = await DialogHost.showDialog({
      id: "vyr.general.prompt",
      type: DialogType.Prompt,
      title,
      values: { prompt, placeholder, value },
    });
    return closure === DialogResponseClosure.Accept ? values?.input : undefined;
  }

  private async notify(
    type: NotificationType,
    text: string,
    { timeout, until }: MessageOptions = {},
  ): Promise<unknown> {
    return this.controls.notificationCenter()?.showNotification({ type, text, timeout, until });
  }
}
