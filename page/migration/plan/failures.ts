import { errorText, ui } from "../../base";
import { AbortError, SilentError } from "../backend/errors";

/** Tells the user why something went wrong, unless that was told already or is no news. */
export function showFailure(error: unknown, what = ""): void {
  if (error instanceof SilentError || error instanceof AbortError) return;
  void ui.showErrorMessage(what + errorText(error));
}
