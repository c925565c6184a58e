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

/** Pages are taken to pieces in memory. */
export const largestPage = 50 * 2 ** 20;

/** Cuts a document into paragraphs. Of formats that are no text only the name can be searched. */
export function segmentsOf(name: string, read: () => Iterable<Buffer>): Iterable<string> {
  if (documentFormats.txt.test(name)) return paragraphs(texts(read));
  const isPage = documentFormats.html.test(name);
  return paragraphs([
    isPage ? plainText([...texts(read)].join("")) : name.slice(name.lastIndexOf("/") + 1),
  ]);
}

function* texts(read: () => Iterable<Buffer>): Generator<string> {
  const decoder = new TextDecoder(encodingOf(read));
  for (const piece of read()) yield decoder.decode(piece, { stream: true });
  yield decoder.decode();
}

/** By the mark at its beginning. Without one it is UTF-8, else what a page says, or what older programs write. */
function encodingOf(read: () => Iterable<Buffer>): string {
  const [first] = read();
  const mark = first?.toString("latin1", 0, 2);
  if (mark === "\xff\xfe") return "utf-16le";
  if (mark === "\xfe\xff") return "utf-16be";
  const decoder = new TextDecoder("utf-8", { fatal: true });
  try {
    for (const piece of read()) decoder.decode(piece, { stream: true });
    decoder.decode();
    return "utf-8";
  } catch (error) {
    if (!(error instanceof TypeError)) throw error;
    const named = encodingNamedIn(first.toString("latin1"));
    return named ?? (isDamaged(read) ? "utf-8" : "windows-1252");
  }
}

/** Whether a text is UTF-8 but for some bytes: more of its letters beyond ASCII are whole than broken. */
function isDamaged(read: () => Iterable<Buffer>): boolean {
  const decoder = new TextDecoder("utf-8");
  let whole = 0;
  for (const piece of read()) {
    const letters = decoder.decode(piece, { stream: true }).match(/[\u0080-\uffff]/g) ?? [];
    for (const letter of letters) whole += letter === "\ufffd" ? -1 : 1;
  }
  return whole > 0;
}

function encodingNamedIn(page: string): string | undefined {
  const [, name] = /<meta\b[^>]*\bcharset\s*=\s*["']?([\w-]+)/i.exec(page) ?? [];
  try {
    return name && !/^utf-?8$/i.test(name) ? new TextDecoder(name).encoding : undefined;
  } catch {
    return undefined;
  }
}

/** Keeps no more of the text than the paragraph that has not come to its end. */
function* paragraphs(texts: Iterable<string>): Generator<string> {
  let rest = "";
  for (const text of texts) {
    const parts = (rest + text).split(/\r?\n\s*\n/);
    const last = parts.pop()!;
    for (const part of parts) yield* cutPieces(inLine(part));
    // Blanks at the end may belong to the end of the paragraph.
    const [blanks] = /\s*$/.exec(last)!;
    const known = cutPieces(inLine(last));
    rest = (known.pop() ?? "") + (blanks.includes("\n") ? "\n" : blanks.slice(0, 1));
    yield* known;
  }
  yield* cutPieces(inLine(rest));
}

const inLine = (text: string) => text.replace(/\s+/g, " ").trim();

/** Cuts between words where there is a gap, and never through a character. */
function cutPieces(segment: string): string[] {
  if (segment === "") return [];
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
