import { EntityType } from "../../../app";
import { type ConnectionDetails, errorText, ui, uuid } from "../../../base";
import type { OpenDocumentDataModel } from "../open-document-data-model";
import type { ShellSessionDetails } from "../open-document-entry";
import { Wish } from "../wish";
import type { Workplace } from "../workplace";

let anonymousSessions = 0;

/** Shows a console: the one with the given id when it is open, else a new one. */
export async function openConsole(
  workplace: Workplace,
  model: OpenDocumentDataModel,
  { caption, dbConnectionId, sessionId = uuid() }: Partial<ShellSessionDetails> = {},
  connection?: ConnectionDetails,
): Promise<void> {
  const known = workplace.standalone.find(({ entry }) => entry.id === sessionId);
  if (known) {
    await workplace.showTab(known);
    return;
  }
  // Asked before a session starts that nobody would see.
  if (!(await workplace.mayLeave())) return;
  const title = caption ? `Session to ${caption}` : `Session ${++anonymousSessions}`;
  const entry = model.addShellSession(undefined, { sessionId, caption: title, dbConnectionId });
  const wish = new Wish(workplace);
  try {
    const tab = await workplace.progress.during(
      "Starting shell session...",
      () => workplace.openStandalone(entry, { connection }),
      workplace.workspace.id,
    );
    await workplace.showTab(tab, wish);
  } catch (error) {
    model.removeShellSession(undefined, sessionId);
    const isCancelled = error instanceof DOMException && error.name === "AbortError";
    if (!isCancelled) void ui.showErrorMessage(`Shell Session Error: ${errorText(error)}`);
  }
}

/** For the connection on the screen, if there is one. */
export function openConsoleHere(workplace: Workplace, model: OpenDocumentDataModel): Promise<void> {
  const { caption, details } = workplace.workspace;
  return openConsole(workplace, model, details && { caption, dbConnectionId: details.id }, details);
}

export function canOpenConsoles({ documents }: Workplace): boolean {
  return documents.canOpenAlone(EntityType.ShellSession);
}
