import type { PlanStep } from "../engines/engine";
import { planFields } from "./plan-costs";

export interface PictureOptions {
  /** Titles and subjects only. */
  compact: boolean;
  darkMode: boolean;
  showDescription: boolean;
  /** The statement, to stand below the plan. */
  query?: string;
  /** "bottomUp" has the result on top, "topDown" at the bottom. */
  layout: "bottomUp" | "topDown";
}

const palettes = {
  light: { text: "#1f2328", faint: "#59636e", box: "#f6f8fa", line: "#8c959f", strong: "#c4432b" },
  dark: { text: "#e6edf3", faint: "#9198a1", box: "#21262d", line: "#6e7681", strong: "#ff7b72" },
};

const lineHeight = 16;
const letterWidth = 6.7;
const padding = 10;
const space = { x: 24, y: 36 };
const margin = 16;
const longestLine = 60;

interface Line {
  text: string;
  look: "title" | "text" | "faint";
}

interface Box {
  step: PlanStep;
  lines: Line[];
  expensive: boolean;
  width: number;
  height: number;
  /** The width of the box with everything below it. */
  span: number;
  inputs: Box[];
}

/** Draws a plan as a tree of boxes, in SVG. */
export function drawPlan(plan: PlanStep, options: PictureOptions): string {
  const colors = palettes[options.darkMode ? "dark" : "light"];
  const root = measure(plan, options);
  const rowHeights = heightsByDepth(root);
  const tops = rowHeights.map((_, depth) =>
    rowHeights.slice(0, depth).reduce((sum, height) => sum + height + space.y, margin),
  );
  const planHeight = (tops.at(-1) ?? 0) + (rowHeights.at(-1) ?? 0) + margin;
  const query = options.query ? wrap(options.query).map(asText) : [];
  const width = Math.max(root.span, widthOf(query)) + 2 * margin;
  const height = planHeight + (query.length ? query.length * lineHeight + margin : 0);
  const shapes: string[] = [];
  place(root, margin + (width - 2 * margin - root.span) / 2, 0);
  const texts = writeLines(query, margin, planHeight);
  return [
    `<svg xmlns="http://www.w3.org/2000/svg" width="${round(width)}" height="${round(height)}"`,
    ` viewBox="0 0 ${round(width)} ${round(height)}" font-family="sans-serif" font-size="12">`,
    ...shapes,
    texts,
    "</svg>",
  ].join("");

  /** Puts a box and its inputs from the given left edge on; returns the box's middle. */
  function place(box: Box, left: number, depth: number): number {
    const middle = left + box.span / 2;
    const top = topOf(box, depth);
    const inputsWidth = spanOf(box.inputs);
    let inputLeft = middle - inputsWidth / 2;
    for (const input of box.inputs) {
      const inputMiddle = place(input, inputLeft, depth + 1);
      shapes.push(connection(middle, top, box, inputMiddle, topOf(input, depth + 1), input));
      inputLeft += input.span + space.x;
    }
    const x = middle - box.width / 2;
    const border = box.expensive ? colors.strong : colors.line;
    shapes.push(
      `<g${attributesOf(box.step)}><rect x="${round(x)}" y="${round(top)}" width="${round(box.width)}" height="${box.height}"`,
      ` rx="4" fill="${colors.box}" stroke="${border}"/>`,
      writeLines(box.lines, x + padding, top + padding),
      "</g>",
    );
    return middle;
  }

  function topOf(box: Box, depth: number): number {
    if (options.layout === "bottomUp") return tops[depth];
    return planHeight - tops[depth] - box.height;
  }

  function connection(x: number, top: number, box: Box, toX: number, toTop: number, to: Box) {
    const [start, end] = toTop > top ? [top + box.height, toTop] : [top, toTop + to.height];
    const half = (start + end) / 2;
    const path = `M${round(x)} ${round(start)}V${round(half)}H${round(toX)}V${round(end)}`;
    return `<path d="${path}" fill="none" stroke="${colors.line}"/>`;
  }

  function writeLines(lines: Line[], x: number, top: number): string {
    return lines
      .map(({ text, look }, index) => {
        const weight = look === "title" ? ' font-weight="bold"' : "";
        const color = look === "faint" ? colors.faint : colors.text;
        const y = top + index * lineHeight + lineHeight * 0.75;
        return `<text x="${round(x)}" y="${round(y)}" fill="${color}"${weight}>${escapeXml(text)}</text>`;
      })
      .join("");
  }
}

function measure(step: PlanStep, options: PictureOptions): Box {
  const inputs = step.inputs.map((input) => measure(input, options));
  const lines = linesOf(step, options);
  const width = widthOf(lines) + 2 * padding;
  const height = lines.length * lineHeight + 2 * padding;
  const span = Math.max(width, spanOf(inputs));
  return { step, lines, expensive: step.expensive ?? false, width, height, span, inputs };
}

function linesOf(step: PlanStep, { compact, showDescription }: PictureOptions): Line[] {
  const lines: Line[] = [{ text: step.title, look: "title" }];
  if (step.subject) lines.push(...wrap(step.subject).map(asText));
  if (compact) return lines;
  const figures = [
    step.rows === undefined ? "" : `about ${step.rows} ${step.rows === 1 ? "row" : "rows"}`,
    step.cost === undefined ? "" : `cost ${step.cost}`,
    step.found === undefined ? "" : `${step.found} found`,
    step.seconds === undefined ? "" : `${(step.seconds * 1000).toFixed(1)} ms`,
  ].filter(Boolean);
  if (figures.length) lines.push({ text: figures.join(", "), look: "faint" });
  if (!showDescription) return lines;
  return [
    ...lines,
    ...step.details.flatMap(wrap).map((text) => ({ text, look: "faint" as const })),
  ];
}

/** The page shows these as tooltips, and colours the boxes by their costs. */
function attributesOf(step: PlanStep): string {
  return Object.entries(planFields(step))
    .map(([name, value]) => ` data-${name}="${escapeXml(String(value))}"`)
    .join("");
}

function heightsByDepth(root: Box): number[] {
  const heights: number[] = [];
  for (let row = [root]; row.length > 0; row = row.flatMap((box) => box.inputs)) {
    heights.push(Math.max(...row.map((box) => box.height)));
  }
  return heights;
}

function spanOf(boxes: Box[]): number {
  return boxes.reduce((sum, box, index) => sum + box.span + (index ? space.x : 0), 0);
}

function widthOf(lines: Line[]): number {
  return Math.max(0, ...lines.map(({ text, look }) => lettersOf(text, look) * letterWidth));
}

/** Capitals and bold letters are wider. */
function lettersOf(text: string, look: Line["look"]): number {
  const capitals = text.match(/\p{Lu}/gu)?.length ?? 0;
  return (text.length + capitals * 0.3) * (look === "title" ? 1.1 : 1);
}

/** Cuts long texts at blanks where there are some. */
function wrap(text: string): string[] {
  return text
    .split(/\r?\n/)
    .flatMap(
      (line) =>
        line.match(new RegExp(`.{1,${longestLine}}(?:\\s+|$)|.{1,${longestLine}}`, "gu")) ?? [],
    )
    .map((line) => line.trimEnd());
}

const asText = (text: string): Line => ({ text, look: "text" });

const round = (value: number) => Math.round(value * 10) / 10;

const entities: Record<string, string> = { "&": "&amp;", "<": "&lt;", ">": "&gt;", '"': "&quot;" };

/** Control characters have no place in XML, not even escaped. */
function escapeXml(text: string): string {
  return text.replace(/[&<>"]/g, (character) => entities[character]).replace(/\p{Cc}/gu, " ");
}
