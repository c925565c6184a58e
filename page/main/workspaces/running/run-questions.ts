import { DialogHost, ProfileState } from "../../../app";
import { DialogResponseClosure, DialogType } from "../../../base";

const remembered = "editor.confirmVisualExplainAnalyze";

/** Asked before a statement runs for the sake of its figures, until the user wants no more of it. */
export async function confirmExplainAnalyze(): Promise<boolean> {
  if (!ProfileState.get(remembered, true)) return true;
  const { closure, data } = await DialogHost.showDialog({
    id: "explainAnalyzeConfirmDialog",
    type: DialogType.Confirm,
    parameters: {
      title: "Execute Statement",
      prompt:
        "Explain Analyze will actually execute the selected statement to collect runtime statistics.",
      accept: "Run",
      refuse: "Cancel",
      default: "Cancel",
      checkboxId: "doNotAskAgain",
      checkboxCaption: "Do not ask again",
    },
  });
  if (closure !== DialogResponseClosure.Accept) return false;
  if (data?.doNotAskAgain === true) {
    ProfileState.set(remembered, false);
    await ProfileState.saveState();
  }
  return true;
}
