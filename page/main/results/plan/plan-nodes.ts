/** The steps of a plan in its picture, which carry what the server knows of them. */

const costName = "data-estimated_total_cost";

export function planNodes(picture: Element): SVGElement[] {
  return [...picture.querySelectorAll<SVGElement>(`[${costName}]`)];
}

/** A node can stand inside another: the parts that belong to none in between. */
export function ownParts(node: SVGElement): SVGElement[] {
  const parts = [...node.querySelectorAll<SVGElement>("*")];
  return parts.filter((part) => part.closest(`[${costName}]`) === node);
}

export function costOf(node: Element): number | undefined {
  const text = node.getAttribute(costName)!.trim();
  const cost = Number(text);
  return text && Number.isFinite(cost) ? cost : undefined;
}

/** Lets the page's tooltips tell what a node does and costs. */
export function addTooltips(picture: Element): void {
  for (const node of planNodes(picture)) {
    const text = tooltipText(node);
    if (!text) continue;
    node.dataset.tooltip = text;
    for (const part of ownParts(node)) part.dataset.tooltip = "inherit";
  }
}

const notListed = ["data-tooltip", "data-operation"];
/** These say what the access is to, and follow it. */
const accessed = ["data-table_name", "data-index_name", "data-index"];

function tooltipText(node: Element): string {
  const names = node
    .getAttributeNames()
    .filter((name) => name.startsWith("data-") && !notListed.includes(name));
  const lines = ordered(names).flatMap((name) => {
    const value = node.getAttribute(name);
    return value ? [`${labelOf(name)}: ${value}`] : [];
  });
  const operation = node.getAttribute("data-operation");
  if (!operation) return lines.join("\n");
  return lines.length > 0 ? [operation, "", ...lines].join("\n") : operation;
}

function ordered(names: string[]): string[] {
  const objects = accessed.filter((name) => names.includes(name));
  if (!names.includes("data-access_type")) return names;
  const others = names.filter((name) => !objects.includes(name));
  others.splice(others.indexOf("data-access_type") + 1, 0, ...objects);
  return others;
}

function labelOf(name: string): string {
  const words = name.slice("data-".length).replaceAll(/[_-]/g, " ");
  return words.replaceAll(/\b\w/g, (letter) => letter.toUpperCase());
}
