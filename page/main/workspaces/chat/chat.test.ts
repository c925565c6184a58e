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

it("stops an answer, and takes nothing of what still comes of it", async () => {
  let reply = (_data: object) => {};
  const quor = {
    executeChatRequest: (...[, , , onData]: Array<(message: object) => void>) => {
      reply = (data) => onData({ result: { data } });
      return new Promise(() => {});
    },
  };
  const chat = new Chat();
  const page = { connection: { backend: { quor, moduleSessionId: "1" } }, remembered: { chat } };
  const shown: object[] = [];
  const block = { id: "b", code: "Why?", addResultData: (record: object) => shown.push(record) };
  const stopping = new AbortController();
  const done = runChatQuery(
    block as unknown as ExecutionContext,
    page as unknown as ConnectionPage,
    stopping.signal,
  );
  reply({ token: "Because " });
  stopping.abort();
  await done;
  reply({ token: "of this.", conversationId: "1" });
  expect(shown.at(-1)).toMatchObject({ answer: "Because", info: "Stopped" });
  expect(chat.options.conversationId).toBeUndefined();
});
