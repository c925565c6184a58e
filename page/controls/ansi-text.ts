/** A stretch of text that is drawn in one way. */
export interface AnsiRun {
  content: string;
  /** Red, green and blue, separated by commas. */
  foreground?: string;
  background?: string;
  decorations: AnsiDecoration[];
}

export type AnsiDecoration =
  "bold" | "dim" | "italic" | "underline" | "blink" | "reverse" | "hidden" | "strikethrough";

/** Cuts a text at its escape sequences. Sequences that don't change the drawing are dropped. */
export function parseAnsiText(text: string): AnsiRun[] {
  const runs: AnsiRun[] = [];
  let style: Omit<AnsiRun, "content"> = { decorations: [] };
  let position = 0;

  const addRun = (end: number) => {
    if (end > position) {
      runs.push({ content: text.slice(position, end), ...style });
    }
  };

  for (const sequence of text.matchAll(escapeSequence)) {
    addRun(sequence.index);
    position = sequence.index + sequence[0].length;
    if (sequence.groups?.command === "m") {
      style = applyCodes(style, (sequence.groups.codes || "0").split(/[;:]/).map(Number));
    }
  }
  addRun(text.length);

  return runs;
}

// The terminal's sequences: a command with parameters, a title or link (ended by a bell or a
// string terminator), or a single letter.
const escapeSequence =
  // biome-ignore lint/suspicious/noControlCharactersInRegex: these are the characters looked for
  /(?:\x1b\[|\x9b)(?<codes>[\d;:<=>?]*)[ -/]*(?<command>[@-~])|\x1b\].*?(?:\x07|\x1b\\)|\x1b[@-Z\\^_]/gs;

const switchedOn = new Map<number, AnsiDecoration>([
  [1, "bold"],
  [2, "dim"],
  [3, "italic"],
  [4, "underline"],
  [5, "blink"],
  [6, "blink"],
  [7, "reverse"],
  [8, "hidden"],
  [9, "strikethrough"],
]);

const switchedOff = new Map<number, AnsiDecoration[]>([
  [22, ["bold", "dim"]],
  [23, ["italic"]],
  [24, ["underline"]],
  [25, ["blink"]],
  [27, ["reverse"]],
  [28, ["hidden"]],
  [29, ["strikethrough"]],
]);

function applyCodes(style: Omit<AnsiRun, "content">, codes: number[]): Omit<AnsiRun, "content"> {
  let { background, foreground } = style;
  let decorations = style.decorations;

  for (let i = 0; i < codes.length; ++i) {
    const code = codes[i];
    const on = switchedOn.get(code);
    const off = switchedOff.get(code);

    if (code === 0) {
      foreground = undefined;
      background = undefined;
      decorations = [];
    } else if (on) {
      decorations = decorations.includes(on) ? decorations : [...decorations, on];
    } else if (off) {
      decorations = decorations.filter((decoration) => !off.includes(decoration));
    } else if (code === 38 || code === 48) {
      const [color, used] = extendedColor(codes.slice(i + 1));
      if (code === 38) {
        foreground = color;
      } else {
        background = color;
      }
      i += used;
    } else if (code === 39) {
      foreground = undefined;
    } else if (code === 49) {
      background = undefined;
    } else {
      foreground = basicColor(code, 30, 90) ?? foreground;
      background = basicColor(code, 40, 100) ?? background;
    }
  }

  return { foreground, background, decorations };
}

function basicColor(code: number, first: number, firstBright: number): string | undefined {
  if (code >= first && code < first + 8) return palette[code - first];

  return code >= firstBright && code < firstBright + 8
    ? palette[code - firstBright + 8]
    : undefined;
}

/** The colour behind a 38 or 48, with the number of codes it takes. */
function extendedColor([kind, ...values]: number[]): [color: string | undefined, used: number] {
  if (kind === 2) return [values.slice(0, 3).join(", "), 4];

  const index = values[0];
  if (kind !== 5) return [undefined, 1];

  if (index < 16) return [palette[index], 2];

  if (index >= 232) {
    const grey = 8 + (index - 232) * 10;
    return [`${grey}, ${grey}, ${grey}`, 2];
  }

  // A cube of 6 by 6 by 6 colours.
  const level = (step: number) => (step === 0 ? 0 : 55 + step * 40);
  const cube = index - 16;

  return [[Math.floor(cube / 36), Math.floor(cube / 6) % 6, cube % 6].map(level).join(", "), 2];
}

/** The sixteen terminal colours, in shades that can be read on dark and on light surfaces. */
const palette = [
  "0, 0, 0",
  "222, 74, 70",
  "13, 146, 90",
  "178, 132, 18",
  "45, 125, 215",
  "198, 75, 198",
  "17, 138, 173",
  "150, 150, 150",
  "118, 118, 118",
  "241, 76, 76",
  "35, 166, 103",
  "200, 150, 30",
  "59, 142, 234",
  "214, 112, 214",
  "41, 160, 190",
  "229, 229, 229",
];
