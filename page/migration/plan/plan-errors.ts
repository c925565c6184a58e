import {
  type MigrationMessage,
  MigrationMessageLevel,
  type MigrationSubStepState,
} from "../../../protocol/migration-records";
import { htmlToPlainText } from "../results/plain-text";
import type { TargetOptionError } from "../state";

/** The message is about one entered setting, and stands beside it. */
export function isSettingFault({ info, type }: MigrationMessage): boolean {
  return (type === "BadUserInput" || type === "InvalidParameter") && Boolean(info?.input);
}

/** Shapes are chosen by template, so their faults stand there. */
const shownAt: Record<string, string> = {
  "database.shapeName": "hosting.configTemplate",
  "hosting.shapeName": "hosting.configTemplate",
};

export function settingOf({ info }: MigrationMessage): string {
  const input = info?.input ?? "";
  return shownAt[input] ?? input;
}

/** What the backend finds wrong with the settings of one sub-step. */
function filterBadUserInputErrors({
  errors = [],
  id,
}: Pick<MigrationSubStepState, "errors" | "id">): TargetOptionError[] {
  return errors.filter(isSettingFault).map((message) => ({
    level: message.level,
    title: message.title || "",
    message: message.message,
    option: settingOf(message),
    subStepId: id,
  }));
}

/** A reply replaces what former ones said of the same sub-steps, and nothing that the window found. */
export function replaceSettingErrors(
  held: readonly TargetOptionError[],
  records: readonly MigrationSubStepState[],
): TargetOptionError[] {
  const answered = new Set(records.map(({ id }) => id));
  return [
    ...held.filter(({ subStepId }) => subStepId === undefined || !answered.has(subStepId)),
    ...records.flatMap(filterBadUserInputErrors),
  ];
}

export function getDisplayedMessage({ level, message, title }: MigrationMessage): string {
  // Beside a setting a message stands alone, and ends with a full stop of its own.
  return `${level}: ${message.replace(/\.$/, "")}. ${title ?? ""}`;
}

const shownLevels = [
  MigrationMessageLevel.NOTICE,
  MigrationMessageLevel.WARNING,
  MigrationMessageLevel.ERROR,
];

/** The messages that stand beside no setting in view and are worth a notification. */
export function generalMessages(
  messages: readonly MigrationMessage[],
  isInView: (setting: string) => boolean,
): MigrationMessage[] {
  return messages.filter(
    (message) =>
      shownLevels.includes(message.level) &&
      !(isSettingFault(message) && isInView(settingOf(message))),
  );
}

/** A wrong password can be mended here, everything else at the source. */
export function getSourceSelectionCommitErrorAction(
  messages: readonly MigrationMessage[],
): "retry-password" | "close-assistant" {
  const isPassword = ({ info, type }: MigrationMessage) =>
    type === "BadUserInput" && info?.input === "password";
  return messages.length > 0 && messages.every(isPassword) ? "retry-password" : "close-assistant";
}

export function getSourceSelectionCommitErrorDialogContent(messages: readonly MigrationMessage[]): {
  prompt: string;
  description?: string[];
} {
  const [prompt = "", ...description] = messages.flatMap(({ message, title }) => [
    ...htmlToPlainText(title ?? ""),
    ...htmlToPlainText(message),
  ]);
  return description.length > 0 ? { prompt, description } : { prompt };
}
