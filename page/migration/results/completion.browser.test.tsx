/*
 * Renders the completion view with and without an error of the replication channel, and checks
 * which of the two opens the text.
 */
import { expect, it } from "vitest";
import { page } from "vitest/browser";
import { MigrationSubStepId as Id } from "../../../protocol/migration-records";
import { renderView } from "../testing/window-of-view";
import { Completion } from "./completion";

it.each([
  [[], "Congratulations! 🎉"],
  [["The channel was interrupted."], "The channel was interrupted."],
])("congratulates unless changes are missing: %j", async (errors, heading) => {
  // The view finds the channel by this id and shows its first error in place of the
  // congratulation.
  const channel = { id: Id.MONITOR_CHANNEL, workStage: { errors } };
  await renderView(Completion, Id.CONGRATS, {
    summaryInfo: { dbSystemId: "db" },
    tiles: [{ steps: [channel] }] as never,
  });
  const first = page.getByText(/Congratulations|interrupted/);
  await expect.element(first).toHaveTextContent(heading);
});
