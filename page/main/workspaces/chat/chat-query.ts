import { errorText } from "../../../base";
import type { ConnectionPage } from "../../documents/open-document";
import type { ExecutionContext } from "../../editor/blocks/execution-context";
import { Chat } from "./chat";
import type { ChatOptions } from "./chat-options";

/** A piece of an answer. All other fields are options for the next question. */
interface ChatReply extends ChatOptions {
  error?: string;
  info?: string;
  token?: string;
  response?: string;
  usage?: { usedUnits?: { inputTokens: number; outputTokens: number } };
}

/** Asks the chat of the analytics service what a block of text says. */
export async function runChatQuery(
  block: ExecutionContext,
  page: ConnectionPage,
  signal: AbortSignal,
): Promise<void> {
  const { moduleSessionId, quor } = page.connection.backend;
  if (signal.aborted) return;
  if (!moduleSessionId) throw new Error("The connection is closed.");
  const { id: chatQueryId } = block;
  const show = (record: { answer?: string; error?: string; info?: string }) =>
    block.addResultData({ type: "chat", chatQueryId, ...record }, { resultId: chatQueryId });
  const chat = Chat.of(page);
  const { conversation, options } = chat;
  const reRun = options.chatHistory?.some((entry) => entry.chatQueryId === chatQueryId) ?? false;
  let answer = "";
  const ask = async () => {
    const question = { ...options, chatQueryId, reRun };
    await quor.executeChatRequest(block.code, moduleSessionId, question, ({ result }) => {
      const { data } = (result ?? {}) as { data?: ChatReply };
      if (!data || signal.aborted) return true;
      const { error, info, response, token, usage, ...changed } = data;
      if (error) {
        show({ error });
        return true;
      }
      const { inputTokens, outputTokens } = usage?.usedUnits ?? {};
      const used = `Used ${inputTokens} input tokens, ${outputTokens} output tokens.`;
      answer = token ? answer + token.replaceAll("\\n", "\n") : (response ?? answer);
      if (Object.keys(changed).length > 0) chat.learn(conversation, changed);
      show({ answer: answer.trim(), info: usage ? used : info });
      return true;
    });
  };
  const reportError = (error: unknown) => {
    const text = errorText(error).replace(/^ScriptingError: cogna\.chat: \nException: /, "Error: ");
    if (!signal.aborted) show({ error: text });
  };
  // The service cannot be told to be silent: nobody listens to it any longer.
  const stopped = new Promise<void>((resolve) => {
    signal.addEventListener("abort", () => resolve());
  });
  await Promise.race([ask().catch(reportError), stopped]);
  if (signal.aborted) show({ answer: answer.trim(), info: "Stopped" });
}
