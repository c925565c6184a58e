import type { MigrationProject } from "../../../protocol/migration-records";
import { appParameters } from "../../base";
import type { MigrationAssistant } from "../assistant";
import { getSourceUri } from "../cloud/source-password";

/** The project of the window's source: the latest one that is not over, else a new one. */
export async function findProject({
  client,
  state,
}: MigrationAssistant): Promise<MigrationProject> {
  const { databaseSource } = state;
  const { host, name, port } = databaseSource;
  if (!appParameters.has("forceNewProject")) {
    const fits = (one: MigrationProject) =>
      one.id !== "" && !one.isDone && one.source === `${host}:${port}` && one.name === name;
    const last = await client.openProject("");
    const known = fits(last) ? last : (await client.listProjects()).find(fits);
    if (known) return known;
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
