import { type ConnectionFolder, ShellInterface } from "../../../messaging";

/** The paths of all folders, each followed by those below it. One request fetches them all. */
export async function listFolderPaths(): Promise<string[]> {
  const folders = await ShellInterface.dbConnections.listFolderPaths(undefined, true);
  const paths = new Map<unknown, string>();
  return folders.map(({ caption, id, parentFolderId }: ConnectionFolder) => {
    const above = paths.get(parentFolderId);
    const path = above === undefined ? caption : `${above === "/" ? "" : above}/${caption}`;
    paths.set(id, path);
    return path;
  });
}
