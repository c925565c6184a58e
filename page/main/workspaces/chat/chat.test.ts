import { expect, it } from "vitest";
import { Chat } from "./chat";
import {
  type ChatOptions,
  chatModels,
  type TypedOption,
  typedText,
  withAnswerLanguage,
  withTyped,
} from "./chat-options";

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
