import { CdmEntityType, EntityType } from "../../../app";
import { runTask } from "../../../app/tasks/tasks";
import type { AdminPageEntry } from "../../connections/tree/administration";
import type { CdmEntry } from "../../connections/tree/cdm-entry";
import type { ConnectionPage } from "../open-document";
import type { DocumentRequest } from "../opening/document-opening";
import { Wish } from "../wish";
import type { Workplace } from "../workplace";
import { latestPage } from "../workspaces";

/** One document for each administration page of a page, however often it is chosen. */
export function administrationPage(
  page: ConnectionPage,
  { caption, pageType }: AdminPageEntry,
): DocumentRequest {
  return { type: EntityType.AdminPage, id: `${pageType}__${page.entry.id}`, caption, pageType };
}

/** Opens what was chosen in a tree: beside the user's documents, if the connection has any open. */
export async function openAdministration(workplace: Workplace, entry: CdmEntry): Promise<void> {
  const { connection } = entry;
  if (entry.type !== CdmEntityType.AdminPage || !connection) return;
  const { details } = connection;
  const { page: shown, recent } = workplace;
  const wish = new Wish(workplace);
  await runTask(entry.caption, async () => {
    const page =
      shown?.connection.details.id === details.id
        ? shown
        : (latestPage(recent, details.id, connection.isOffline) ??
          (await workplace.opening.open(details, { editor: "none", serviceOnly: false }, wish)));
    if (page) await workplace.add(page, administrationPage(page, entry as AdminPageEntry), wish);
  });
}
