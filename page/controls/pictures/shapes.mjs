// The shapes that the pictures share, on a grid of 16 by 16. A shape is path data drawn as a line,
// path data after "#" drawn filled, SVG markup, or a list of these.

const round = (x, y, r) => `M${x - r} ${y}a${r} ${r} 0 1 0 ${2 * r} 0a${r} ${r} 0 1 0 ${-2 * r} 0z`;

export const circle = (x, y, r) => round(x, y, r);
export const dot = (x, y, r = 1) => `#${round(x, y, r)}`;

export const box = (x, y, width, height, r = 1) =>
  `M${x + r} ${y}h${width - 2 * r}a${r} ${r} 0 0 1 ${r} ${r}v${height - 2 * r}` +
  `a${r} ${r} 0 0 1 ${-r} ${r}h${2 * r - width}a${r} ${r} 0 0 1 ${-r} ${-r}` +
  `v${2 * r - height}a${r} ${r} 0 0 1 ${r} ${-r}z`;

export const markup = (shape) =>
  [shape]
    .flat(Infinity)
    .map((part) => {
      if (part.startsWith("<")) return part;
      if (part.startsWith("#"))
        return `<path d="${part.slice(1)}" fill="currentColor" stroke="none"/>`;
      return `<path d="${part}"/>`;
    })
    .join("");

export const move = (shape, x, y) => `<g transform="translate(${x} ${y})">${markup(shape)}</g>`;

let masks = 0;

/** The shape without the hole. */
export function cut(shape, hole) {
  const id = `m${++masks}`;
  const sheet = `<path d="M-8-8h32v32H-8z" fill="#fff" stroke="none"/>`;
  return (
    `<mask id="${id}" maskUnits="userSpaceOnUse" x="-8" y="-8" width="32" height="32">${sheet}` +
    `<g color="#000">${markup(hole)}</g></mask><g mask="url(#${id})">${markup(shape)}</g>`
  );
}

/** A base shape with a small one (on a grid of 7 by 7) at its lower right corner. */
export const corner = (shape, small) => [cut(shape, `#${box(8, 8, 9, 9, 1)}`), move(small, 9, 9)];

/** The group node of a kind: its shape with another sheet behind it. */
export const many = (shape) => [move(shape, -1, 1), "M5 .5h8.5a2 2 0 0 1 2 2V11"];

/** Something switched off. */
export const off = (shape) => [
  cut(shape, `<path d="M1 2.5l12.5 12.5" stroke-width="2.5"/>`),
  "M2 1.5l12.5 12.5",
];

/** The variant for the current item: filled, with its inner lines left free. */
export const solid = (outline, inner = []) =>
  cut(`<path d="${outline}" fill="currentColor"/>`, inner);

/** The strokes of each letter as corners, column and row, on a grid of 3 by 5. */
const letterStrokes = {
  B: ["00 10 21 12 23 14 04 00", "02 12"],
  D: ["00 10 21 23 14 04 00"],
  E: ["20 00 04 24", "02 12"],
  F: ["20 00 04", "02 12"],
  J: ["20 23 14 03"],
  L: ["00 04 24"],
  N: ["04 00 24 20"],
  O: ["00 20 24 04 00"],
  P: ["04 00 20 22 02"],
  S: ["20 00 02 22 24 04"],
  T: ["00 20", "10 14"],
  U: ["00 04 24 20"],
  Y: ["00 01 12 21 20", "12 14"],
};

/** Capitals, one apart, with their upper left corner at x, y. */
export const letters = (text, x, y, width = 3, height = 5) =>
  [...text].flatMap((letter, index) =>
    letterStrokes[letter].map((stroke) => {
      const corners = stroke.split(" ").map(([column, row]) => {
        const right = index * (width + 1) + (Number(column) * (width - 1)) / 2;
        const down = (Number(row) * (height - 1)) / 4;
        return `${x + right + 0.5} ${y + down + 0.5}`;
      });
      return `M${corners.join("L")}`;
    }),
  );
