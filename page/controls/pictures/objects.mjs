// What the pictures show, each thing drawn once.
import { box, circle, dot, move } from "./shapes.mjs";

/**
 * The closing "z" brings the pen back to 2.5 3.5, the left end of the lid, so path data appended
 * to this string goes on from there.
 */
const discs = "M2.5 3.5c0-1.1 2.5-2 5.5-2s5.5.9 5.5 2-2.5 2-5.5 2-5.5-.9-5.5-2z";
const ring = (y) => `M2.5 ${y}c0 1.1 2.5 2 5.5 2s5.5-.9 5.5-2`;

/**
 * From the left end of the lid the path goes 9 down, around the bottom and 9 up again, in one
 * piece with the lid.
 */
export const cylinder = [`${discs}v9c0 1.1 2.5 2 5.5 2s5.5-.9 5.5-2v-9`, ring(8)];
/**
 * One closed string instead of a list, because `solid` puts it straight into a `d` attribute. The
 * front edge of the lid is missing here and comes from `cylinderLines`, which `solid` cuts out of
 * the filled body.
 */
export const cylinderOutline =
  "M2.5 3.5c0-1.1 2.5-2 5.5-2s5.5.9 5.5 2v9c0 1.1-2.5 2-5.5 2s-5.5-.9-5.5-2z";
export const cylinderLines = [ring(3.5), ring(8)];

/**
 * A filled band 1.2 thick. The three in `discStack` start 2.9 apart, which leaves 1.7 free between
 * them.
 */
const disc = (y) => `#M2 ${y}c0 1.4 2.7 2.3 6 2.3s6-.9 6-2.3v1.2c0 1.4-2.7 2.3-6 2.3s-6-.9-6-2.3z`;
export const discStack = [
  "#M2 3.3c0-1.3 2.7-2.3 6-2.3s6 1 6 2.3-2.7 2.3-6 2.3-6-1-6-2.3z",
  disc(5.3),
  disc(8.2),
  disc(11.1),
];

export const server = [
  box(1.5, 1.5, 13, 5),
  box(1.5, 9.5, 13, 5),
  dot(4, 4),
  dot(4, 12),
  "M8.5 4h3M8.5 12h3",
];

export const page =
  "M4.5 1.5h5l3 3v9a1 1 0 0 1-1 1h-7a1 1 0 0 1-1-1v-11a1 1 0 0 1 1-1zM9.5 1.5v3h3";
/**
 * Has to stay a single string, since `draw.mjs` also passes it to `solid` as an outline.
 */
export const folder =
  "M1.5 12.5v-9a1 1 0 0 1 1-1h3.5l1.5 2h6a1 1 0 0 1 1 1v7a1 1 0 0 1-1 1h-11a1 1 0 0 1-1-1z";
export const notebook = [box(3.5, 1.5, 10, 13), "M1.5 4.5h4M1.5 8h4M1.5 11.5h4M8.5 4.5h2.5"];
export const script = [page, "M5.5 7.5h4M5.5 9.5h5M5.5 11.5h3"];

export const frame = box(1.5, 2.5, 13, 11);
/**
 * Starts at 3 because the frame's top line, centred on 2.5 and 1 wide, ends there.
 */
const header = "#M1.5 3h13v3h-13z";
export const table = [frame, header, "M1.5 9.5h13M6.5 5.5v8"];
const pupil = (y) => dot(8, y, 1.8);
export const eye = [
  "M1.5 8.5c1.5-2.7 3.7-4 6.5-4s5 1.3 6.5 4c-1.5 2.7-3.7 4-6.5 4s-5-1.3-6.5-4z",
  pupil(8.5),
];
/**
 * The eye reaches from 4.5 to 12.5; moved down by 1.5 it starts at 6 and clears the bar, which
 * ends at 4.
 */
export const view = [`#${box(1, 1, 14, 3, 1)}`, move(eye, 0, 1.5)];

export const column = [
  "M5.5 2.5h5v12h-5z",
  "#M5 1h6v4H5z",
  "M1.5 5.5h2M1.5 11.5h2M12.5 5.5h2M12.5 11.5h2",
];
/**
 * The added body starts at 6 while the head ends at 5, so a gap of 1 keeps the two apart.
 */
export const columnNotNull = [...column, "#M5 6h6v9H5z"];
export const columns = [box(1.5, 1.5, 5, 13), box(9.5, 1.5, 5, 13), "#M1 2h6v3H1zM9 2h6v3H9z"];

/**
 * The connector arrives at 11.5, the middle of the filled box: 9 + 5 / 2.
 */
