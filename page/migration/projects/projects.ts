import type { MigrationProject } from "../../../protocol/migration-records";
import { appParameters } from "../../base";
import type { MigrationAssistant } from "../assistant";
import { getSourceUri } from "../cloud/source-password";

/** The project of the window's source: the one opened last if it fits, else a new one. */
export async function findProject({
  client,
  state,
}: MigrationAssistant): Promise<MigrationProject> {
  const { databaseSource } = state;
  const { host, name, port } = databaseSource;
  if (!appParameters.has("forceNewProject")) {
    const last = await client.openProject("");
    if (last.id && last.source === `${host}:${port}` && last.name === name) return last;
  }
  return client.newProject(name, getSourceUri(databaseSource));
}

/** A project's name, unless others have the same. */
export function getProjectCaption(
  { id, name }: MigrationProject,
  projects: readonly MigrationProject[],
): string {
  return projects.filter((project) => project.name === name).length === 1 ? name : id;
}
