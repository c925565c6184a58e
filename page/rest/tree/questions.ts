import { DialogHost } from "../../app";
import { DialogResponseClosure, DialogType } from "../../base";

/** Asks before something goes. The safe answer is the default, unless another one is given. */
export async function isConfirmed(
  id: string,
  prompt: string,
  accept = "Delete",
  refuse = "No",
  usual = refuse,
): Promise<boolean> {
  const { closure } = await DialogHost.showDialog({
    id,
    type: DialogType.Confirm,
    parameters: { title: "Confirmation", prompt, accept, refuse, default: usual },
  });
  return closure === DialogResponseClosure.Accept;
}

/** Nothing when the user gives up. */
export async function choose<Item>(
  question: { title: string; prompt: string },
  items: readonly Item[],
  captionOf: (item: Item) => string,
): Promise<Item | undefined> {
  const choices = items.map(captionOf);
  const answer = await DialogHost.showForm({
    title: question.title,
    values: { choice: { type: "choice", caption: question.prompt, choices } },
  });
  return answer && items[choices.indexOf(answer.choice ?? "")];
}

export async function askForText(question: {
  title: string;
  description: string;
  prompt: string;
  value: string;
}): Promise<string | undefined> {
  const { description, prompt, title, value } = question;
  const answer = await DialogHost.showForm({
    title,
    description: [description],
    values: { text: { type: "text", caption: prompt, value } },
  });
  return answer && (answer.text ?? "");
}