export const procedure = [box(1.5, 2.5, 6, 4), `#${box(8, 9, 7, 5)}`, "M4.5 6.5v5h3"];
export const fn = [
  "M10.5 2.2c-2-.8-3.1.1-3.4 2L5.9 11.6c-.3 1.9-1.4 2.8-3.4 2",
  "M4 6.5h6M10 9.5l4 4M14 9.5l-4 4",
];
export const books = [
  box(1.5, 2.5, 3, 11, 0.5),
  box(5.5, 2.5, 3, 11, 0.5),
  "M10 3.7l2.4-.7 2.5 9.8-2.4.7zM1.5 5.5h3M5.5 10.5h3",
];
export const clock = [circle(8, 8, 6.5), "M8 4.5V8.5l3 1.5"];
export const bolt = "#M9.8.8L3 9.2h4l-1.2 6L13 6.8H9z";
/**
 * The branches end at 3, 8 and 13, the centres of the three lower boxes.
 */
export const tree = [
  `#${box(6, 1.5, 4, 4, 0.8)}`,
  box(1.5, 10.5, 3, 3, 0.5),
  box(6.5, 10.5, 3, 3, 0.5),
  box(11.5, 10.5, 3, 3, 0.5),
  "M8 5.5v5M3 10V8h10v2",
];

const one = (x) => `M${x} 5v7`;
/**
 * The side on which `tip` lies decides where the foot opens: `foot(10.5, 15)` to the right,
 * `foot(5.5, 1)` to the left. Both meet the line of `links` at a height of 8.5.
 */
const foot = (x, tip) => `M${x} 8.5L${tip} 4.5M${x} 8.5L${tip} 12.5`;
export const links = {
  oneToOne: ["M.5 8.5h15", one(3.5), one(12.5)],
  oneToMany: ["M.5 8.5h15", one(3.5), foot(10.5, 15)],
  manyToOne: ["M.5 8.5h15", foot(5.5, 1), one(12.5)],
};

export const braces =
  "M6 2.5c-1.7 0-2.5.7-2.5 2v1.7c0 1-.5 1.8-1.5 1.8 1 0 1.5.8 1.5 1.8v1.7c0 1.3.8 2 2.5 2M10 2.5c1.7 0 2.5.7 2.5 2v1.7c0 1 .5 1.8 1.5 1.8-1 0-1.5.8-1.5 1.8v1.7c0 1.3-.8 2-2.5 2";

export const hexagonOutline = "M8 1.2l6 3.4v6.8l-6 3.4-6-3.4V4.6z";
export const shieldOutline =
  "M8 1.5c1.7 1.2 3.5 1.7 5.5 1.7v4.3c0 3.3-2 5.7-5.5 7-3.5-1.3-5.5-3.7-5.5-7V3.2c2 0 3.8-.5 5.5-1.7z";
export const towerOutline = "M3.5 14.5v-7l-1-1v-5h2v2h2v-2h3v2h2v-2h2v5l-1 1v7z";
export const cloudOutline = "M4.5 12.5a3 3 0 0 1-.4-6 4 4 0 0 1 7.7-.8 3.4 3.4 0 0 1 .2 6.8z";
export const person = [circle(8, 4.5, 3), "M2.5 14.5c0-3.3 2.2-5 5.5-5s5.5 1.7 5.5 5z"];
/**
 * The same figure as `person` in one string, so that it can be filled. A change to one belongs in
 * the other too.
 */
export const personOutline =
  "M8 1.5a3 3 0 1 1 0 6a3 3 0 1 1 0-6zM2.5 14.5c0-3.3 2.2-5 5.5-5s5.5 1.7 5.5 5z";
export const chipOutline = box(3.5, 3.5, 9, 9);
/**
 * Pins end at 3.5 and 12.5, the edges of `chipOutline`.
 */
export const pins =
  "M5.5 1v2.5M10.5 1v2.5M5.5 12.5V15M10.5 12.5V15M1 5.5h2.5M1 10.5h2.5M12.5 5.5H15M12.5 10.5H15";
export const lock = [box(3.5, 7.5, 9, 7), "M5.5 7.5V4.5a2.5 2.5 0 0 1 5 0v3", dot(8, 11)];
export const key = [circle(5, 8, 3.5), "M8.5 8h6v2.5M11.5 8v2"];
/** Eight teeth around a ring. */
const teeth = (x, y, r, width) =>
  `<circle cx="${x}" cy="${y}" r="${r}" stroke-width="${width}" stroke-linecap="butt" ` +
  `stroke-dasharray="${(Math.PI * r) / 8}" transform="rotate(-11 ${x} ${y})"/>`;
/**
 * The teeth are dashes on a circle of radius 6. Each dash is 6π / 8, about 2.36, and the gap is as
 * long, so 8 pairs fill the circumference of 12π. Flat line ends keep the gaps open, and a width
 * of 2 makes the teeth reach from 5 to 7, where they meet the inner circle.
 */
export const gear = [circle(8, 8, 4.7), teeth(8, 8, 6, 2), circle(8, 8, 1.8)];
export const magnifier = [circle(6.5, 6.5, 5), "M10.2 10.2l4.6 4.6"];
export const pencil =
  "M2.5 13.5l.8-3.3 8-8a1.2 1.2 0 0 1 1.7 0l.8.8a1.2 1.2 0 0 1 0 1.7l-8 8zM10 3.5l2.5 2.5";
