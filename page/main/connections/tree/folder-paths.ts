/** Paths of folders: "/" for the top level, else "/" and the captions from there, joined by "/". */

/** The captions along a path. */
export function folderCaptions(path: string): string[] {
  return path.split("/").filter((caption) => caption.trim() !== "");
}

export function folderPathOf(captions: readonly string[]): string {
  return `/${captions.join("/")}`;
}

/** Why a folder cannot have this name; nothing when it can. */
export function folderNameProblem(name: string): string | undefined {
  if (name.trim() === "") return "A folder needs a name.";
  if (name.includes("/")) {
    return 'The name of a folder cannot contain "/". To make a folder inside another one, open that first.';
  }
  return undefined;
}
