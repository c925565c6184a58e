import { DialogHost } from "../../app/dialogs/dialog-host";
import { DialogResponseClosure, DialogType } from "../../base";

export async function askYesNo(title: string, prompt: string): Promise<boolean> {
  const { closure } = await DialogHost.showDialog({
    id: "commitOrCancelChanges",
    type: DialogType.Confirm,
    parameters: { title, prompt, accept: "Yes", refuse: "No", default: "Yes" },
  });
  return closure === DialogResponseClosure.Accept;
}

/** Resolves with what was typed, or with nothing. */
export async function askText(
  title: string,
  prompt: string,
  ...description: string[]
): Promise<string> {
  const values = { text: { type: "text", caption: prompt, value: "" } } as const;
  const answer = await DialogHost.showForm({ title, description, values });
  return answer?.text ?? "";
}