export const play = "#M4 1.7v12.6L13.8 8z";
export const disk = [
  "M2.5 1.5h9l3 3v9a1 1 0 0 1-1 1h-11a1 1 0 0 1-1-1v-11a1 1 0 0 1 1-1z",
  "M4.5 1.5v4h6v-4M4.5 14.5v-5h7v5",
];
export const bucket = [
  "M2.5 4.5l1.5 9c.1.7 1.9 1.2 4 1.2s3.9-.5 4-1.2l1.5-9",
  "M2.5 4.5c0-1.4 2.5-2.5 5.5-2.5s5.5 1.1 5.5 2.5S11 7 8 7 2.5 5.9 2.5 4.5z",
];
/**
 * The door must stay last and start with "M6": `draw.mjs` splits the string there to get a house
 * without a door.
 */
export const house = "M1.5 8L8 2l6.5 6M3.5 6.5v7h9v-7M6.5 13.5v-4h3v4";
export const plug = ["M5.5 1.5v3M10.5 1.5v3", "M3.5 4.5h9v3a4.5 4.5 0 0 1-9 0zM8 12v3"];
export const screen = [box(1.5, 2.5, 13, 9), "M5.5 14.5h5M8 11.5v3"];
export const speech =
  "M2.5 2.5h11a1 1 0 0 1 1 1v7a1 1 0 0 1-1 1h-6l-3 3v-3h-2a1 1 0 0 1-1-1v-7a1 1 0 0 1 1-1z";
export const refresh = ["M13.5 8a5.5 5.5 0 1 1-1.7-4", "M12.5 1v3.5H9"];
export const undo = ["M5 3.5L2 6.5l3 3", "M2 6.5h7.5a4 4 0 0 1 0 8H6"];
export const pilcrow = "M9.5 2.5v11M12.5 2.5v11M14.5 2.5H6a3 3 0 0 0 0 6h3.5";
export const sqlLines = "M4 5.5h3M9 5.5h3M4 8h5M4 10.5h3";
export const router = [
  box(1.5, 9.5, 13, 4),
  dot(4, 11.5, 0.8),
  "M7.5 11.5h4M8 9.5v-3M5.5 5.5a3.5 3.5 0 0 1 5 0M3.5 3.5a6.4 6.4 0 0 1 9 0",
];

/** A connector that comes from above and leaves to the right. */
export const turn = "M8.5 0v5.5a3 3 0 0 0 3 3H16";

/** Marks on a grid of 7 by 7, for the corner of another picture. */
export const marks = {
  plus: "M3.5 .5v6M.5 3.5h6",
  minus: "M.5 3.5h6",
  check: "M.5 4l2 2 4-5",
  cross: "M1 1l5 5M6 1l-5 5",
  play: "#M1 0v7l5.7-3.5z",
  stop: "#M.5 .5h6v6h-6z",
  ring: circle(3.5, 3.5, 2.8),
  dot: dot(3.5, 3.5, 3),
  bolt: "#M4.5 0L.5 4H3l-.8 3L6.5 3H4z",
  up: "M3.5 6.5v-6M1 3l2.5-2.5L6 3",
  down: "M3.5 .5v6M1 4l2.5 2.5L6 4",
  right: "M.5 3.5h6M4 1l2.5 2.5L4 6",
  diagonal: "M.5 6.5l6-6M2.5 .5h4v4",
  caret: "M1.5 .5h4M1.5 6.5h4M3.5 .5v6",
  lines: "M.5 1h6M.5 3.5h6M.5 6h4",
  hexagon: "#M3.5 0L6.6 1.7v3.6L3.5 7 .4 5.3V1.7z",
  key: [circle(1.8, 3.5, 1.3), "M3.5 3.5h3v1.5"],
  cylinder: [
    "M1 1.5c0-.6 1.1-1 2.5-1s2.5.4 2.5 1-1.1 1-2.5 1-2.5-.4-2.5-1zv4c0 .6 1.1 1 2.5 1s2.5-.4 2.5-1v-4",
  ],
  page: "M1.5 .5h2.5l1.5 1.5v4.5h-4z",
  cloud: "#M1.8 6a1.7 1.7 0 0 1-.1-3.4 2.3 2.3 0 0 1 4.3.2A1.7 1.7 0 0 1 5.6 6z",
  gear: [circle(3.5, 3.5, 1.9), teeth(3.5, 3.5, 2.7, 1.4)],
  magnifier: [circle(2.8, 2.8, 2.2), "M4.5 4.5l2 2"],
  undo: "M2.5 .5L.5 2.5l2 2M.5 2.5h4a2 2 0 0 1 0 4H3",
  pencil: "M.5 6.5l.5-2L4.7 .8l1.5 1.5L2.5 6z",
  tree: "M.5 1h2M1.5 1v5h2M1.5 3.5h2M5 3.5h1.5M5 6h1.5",
};
