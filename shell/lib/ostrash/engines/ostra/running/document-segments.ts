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
export function segmentsOf(name: string, read: () => Buffer): string[] {
  const text = documentFormats.txt.test(name)
    ? read().toString("utf8")
    : documentFormats.html.test(name)
      ? plainText(read().toString("utf8"))
      : name.slice(name.lastIndexOf("/") + 1);
  const segments = text
    .replace(/^\uFEFF/, "")
    .split(/\r?\n\s*\n/)
    .map((one) => one.replace(/\s+/g, " ").trim())
    .filter(Boolean);
  return segments.flatMap(pieces);
}

/** Cuts between words where there is a gap, and never through a character. */
function pieces(segment: string): string[] {
  const all: string[] = [];
  let start = 0;
  while (segment.length - start > longest) {
    const gap = segment.slice(start, start + longest + 1).lastIndexOf(" ");
    const hasGap = gap > longest / 2;
    const isWithin = /[\uD800-\uDBFF]/.test(segment[start + longest - 1]);
    const end = start + (hasGap ? gap : longest - Number(isWithin));
    all.push(segment.slice(start, end));
    start = end + Number(hasGap);
  }
  return [...all, segment.slice(start)];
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
