import { languageSwitches } from "../../app/code-editor/language-records";
import { EditorMode } from "../../base/ui-enums";
import type { BlockLanguages } from "./blocks/text-blocks";

/** What is to be done about a line such as "\js". */
export type InternalCommand =
  /** The editor's owner runs it. */
  | { action: "pass" }
  | { action: "nothing" }
  | { action: "help"; topic: string }
  /** The block itself changes to another language, and begins empty. */
  | { action: "switch"; language: string }
  /** The owner runs it, and a block in another language follows. */
  | { action: "continue"; language: string };

const helpWords = ["?", "h", "help"];

export function internalCommand(
  code: string,
  blockLanguage: string,
  isLastBlock: boolean,
  mode: EditorMode,
  { allowed, sqlDialect = "sql" }: BlockLanguages,
): InternalCommand {
  const isTerminal = mode === EditorMode.Terminal;
  if (isTerminal && !isLastBlock) return { action: "pass" };
  const word = code.trim().replace(/^\\|[\s;]+$/g, "");
  if (!isTerminal && helpWords.includes(word)) return { action: "help", topic: word };
  const language = languageSwitches.get(word === "chat" && !isTerminal ? "text" : word);
  if (language === blockLanguage) return { action: "nothing" };
  if (!language || language === "json" || !allowed.includes(language)) return { action: "pass" };
  const action = isTerminal || language === "python" ? "continue" : "switch";
  return { action, language: language === "sql" ? sqlDialect : language };
}
