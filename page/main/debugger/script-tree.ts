/** A folder, or a script in it. */
export interface ScriptNode {
  /** Unlike the name, it comes once. */
  id: string;
  name: string;
  /** Of scripts, as the backend lists them. */
  fullPath?: string;
  children?: ScriptNode[];
}

export function scriptTree(paths: readonly string[]): ScriptNode[] {
  const top: ScriptNode[] = [];
  for (const fullPath of paths) {
    const segments = fullPath.split("/").filter(Boolean);
    const name = segments.pop() ?? fullPath;
    let nodes = top;
    for (const [index, segment] of segments.entries()) {
      const id = `${segments.slice(0, index + 1).join("/")}/`;
      let folder = nodes.find((node) => node.id === id);
      if (!folder) {
        folder = { id, name: segment, children: [] };
        nodes.push(folder);
      }
      nodes = folder.children ?? [];
    }
    nodes.push({ id: fullPath, name, fullPath });
  }
  return top;
}
