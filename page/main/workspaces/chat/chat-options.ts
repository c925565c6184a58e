import { isRecord } from "../../../base/values";

/** What goes to the chat with each question, and comes back with its answers. */
export interface ChatOptions {
  /** All schemas without one. */
  schemaName?: string;
  tables?: ChatTable[];
  lockTableList?: boolean;
  documents?: Array<{ title: string; segment: string }>;
  chatHistory?: Array<{ chatQueryId: string; userMessage: string; chatBotMessage: string }>;
  modelOptions?: ModelOptions;
  languageOptions?: { language?: string; modelId?: string; translateUserPrompt?: boolean };
  /** As the server has made it of the last question. */
  prompt?: string;
  /** Goes before it. */
  preamble?: string;
  returnPrompt?: boolean;
  /** What else the server has sent. */
  [name: string]: unknown;
}

export interface ChatTable {
  schemaName: string;
  tableName: string;
}

interface ModelOptions extends Partial<Record<ModelNumber, number>> {
  modelId?: string;
  /** Of the answers: English without one. */
  language?: string;
  stopSequences?: string[];
}

type ModelNumber = "temperature" | "maxTokens" | "topK" | "topP" | "repeatPenalty";

export type TypedOption = ModelNumber | "stopSequences";

const isText = (value: unknown) => typeof value === "string";
const isListWith =
  (...texts: string[]) =>
  (value: unknown) =>
    Array.isArray(value) &&
    value.every((one) => isRecord(one) && texts.every((name) => isText(Reflect.get(one, name))));

/** What the panel shows, and so must have the right form. */
const forms: Readonly<Record<string, (value: unknown) => boolean>> = {
  schemaName: isText,
  tables: isListWith("schemaName", "tableName"),
  documents: isListWith("title", "segment"),
  chatHistory: isListWith("userMessage", "chatBotMessage"),
  modelOptions: isRecord,
  languageOptions: isRecord,
  prompt: isText,
  preamble: isText,
};

/** Takes options from a file, in which anything can stand. Nothing when they are none. */
export function optionsFrom(saved: Readonly<Record<string, unknown>>): ChatOptions | undefined {
  const given = Object.entries(saved).filter(([, value]) => value !== null);
  const isSound = given.every(([name, value]) => forms[name]?.(value) ?? true);
  return isSound ? Object.fromEntries(given) : undefined;
}

/** A new conversation, about the same schema and with the same model. */
export function newConversation({ modelOptions, schemaName }: ChatOptions): ChatOptions {
  return { schemaName, modelOptions: { modelId: modelOptions?.modelId } };
}

export function withModel(options: ChatOptions, change: Partial<ModelOptions>): ChatOptions {
  return { ...options, modelOptions: { ...options.modelOptions, ...change } };
}

export function withTranslation(
  options: ChatOptions,
  change: Partial<ChatOptions["languageOptions"]>,
): ChatOptions {
  return { ...options, languageOptions: { ...options.languageOptions, ...change } };
}

/** Who gets answers in a language of their own needs no translation. */
export function withAnswerLanguage(options: ChatOptions, language: string): ChatOptions {
  const changed = withModel(options, { language });
  return language === "en" || !options.languageOptions
    ? changed
    : withTranslation(changed, { language: undefined });
}

/** Takes what was typed for an option of the model. Nothing changes when that is no number. */
export function withTyped(options: ChatOptions, name: TypedOption, text: string): ChatOptions {
  if (text === "") {
    const { [name]: _, ...modelOptions } = options.modelOptions ?? {};
    return { ...options, modelOptions };
  }
  if (name === "stopSequences") return withModel(options, { stopSequences: text.split("\n") });
  const value = Number.parseFloat(text);
  return Number.isFinite(value) ? withModel(options, { [name]: value }) : options;
}

export function typedText({ modelOptions }: ChatOptions, name: TypedOption): string {
  const value = modelOptions?.[name];
  return Array.isArray(value) ? value.join("\n") : String(value ?? "");
}

/** Further models came with 9.3.1. */
export function chatModels(version = 0): ReadonlyArray<readonly [id: string, caption: string]> {
  const plain = (id: string) => [id, id] as const;
  const withCost = (id: string) => [id, `${id} (added cost)`] as const;
  return [
    ["default", "Default"],
    ...["llama3-8b-instruct-v1", "mistral-7b-instruct-v1"].map(plain),
    ...(version < 90301
      ? []
      : [
          "mistral-7b-instruct-v3",
          "llama3.1-8b-instruct-v1",
          "llama3.2-1b-instruct-v1",
          "llama3.2-3b-instruct-v1",
        ].map(plain)),
    ...[
      "cohere.command-r-08-2024",
      "cohere.command-r-plus-08-2024",
      "meta.llama-3.1-405b-instruct",
      "meta.llama-3.2-90b-vision-instruct",
      "meta.llama-3.3-70b-instruct",
    ].map(withCost),
  ];
}
