export interface XmlElement {
  name: string;
  attributes: Record<string, string>;
  children: XmlElement[];
  text: string;
}

const part =
  /<!--[\s\S]*?-->|<\?[\s\S]*?\?>|<!\[CDATA\[([\s\S]*?)\]\]>|<\/([^\s>]+)\s*>|<([^\s/>!?]+)((?:\s+[^\s=>]+\s*=\s*(?:"[^"]*"|'[^']*'))*)\s*(\/?)>|([^<]+)/y;

/** Reads plain XML: elements, attributes and texts. Documents with definitions are refused. */
export function parseXml(text: string): XmlElement {
  const root: XmlElement = { name: "", attributes: {}, children: [], text: "" };
  const open = [root];
  part.lastIndex = text.charCodeAt(0) === 0xfeff ? 1 : 0;
  while (part.lastIndex < text.length) {
    const position = part.lastIndex;
    const match = part.exec(text);
    if (!match) throw new Error(`The XML cannot be read from character ${position} on.`);
    const [, verbatim, closed, opened, attributes, isEmpty, plain] = match;
    const around = open[open.length - 1];
    if (verbatim) around.text += verbatim;
    if (plain) around.text += decode(plain);
    if (closed && open.pop()?.name !== closed)
      throw new Error(`"${closed}" ends at a wrong place.`);
    if (!opened) continue;
    const element = { name: opened, attributes: attributesOf(attributes), children: [], text: "" };
    around.children.push(element);
    if (!isEmpty) open.push(element);
  }
  if (open.length !== 1 || root.children.length !== 1) throw new Error("The XML is not complete.");
  return root.children[0];
}

function attributesOf(text: string): Record<string, string> {
  const pairs = text.matchAll(/([^\s=]+)\s*=\s*(?:"([^"]*)"|'([^']*)')/g);
  return Object.fromEntries([...pairs].map(([, name, one, two]) => [name, decode(one ?? two)]));
}

const entities: Record<string, string> = { amp: "&", lt: "<", gt: ">", quot: '"', apos: "'" };

function decode(text: string): string {
  return text.replace(/&(?:#x([\da-f]+)|#(\d+)|(\w+));/gi, (whole, hex, decimal, name) => {
    if (name) return entities[name] ?? whole;
    return String.fromCodePoint(Number.parseInt(hex ?? decimal, hex ? 16 : 10));
  });
}
