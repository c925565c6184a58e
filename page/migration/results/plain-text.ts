/** Formatted text as lines for places that show none: without empty ones, blanks folded. */
export function htmlToPlainText(html: string): string[] {
  const { body } = new DOMParser().parseFromString(html, "text/html");
  return textOf(body)
    .split("\n")
    .map((line) => line.replace(/[ \t\f\v]+/g, " ").trim())
    .filter(Boolean);
}

function textOf(node: Node): string {
  if (node.nodeType === Node.TEXT_NODE) return node.nodeValue ?? "";
  if (!(node instanceof Element)) return "";

  const text = Array.from(node.childNodes, textOf).join("");
  switch (node.localName) {
    case "br":
      return "\n";
    case "li":
      return `\n- ${text.trim()}\n`;
    case "p":
    case "div":
    case "ul":
    case "ol":
      return `\n${text.trim()}\n`;
    case "script":
    case "style":
      return "";
    default:
      return text;
  }
}
