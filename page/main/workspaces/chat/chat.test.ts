import { expect, it } from "vitest";
import type { ConnectionPage } from "../../documents/open-document";
import type { ExecutionContext } from "../../editor/blocks/execution-context";
import { Chat } from "./chat";
import {
  type ChatOptions,
  chatModels,
  optionsFrom,
  type TypedOption,
  typedText,
  withAnswerLanguage,
  withTyped,
} from "./chat-options";
import { runChatQuery } from "./chat-query";

it.each<[TypedOption, string, unknown]>([
  ["temperature", "0.7x", 0.7],
  ["temperature", "hot", 0.5],
  ["temperature", "", undefined],
  ["stopSequences", "a\nb", ["a", "b"]],
])("takes %s as %j", (name, text, expected) => {
  const options = withTyped({ modelOptions: { temperature: 0.5 } }, name, text);
  expect(options.modelOptions?.[name]).toEqual(expected);
});

it("shows stop sequences as they were typed", () => {
  expect(typedText(withTyped({}, "stopSequences", "a\nb"), "stopSequences")).toBe("a\nb");
});

it("translates no answers that come in another language anyway", () => {
  const options: ChatOptions = { languageOptions: { language: "Italian" } };
  expect(withAnswerLanguage(options, "de").languageOptions?.language).toBeUndefined();
  expect(withAnswerLanguage(options, "en").languageOptions?.language).toBe("Italian");
});

it("offers the models that the server knows", () => {
  expect([90300, 90301].map((version) => chatModels(version).length)).toEqual([8, 12]);
});

it("keeps what the user changes while an answer comes, and forgets an ended conversation", () => {
  const chat = new Chat("shop");
  const { conversation } = chat;
  chat.change({ ...chat.options, lockTableList: true, modelOptions: { modelId: "m", topK: 1 } });
  chat.learn(conversation, { conversationId: "1", tables: [] });
  expect(chat.options).toMatchObject({ conversationId: "1", lockTableList: true });

  chat.begin();
  chat.learn(conversation, { conversationId: "1", tables: [] });
  expect(chat.options).toEqual({ schemaName: "shop", modelOptions: { modelId: "m" } });
});

it("asks for the prompt once it is to be reviewed", () => {
  const chat = new Chat();
  chat.openSection("promptSection", true);
  chat.openSection("promptSection", false);
  expect(chat.options.returnPrompt).toBe(true);
});

it("takes no file whose options could not be shown", () => {
  const history = [{ chatQueryId: "1", userMessage: "Why?", chatBotMessage: "So." }];
  const sound = { chatHistory: history, modelOptions: { modelId: "m" }, later: 1 };
  expect(optionsFrom({ ...sound, tables: null })).toEqual(sound);
  for (const odd of [{ tables: "shop" }, { documents: [null] }, { modelOptions: [] }]) {
    expect(optionsFrom({ ...sound, ...odd })).toBeUndefined();
  }
});

/** A chat whose answers the test gives. */
function chatWithAnswers() {
  const chat = new Chat();
  const questions: Array<{ options: ChatOptions; reply(data: object): void; end(): void }> = [];
  const executeChatRequest = (
    ...[, , options, onData]: [string, string, ChatOptions, (message: object) => void]
  ) =>
    new Promise<void>((end) => {
      questions.push({ options, end, reply: (data) => onData({ result: { data } }) });
    });
  const backend = { quor: { executeChatRequest }, moduleSessionId: "1" };
  const page = { connection: { backend }, remembered: { chat } } as unknown as ConnectionPage;
  const ask = (id: string, { signal } = new AbortController()) => {
    const shown: object[] = [];
    const block = { id, addResultData: (record: object) => shown.push(record) };
    return { shown, done: runChatQuery(block as unknown as ExecutionContext, "?", page, signal) };
  };
  return { ask, chat, questions };
}

it("stops an answer, and takes nothing of what still comes of it", async () => {
  const { ask, chat, questions } = chatWithAnswers();
  const stopping = new AbortController();
  const { done, shown } = ask("a", stopping);
  await expect.poll(() => questions.length).toBe(1);
  questions[0].reply({ token: "Because " });
  stopping.abort();
  await done;
  questions[0].reply({ token: "of this.", conversationId: "1" });
  expect(shown.at(-1)).toMatchObject({ answer: "Because", info: "Stopped" });
  expect(chat.options.conversationId).toBeUndefined();
});

it("asks the next question with the answer to the one before", async () => {
  const { ask, questions } = chatWithAnswers();
  const first = ask("a");
  const stopping = new AbortController();
  const second = ask("b", stopping);
  const third = ask("c");
  stopping.abort();
  await second.done;
  expect(questions).toHaveLength(1);
  questions[0].reply({ conversationId: "1" });
  questions[0].end();
  await first.done;
  await expect.poll(() => questions.length).toBe(2);
  expect(questions[1].options).toMatchObject({ chatQueryId: "c", conversationId: "1" });
  questions[1].end();
  await third.done;
});
