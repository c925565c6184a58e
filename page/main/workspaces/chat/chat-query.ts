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

/** Asks the chat of the analytics service what a block of text said when it was run. */
export async function runChatQuery(
  block: ExecutionContext,
  code: string,
  page: ConnectionPage,
  signal: AbortSignal,
): Promise<void> {
  const { moduleSessionId, quor } = page.connection.backend;
  if (!moduleSessionId) throw new Error("The connection is closed.");
  const { id: chatQueryId } = block;
  const show = (record: { answer?: string; error?: string; info?: string }) =>
    block.addResultData({ type: "chat", chatQueryId, ...record }, { resultId: chatQueryId });
  const chat = Chat.of(page);
  let answer = "";
  const ask = async () => {
    const { conversation, options } = chat;
    const reRun = options.chatHistory?.some((entry) => entry.chatQueryId === chatQueryId) ?? false;
    const question = { ...options, chatQueryId, reRun };
    await quor.executeChatRequest(code, moduleSessionId, question, ({ result }) => {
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
  try {
    await chat.inTurn(ask, signal);
    if (signal.aborted) show({ answer: answer.trim(), info: "Stopped" });
  } catch (error) {
    const text = errorText(error);
    show({ error: text.replace(/^ScriptingError: cogna\.chat: \nException: /, "Error: ") });
  }
}
