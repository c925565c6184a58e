import { runTask } from "../../../app/tasks/tasks";
import type { Workplace } from "../workplace";

/**
 * Opens the connections of the pages again when the backend has been started anew: one after the
 * other, since each can ask for its password. Texts and results are still there.
 */
export async function reopenPages(workplace: Workplace): Promise<void> {
  for (const { connection, isService, tabs, work } of [...workplace.pages]) {
    if (connection.isOffline || connection.backend.hasSession) continue;
    await runTask(connection.caption, async () => {
      if (isService) await connection.initializeServiceOnly();
      // A turn provides the session that it needs, as the last one left it.
      else await work.inTurn(async () => {});
      for (const { document } of tabs) document.sessionIsBack?.();
    });
    await workplace.redraw();
  }
}
