import { MigrationAssistant } from "../assistant";
import type { StateChange } from "../state";
import { runFieldWatchers } from "../window/field-watchers";
import { windowParts } from "../window-parts";

/** What the backend and the cloud answer. A method without an answer fails. */
export interface Answers {
  client?: Partial<MigrationAssistant["client"]>;
  quor?: Partial<MigrationAssistant["quor"]>;
}

/** The window without its page: whatever follows from a change happens, nothing is drawn. */
export async function watchedAssistant(
  { client = {}, quor = {} }: Answers,
  state: StateChange,
): Promise<MigrationAssistant> {
  const assistant = new MigrationAssistant();
  Object.assign(assistant.client, client);
  Object.assign(assistant.quor, quor);
  await assistant.updateState(state);
  const watchers = windowParts.flatMap((part) => part.watchers ?? []);
  assistant.listen((before, drawn) => {
    for (const part of windowParts) part.stateChanged?.(assistant, before);
    void runFieldWatchers(assistant, before, watchers);
    drawn();
  });
  return assistant;
}
