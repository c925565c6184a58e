import { MigrationSubStepId } from "../../../protocol/migration-records";
import { errorText, ui } from "../../base";
import type { MigrationAssistant } from "../assistant";
import { waitForPromise } from "../backend/retry";
import { showFailure } from "../plan/failures";
import { processSubStep } from "../plan/submit";
import { openProfile } from "./profile";
import { parseNimbraSignInInfo, signingIn } from "./sign-in-info";

const tenMinutes = 600_000;

/** Opens the cloud's page for new customers. What comes of it is seen at the next sign-in. */
export function signUp(assistant: MigrationAssistant): void {
  assistant.client.signIn(true).catch(showFailure);
}

/** Signs in to the cloud in the browser, and takes over the profile that this brings. */
export async function handleNimbraLogin(assistant: MigrationAssistant): Promise<void> {
  if (assistant.state.nimbraLoginInProgress) return;
  const tell = (nimbraSignInStatusMessage: string) =>
    void assistant.updateState({ nimbraSignInStatusMessage });

  void assistant.updateState({ nimbraLoginInProgress: true, nimbraSignInInfo: undefined });
  tell(signingIn);
  let attempts = 0;
  try {
    await waitForPromise(() => signIn(assistant), "nimbraSignIn", 1, tenMinutes);
    tell("Activating Nimbra profile...");
    await waitForPromise(
      () =>
        processSubStep(assistant, MigrationSubStepId.NIMBRA_PROFILE, {
          isRepeated: attempts++ > 0,
        }),
      "commitNimbra",
      60,
      tenMinutes / 60,
    );
    await assistant.updateState({ nimbraNewApiKeyUploadedThisSession: true });
    tell("Loading Nimbra profile...");
    await openProfile(assistant, assistant.state.formGroupValues.profile ?? "DEFAULT", 10);
  } catch (error) {
    void ui.showErrorMessage(`Failed to setup Nimbra, please try again: ${errorText(error)}`);
  } finally {
    await assistant.updateState({
      nimbraLoginInProgress: false,
      nimbraSignInStatusMessage: undefined,
    });
  }
}

function signIn(assistant: MigrationAssistant): Promise<void> {
  return assistant.client.signIn(false, async ({ result }) => {
    const { info } = (result ?? {}) as { info?: unknown };
    const nimbraSignInInfo = parseNimbraSignInInfo(info);
    const nimbraSignInStatusMessage = nimbraSignInInfo.message;
    void assistant.updateState({ nimbraSignInInfo, nimbraSignInStatusMessage });
    return true;
  });
}
