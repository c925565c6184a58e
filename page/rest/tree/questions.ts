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
  question: { id: string; title: string; prompt: string },
  items: readonly Item[],
  captionOf: (item: Item) => string,
): Promise<Item | undefined> {
  const { id, prompt, title } = question;
  const options = items.map(captionOf);
  const { closure, values } = await DialogHost.showDialog({
    id,
    type: DialogType.Select,
    title,
    parameters: { prompt, options },
  });
  if (closure !== DialogResponseClosure.Accept) return undefined;
  return items[options.indexOf(values?.input ?? "")];
}

export async function askForText(question: {
  id: string;
  title: string;
  description: string;
  prompt: string;
  value: string;
}): Promise<string | undefined> {
  const { description, id, prompt, title, value } = question;
  const { closure, values } = await DialogHost.showDialog({
    id,
    type: DialogType.Prompt,
    title,
    description: [description],
    values: { prompt, value },
  });
  return closure === DialogResponseClosure.Accept ? (values?.input ?? "") : undefined;
}
