import {
  type DialogRequest,
  type DialogResponse,
  DialogResponseClosure,
  DialogType,
  type PasswordRequest,
  ShellPromptReplyType,
  sleep,
  ui,
} from "../base";
import { MessageScheduler } from "./message-scheduler";
import { requisitions } from "./requisition-hub";
import type { ShellInteractiveInterface } from "./shell-interactive-interface";

/** A question of the backend to the user, sent instead of a result. */
export interface ShellPrompt {
  prompt: string;
  /** Everything else asks for a line of text. */
  type?: "password" | "confirm" | "select" | string;
  title?: string;
  description?: string[];
  /** Captions of the buttons of a confirmation. */
  yes?: string;
  no?: string;
  alt?: string;
  /** For a selection the position of the option, from 1. */
  defaultValue?: string | number;
  options?: string[];
  moduleSessionId?: string;
}

type Payload = Record<string, unknown>;

const dialogIds = ["shellConfirm", "shellSelect", "shellText"];

/** Shows the backend's questions as dialogs and sends the answers back. */
export const ShellPromptHandler = {
  /** False when there is no prompt to show. */
  handleShellPrompt(
    prompt: ShellPrompt | undefined,
    requestId: string,
    backend: ShellInteractiveInterface,
    allowSavePassword = true,
    payload: Payload = {},
  ): boolean {
    if (!prompt) return false;
    if (prompt.type === "password") {
      void askForPassword(prompt, requestId, backend, payload);
    } else if (
      prompt.type === "confirm" &&
      prompt.prompt.startsWith("Save password") &&
      !allowSavePassword
    ) {
      void answer(backend, requestId);
    } else {
      const { moduleSessionId } = prompt;
      const data = { ...payload, requestId, backend, moduleSessionId };
      showWhenFree(dialogFor(prompt, data), () => answer(backend, requestId));
    }
    return true;
  },

  /** Answers the backend when one of its dialogs has closed. */
  async handleDialogResponse({ id, closure, values, data }: DialogResponse): Promise<boolean> {
    const backend = data?.backend as ShellInteractiveInterface | undefined;
    const requestId = data?.requestId as string | undefined;
    if (!dialogIds.includes(id) || !backend || !requestId) return false;
    let reply: string | undefined;
    if (id === "shellConfirm") {
      const replies = data?.replies as Map<DialogResponseClosure, string> | undefined;
      if (!replies) return false;
      reply = replies.get(closure) || undefined;
    } else if (
      closure !== DialogResponseClosure.Decline &&
      closure !== DialogResponseClosure.Cancel
    ) {
      reply = values?.input ?? "";
    }
    return answer(backend, requestId, reply);
  },

  /** Reads from a password prompt for which service and user the password is. */
  splitAndBuildPasswdRequest(
    prompt: ShellPrompt,
    requestId: string,
    payload: Payload,
    caption?: string,
    description?: string[],
  ): PasswordRequest {
    const text = prompt.prompt;
    const request = {
      requestId,
      caption: caption ?? text,
      description,
      payload: { ...payload, moduleSessionId: prompt.moduleSessionId },
      service: "",
      user: "",
    };
    const quoted = text.split("'");
    const [, address] = text.split("ssh://");
    if (quoted.length > 2) {
      request.service = quoted[1];
      request.user = userOf(quoted[1]);
    } else if (address !== undefined) {
      request.service = `ssh://${address.trim().replace(/:$/, "")}`;
      request.user = userOf(address.trim());
    } else {
      request.caption = text;
    }
    return request;
  },
};

void requisitions.register("dialogResponse", ShellPromptHandler.handleDialogResponse);

function userOf(address: string): string {
  return address.includes("@") ? address.slice(0, address.indexOf("@")) : "";
}

/**
 * Without a text the question counts as cancelled. False when the answer could not be sent: then
 * the connection has gone, and the question with it.
 */
async function answer(
  backend: ShellInteractiveInterface,
  requestId: string,
  text?: string,
): Promise<boolean> {
  const type = text === undefined ? ShellPromptReplyType.Cancel : ShellPromptReplyType.Ok;
  return backend.sendReply(requestId, type, text ?? "").then(
    () => true,
    () => false,
  );
}

async function askForPassword(
  prompt: ShellPrompt,
  requestId: string,
  backend: ShellInteractiveInterface,
  payload: Payload,
): Promise<void> {
  const request = ShellPromptHandler.splitAndBuildPasswdRequest(
    prompt,
    requestId,
    { ...payload, backend },
    prompt.prompt,
    prompt.description,
  );
  const password = await ui.requestPassword(request);
  await answer(backend, requestId, password);
}

function dialogFor(prompt: ShellPrompt, data: Payload): DialogRequest {
  const { title, description, defaultValue, options } = prompt;
  switch (prompt.type) {
    case "confirm": {
      const { yes: accept = "Yes", no: refuse = "No", alt: alternative } = prompt;
      const replies = new Map([
        [DialogResponseClosure.Accept, accept],
        [DialogResponseClosure.Decline, refuse],
        [DialogResponseClosure.Alternative, alternative ?? ""],
      ]);
      return {
        type: DialogType.Confirm,
        id: "shellConfirm",
        title,
        description,
        parameters: {
          title,
          prompt: prompt.prompt,
          accept,
          refuse,
          alternative,
          default: defaultValue,
        },
        data: { ...data, replies },
      };
    }
    case "select":
      return {
        type: DialogType.Select,
        id: "shellSelect",
        title,
        description,
        parameters: { prompt: prompt.prompt, default: defaultValue, options },
        data,
      };
    default:
      return {
        type: DialogType.Prompt,
        id: "shellText",
        title,
        description,
        values: { prompt: prompt.prompt },
        data,
      };
  }
}

/** The last dialog in line, for confirmations and for questions with an input. */
const lines: Record<"confirm" | "input", Promise<unknown>> = {
  confirm: Promise.resolve(),
  input: Promise.resolve(),
};

/**
 * The dialog host refuses a dialog while another of its kind is open, and doesn't tell when that
 * one closes: so ask again. Questions of one kind are shown in the order in which they came.
 */
function showWhenFree(request: DialogRequest, cancel: () => Promise<unknown>): void {
  const kind = request.type === DialogType.Confirm ? "confirm" : "input";
  const show = async () => {
    while (!(await requisitions.execute("showDialog", request))) {
      await sleep(200);
      if (!MessageScheduler.get.isConnected) return;
    }
  };
  lines[kind] = lines[kind].then(show).catch(cancel);
}
