import { errorText, ui } from "../../base";
import type { MigrationAssistant } from "../assistant";

type FetchFlag =
  "isFetchingCompartments" | "isFetchingVcns" | "isFetchingSubnets" | "isFetchingShapes";

interface Question {
  /** What is asked for, and the choices that the answer belongs to. */
  subject: string;
  answer: Promise<unknown>;
}

/** The question of each kind that a window waits for. */
const openQuestions = new WeakMap<MigrationAssistant, Map<FetchFlag, Question>>();

/**
 * Asks the cloud for what belongs to the profile, the region and the settings named. Resolves with
 * nothing when one of these has changed meanwhile, or something else was asked for: a late answer is
 * worthless. Who asks the same in the meantime gets the same answer.
 */
export function lookUp<Result>(
  assistant: MigrationAssistant,
  flag: FetchFlag,
  settings: readonly string[],
  ask: () => Promise<Result>,
  onError: (error: unknown) => Result | undefined,
): Promise<Result | undefined> {
  const questions = openQuestions.get(assistant) ?? new Map<FetchFlag, Question>();
  openQuestions.set(assistant, questions);
  const subjectNow = () => {
    const { formGroupValues } = assistant.state;
    return JSON.stringify(["profile", "region", ...settings].map((name) => formGroupValues[name]));
  };
  const subject = subjectNow();
  const open = questions.get(flag);
  if (open?.subject === subject) return open.answer as Promise<Result | undefined>;

  const isCurrent = () => questions.get(flag) === question && subjectNow() === subject;
  const find = async () => {
    try {
      const result = await ask();
      return isCurrent() ? result : undefined;
    } catch (error) {
      return isCurrent() ? onError(error) : undefined;
    } finally {
      if (questions.get(flag) === question) {
        questions.delete(flag);
        void assistant.updateState({ [flag]: false });
      }
    }
  };
  const question: Question = { subject, answer: Promise.resolve().then(find) };
  questions.set(flag, question);
  void assistant.updateState({ [flag]: true });
  return question.answer as Promise<Result | undefined>;
}

/** For lookups that leave an empty list when they fail. */
export function emptyAfterError(what: string): (error: unknown) => never[] {
  return (error) => {
    void ui.showErrorMessage(`Failed to fetch ${what}: ${errorText(error)}`);
    return [];
  };
}
