import { type Layout, splitItems } from "./layout";
import { type Group, isGroup, lastToken, type Node, wordOf } from "./nodes";
import { tableOptions } from "./words";

/** "CREATE TABLE": a line for each column and, when wished, for each option. */
export function layOutTable(nodes: Node[], level: number, layout: Layout): string | undefined {
  const isTable = nodes.slice(1, 4).some((node) => wordOf(node) === "TABLE");
  const columns = nodes.findIndex(isGroup);
  if (!isTable || columns < 0 || nodes.slice(0, columns).some((node) => wordOf(node) === "AS")) {
    return undefined;
  }
  const { body, close } = nodes[columns] as Group;
  const inner = `\n${layout.indent(level + 1)}`;
  const outer = `\n${layout.indent(level)}`;
  const head = layout.flow(nodes.slice(0, columns), level);
  const lines = layout.items(splitItems(body), level + 1);
  const rest = nodes.slice(columns + 1);
  const options = layout.options.tableOptionsPerLine ? splitOptions(rest) : [rest];
  const [first, ...others] = options.map((option) => layout.flow(option, level));
  const isEnd = rest.length === 1 && !isGroup(rest[0]) && rest[0].kind === "semicolon";
  const tail = first ? (isEnd ? first : ` ${[first, ...others].join(inner)}`) : "";
  const isOpenBelow = lastToken(nodes[columns - 1]).kind === "lineComment";
  return `${head}${isOpenBelow ? outer : " "}(${inner}${lines.join(inner)}${outer}${close?.text ?? ""}${tail}`;
}

function splitOptions(nodes: Node[]): Node[][] {
  const options: Node[][] = [[]];
  for (const node of nodes) {
    const word = wordOf(node);
    const starts = tableOptions.has(word) || word === "DEFAULT" || word === "COLLATE";
    const isContinued = wordOf(options.at(-1)?.at(-1)) === "DEFAULT";
    if (starts && !isContinued && options.at(-1)?.length) options.push([]);
    options.at(-1)?.push(node);
  }
  return options;
}
