/** Longer paragraphs are cut, so that an answer can name the place that it comes from. */
const longest = 1000;

/** Formats by their ids, with the endings of their files. */
export const documentFormats: Record<string, RegExp> = {
  pdf: /\.pdf$/i,
  txt: /\.txt$/i,
  html: /\.html?$/i,
  doc: /\.docx?$/i,
  ppt: /\.pptx?$/i,
};

/** Cuts a document into paragraphs. Of formats that are no text only the name can be searched. */
export function segmentsOf(name: string, content: Buffer): string[] {
  const text = documentFormats.txt.test(name)
    ? content.toString("utf8")
    : documentFormats.html.test(name)
      ? plainText(content.toString("utf8"))
      : name.slice(name.lastIndexOf("/") + 1);
  const segments = text
    .replace(/^\uFEFF/, "")
    .split(/\r?\n\s*\n/)
    .map((one) => one.replace(/\s+/g, " ").trim())
    .filter(Boolean);
  return segments.flatMap(pieces);
}

/** Cuts between words where there is one. */
function pieces(segment: string): string[] {
  if (segment.length <= longest) return [segment];
  const blank = segment.lastIndexOf(" ", longest);
  const end = blank > longest / 2 ? blank : longest;
  return [segment.slice(0, end), ...pieces(segment.slice(end).trim())];
}

const entities: Record<string, string> = {
  amp: "&",
  apos: "'",
  gt: ">",
  lt: "<",
  nbsp: " ",
  quot: '"',
};

function plainText(html: string): string {
  return html
    .replace(/<!--[\s\S]*?-->/g, "")
    .replace(/<(script|style|head)\b[\s\S]*?<\/\1\s*>/gi, "")
    .replace(/<\/?(p|div|h\d|li|ul|ol|tr|table|section|article|br)\b[^>]*>/gi, "\n\n")
    .replace(/<[^>]*>/g, "")
    .replace(/&(?:#(\d+)|#x([\da-f]+)|(\w+));/gi, (all, decimal, hex, name) => {
      const code = decimal ? Number(decimal) : hex ? Number.parseInt(hex, 16) : undefined;
      if (code === undefined) return entities[name] ?? all;
      return code <= 0x10ffff ? String.fromCodePoint(code) : all;
    });
}
