import { errorText, sleep } from "../../base";
import { requisitions } from "../../messaging";
import { ProfileState } from "../profile/profile-state";
import { Settings } from "../settings/settings";

declare module "../../messaging/hub-events" {
  interface HubEvents {
    desktopWindowCloseRequested: { requestId: string };
    /**
     * With a `failure` the host asks the user in the page's place. `isAsking` comes before the answer: the
     * user may take all the time.
     */
    desktopWindowCloseResponse:
      | { requestId: string; allow: boolean; failure?: string }
      | { requestId: string; isAsking: true };
  }
}

/** How long a window waits for a backend that does not answer any more. */
const saveLimit = 3000;

/**
 * Answers the host's question whether the window may close. The module that the window shows
 * registers for "desktopWindowCloseRequested" and passes the event on with its own objections.
 * What the user has set is stored before the answer, since the backend ends with the window.
 */
export async function answerCloseRequest(
  request: unknown,
  mayClose?: () => Promise<boolean>,
): Promise<boolean> {
  const { requestId } = Object(request);
  if (typeof requestId !== "string" || requestId === "") return false;
  const respond = (answer: { allow: boolean; failure?: string } | { isAsking: true }) =>
    requisitions.executeRemote("desktopWindowCloseResponse", { requestId, ...answer });
  if (mayClose) respond({ isAsking: true });
  const answer = await (mayClose?.() ?? Promise.resolve(true)).then(
    (allow) => ({ allow }),
    (error) => ({ allow: false, failure: errorText(error) }),
  );
  if (answer.allow) await saveBeforeClosing();
  return respond(answer);
}

async function saveBeforeClosing(): Promise<void> {
  const saved = Promise.all([Settings.saveSettings(), ProfileState.saveState()]);
  // Without a backend nothing can be saved any more.
  await Promise.race([saved, sleep(saveLimit)]).catch((error) => console.error(error));
}
