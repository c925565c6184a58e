// Draws the page's pictures into this folder:
//   node page/controls/pictures/draw.mjs
import { readdirSync, rmSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { crc32, deflateSync } from "node:zlib";
import * as o from "./objects.mjs";
import { box, circle, corner, dot, letters, many, markup, move, off, solid } from "./shapes.mjs";

/**
 * Each mark is drawn on a grid of 7 by 7, so `corner` can place it at 9, 9 and end at the canvas
 * edge, 16. Placed by `move` alone, a mark lies over the shape with no hole cut under it.
 */
const { marks } = o;

/**
 * Each key becomes a file name. `corner`, `off` and `solid` take a new mask id whenever they run,
 * so the ids follow the order of the entries: `schemaCurrent` gets m1, `schemaOstra` m2, and
 * `schemaOstraCurrent` m3 for its inner `solid` and m4 for its `corner`. A new entry that cuts a
 * hole therefore changes the text of later files with masks, though not their look. The ids must
 * differ because one file can hold two masks.
 */
const databaseObjects = {
  connectionOstra: o.server,
  connectionSqlite: [o.page, move(marks.cylinder, 4.5, 6)],
  schema: o.cylinder,
  schemaCurrent: solid(o.cylinderOutline, o.cylinderLines),
  schemaOstra: corner(o.cylinder, marks.ring),
  schemaOstraCurrent: corner(solid(o.cylinderOutline, o.cylinderLines), marks.ring),
  schemaSqlite: corner(o.cylinder, marks.page),
  schemaSqliteCurrent: corner(solid(o.cylinderOutline, o.cylinderLines), marks.page),
  schemas: many(o.cylinder),
  schemaTable: o.table,
  schemaTables: many(o.table),
  schemaTableColumn: o.column,
  schemaTableColumnNN: o.columnNotNull,
  schemaTableColumnPK: corner(o.column, marks.key),
  schemaTableColumns: o.columns,
  schemaProcedure: o.procedure,
  schemaProcedures: many(o.procedure),
  schemaProcedureJs: [move(o.procedure, 0, -1), letters("JS", 0, 10)],
  schemaFunction: o.fn,
  schemaFunctions: many(o.fn),
  schemaFunctionJs: corner(o.fn, letters("JS", 0, 1)),
  schemaLibrary: o.books,
  schemaLibraries: many(o.books),
  schemaEvent: o.clock,
  schemaEvents: many(o.clock),
  schemaTableTrigger: o.bolt,
  schemaTableTriggers: many(o.bolt),
  schemaView: o.view,
  schemaViews: many(o.view),
  schemaViewDuality: [o.braces, `#${box(5.5, 5, 5, 2, 0.5)}`, box(6, 5.5, 4, 5, 0.5)],
  jsonObject: [o.braces, dot(8, 6.5, 0.9), dot(8, 10, 0.9)],
  schemaTableIndex: o.tree,
  schemaTableIndexes: many(o.tree),
  schemaTableForeignKey: o.links.oneToMany,
  schemaTableForeignKeys: many(o.links.oneToMany),
  schemaTableForeignKey11: o.links.oneToOne,
  schemaTableForeignKeyN1: o.links.manyToOne,
  schemaTableForeignKey11TopToRight: [o.turn, "M5 3.5h7M12.5 5v7"],
  schemaTableForeignKey1NTopToRight: [o.turn, "M5 3.5h7M11.5 8.5L15.5 5M11.5 8.5l4 3.5"],
  schemaTableForeignKeyN1TopToRight: [o.turn, "M8.5 4.5L5 .5M8.5 4.5L12 .5M12.5 5v7"],
  database: o.discStack,
  databaseEngine: corner(o.cylinder, marks.gear),
  vectorDb: corner(o.cylinder, marks.diagonal),
  runNotebook: corner(o.notebook, marks.play),
  runScript: corner(o.script, marks.play),
};

/**
 * A filled box needs other numbers than a drawn one to look the same size. The line is 1 wide, so
 * a box of 5 at 9.5 covers 9 to 15, and its filled neighbour is a box of 6 at 9.
 */
const documents = {
  overviewPage: [
    box(1.5, 1.5, 5, 5),
    `#${box(9, 1, 6, 6)}`,
    box(1.5, 9.5, 5, 5),
    box(9.5, 9.5, 5, 5),
  ],
  terminal: [o.frame, "M4 6l2.5 2.5L4 11M8.5 11h3.5"],
  adminBackup: corner(o.cylinder, marks.down),
  adminDashboard: ["M2.3 13.5a6.5 6.5 0 1 1 11.4 0z", "M8 10.5l3-4", dot(8, 10.5, 1.2)],
  adminPerformanceDashboard: [o.frame, "M3.5 9h2l1.5-3.5 2 5.5 1.5-3h2"],
  adminServerStatus: corner(o.server, marks.check),
  clientConnections: [
    dot(8, 8, 2.2),
    circle(3, 3, 1.5),
    circle(13, 3, 1.5),
    circle(8, 13.5, 1.5),
    "M4.2 4.2l2.3 2.3M11.8 4.2L9.5 6.5M8 10v2",
  ],
  notebook: o.notebook,
};

/**
 * `kaloDbObjectProcedure` repeats just the box and the connector of `o.procedure`. The filled box
 * there, 8 to 15 across and 9 to 14 down, would fall wholly inside the hole that `corner` cuts
 * from 8 to 17.
 */
const restObjects = {
  kalo: [o.hexagonOutline, dot(8, 8, 2)],
  kaloSchema: corner(o.cylinder, marks.hexagon),
  kaloContentFile: corner(o.page, marks.hexagon),
  kaloContentSet: corner(o.folder, marks.hexagon),
  kaloDbObjectFunction: corner(o.fn, marks.hexagon),
  kaloDbObjectProcedure: corner([box(1.5, 2.5, 6, 4), "M4.5 6.5v5h3"], marks.hexagon),
  kaloDbObjectTable: corner(o.table, marks.hexagon),
  kaloDbObjectView: corner(o.view, marks.hexagon),
  kaloService: [o.hexagonOutline, "M5.5 6.5h5M5.5 9.5h5"],
  kaloServiceDefault: solid(o.hexagonOutline, "M5.5 6.5h5M5.5 9.5h5"),
  kaloAuthApp: [o.shieldOutline, "M5.5 7.5l2 2 3-4"],
  kaloAuthApps: many([o.shieldOutline, "M5.5 7.5l2 2 3-4"]),
};

/**
 * `solid` fills its outline and also keeps the line around it, so the tower's edge at 14.5 reaches
 * down to 15. The door of the current variant starts at 15 to cut through that edge. The chip's
 * pins stay outside `solid` because they are lines without an area. `nimbraProfileCurrent` has no
 * inner lines to leave free and so needs no mask.
 */
const cloudObjects = {
  nimbraBastion: [o.towerOutline, "M6.5 14.5v-3a1.5 1.5 0 0 1 3 0v3"],
  nimbraBastionCurrent: solid(o.towerOutline, "M6.5 15v-3.5a1.5 1.5 0 0 1 3 0V15"),
  nimbraCompute: [o.chipOutline, o.pins, box(6.5, 6.5, 3, 3, 0.5)],
  nimbraComputeCurrent: [solid(o.chipOutline, box(6.5, 6.5, 3, 3, 0.5)), o.pins],
  nimbraDbSystem: corner(o.cylinder, marks.cloud),
  nimbraDbSystemVtx: corner(o.cylinder, marks.bolt),
  nimbraLoadBalancer: [
    circle(3, 8, 1.5),
    "M4.5 8H14M12 6l2 2-2 2M4.5 7.5L10 2.5h4M12 .5l2 2-2 2M4.5 8.5L10 13.5h4M12 11.5l2 2-2 2",
  ],
  nimbraProfile: o.person,
  nimbraProfileCurrent: `<path d="${o.personOutline}" fill="currentColor"/>`,
};

/**
 * A mark 7 wide is centred across the canvas by an x of 4.5, as (16 - 7) / 2. In
 * `database-architecture` the added curves at 5.7 and 10.3 fall halfway between the cylinder's own
 * at 3.5, 8 and its bottom at 12.5.
 */
const architecture = {
  bucket: o.bucket,
  compute: [o.screen, "M4.5 5.5h4M4.5 8h2.5"],
  "database-architecture": [
    o.cylinder,
    "M2.5 5.7c0 1.1 2.5 2 5.5 2s5.5-.9 5.5-2M2.5 10.3c0 1.1 2.5 2 5.5 2s5.5-.9 5.5-2",
  ],
  encryption: corner(o.shieldOutline, marks.key),
  ostraDbSystem: [o.cloudOutline, move(marks.cylinder, 4.5, 5)],
  ostraVantor: [o.hexagonOutline, move(marks.bolt, 4.5, 4.5)],
  objectStorage: [o.cloudOutline, "M5.5 7.5l.5 3.5h4l.5-3.5zM5 7.5h6"],
  siteToSiteVPN: [
    box(0.5, 4.5, 4, 8, 0.5),
    box(11.5, 4.5, 4, 8, 0.5),
    "M4.5 8.5h1.5M10 8.5h1.5",
    `#${box(6, 7.5, 4, 3.5, 0.5)}`,
    "M7 7.5V6.5a1 1 0 0 1 2 0v1",
  ],
  user: [circle(8, 8, 6.5), circle(8, 6.5, 2), "M4 13c.5-2 2-3 4-3s3.5 1 4 3"],
};

/**
 * Two letters of 3 with a gap of 1 are 7 wide, so at 5, 8 they cover 5 to 12 across and 8 to 13
 * down, inside the page. A letter must have an entry in `letterStrokes`, otherwise building this
 * table throws.
 */
const files = {
  default: o.page,
  scriptJs: [o.page, letters("JS", 5, 8)],
  scriptOstra: [o.page, circle(8, 9.8, 2.5)],
  scriptPy: [o.page, letters("PY", 5, 8)],
  scriptSqlite: [o.page, "M5.5 7.5h5M5.5 9.5h3", dot(10, 11.5, 1.5)],
  scriptTs: [o.page, letters("TS", 5, 8)],
  folder: o.folder,
  folderCurrent: solid(o.folder, "M1.5 6.5h13"),
  newFolder: corner(o.folder, marks.plus),
  router: o.router,
  routers: many(o.router),
};

/**
 * Reserved words such as `in` and `debugger` may be keys without quotes; a hyphen needs them.
 * Markup written out by hand, as in `module-sql`, is for what path data cannot carry, here a
 * thicker line. It can hold `circle` directly because that returns plain path data without a "#".
 */
const misc = {
  "module-sql": [
    `<path d="${circle(8, 8, 6.5)}" stroke-width="2"/>`,
    "#M5 6.2h6v1.2H5zM5 8.7h4v1.2H5z",
  ],
  docs: [
    "M8 4.5C6.5 3 4.5 2.5 1.5 2.5v10c3 0 5 .5 6.5 2 1.5-1.5 3.5-2 6.5-2v-10c-3 0-5 .5-6.5 2zM8 4.5v10",
  ],
  close: "M4 4l8 8M12 4l-8 8",
  close2: "M2.5 2.5l11 11M13.5 2.5l-11 11",
  newNotebook: corner(o.notebook, marks.plus),
  newScript: corner(o.script, marks.plus),
  script: o.script,
  scripting: ["M5 4L1.5 8 5 12M11 4l3.5 4-3.5 4M9.5 2.5l-3 11"],
  add: ["M7.5 2.5v10M2.5 7.5h10"],
  allowSorting: ["M4.5 13.5v-11M2 5l2.5-2.5L7 5M11.5 2.5v11M9 11l2.5 2.5L14 11"],
  arrow: "M1.5 7.5h13M10 3L14.5 7.5 10 12",
  checkAll: [box(4.5, 1.5, 10, 10), "M7 6.5l2 2 3.5-4M1.5 5v8.5a1 1 0 0 0 1 1H11"],
  checkNone: [box(4.5, 1.5, 10, 10), "M1.5 5v8.5a1 1 0 0 0 1 1H11"],
  "chevron-right": "M6 3.5L10.5 8 6 12.5",
  clone: [box(5.5, 5.5, 9, 9), "M3 10.5h-.5a1 1 0 0 1-1-1v-7a1 1 0 0 1 1-1h7a1 1 0 0 1 1 1V3"],
  connected: o.plug,
  disconnected: off(o.plug),
  debugger: [
    "M5 6.5a3 3 0 0 1 6 0v4a3 3 0 0 1-6 0zM8 7v6M5 8.5H1.5M11 8.5h3.5M5.2 5.5L2.5 3.5M10.8 5.5l2.7-2M5.2 11.5l-2.7 2M10.8 11.5l2.7 2",
  ],
  edit: o.pencil,
  "editor-side-line": "M8 0c0 2.5 3 1.5 3 4s-3 1.5-3 4 3 1.5 3 4-3 1.5-3 4",
  "editor-side-line-straight": "M8.5 0v16",
  ensurePrivileges: corner(o.person, marks.check),
  in: ["M7.5 1.5v8M4 6l3.5 3.5L11 6M2.5 13.5h10"],
  out: ["M7.5 9.5v-8M4 5l3.5-3.5L11 5M2.5 13.5h10"],
  inOut: ["M5 1.5v8M2.5 7L5 9.5 7.5 7M11 9.5v-8M8.5 4L11 1.5 13.5 4M2.5 13.5h11"],
  isKey: o.key,
  "no-preview": off(o.screen),
  noCheck: off([circle(8, 8, 6.5), "M5 8l2 2 4-4"]),
  noFilter: off("M1.5 2.5h13l-5 6v5l-3-1.5V8.5z"),
  noUpdate: off(o.pencil),
  parameters: [
    "M1.5 4.5h7M12.5 4.5h2M1.5 11.5h2M7.5 11.5h7",
    circle(10.5, 4.5, 2),
    circle(5.5, 11.5, 2),
  ],
  password: [box(0.5, 4.5, 15, 7), dot(4, 8, 1.2), dot(8, 8, 1.2), dot(12, 8, 1.2)],
  plus: [circle(8, 8, 6.5), "M8 5v6M5 8h6"],
  refresh: o.refresh,
  remove: ["M2.5 4.5h11M6 4.5v-2h4v2M4 4.5l.7 10h6.6l.7-10M6.7 7v5M9.3 7v5"],
  rowOwnership: [
    "M1.5 3.5h13M1.5 12.5h4",
    `#${box(1, 6, 7, 3, 0.5)}`,
    move(
      ["M3.5.3a1.7 1.7 0 1 1 0 3.4 1.7 1.7 0 1 1 0-3.4z", "M0 7.5c0-2 1.3-2.8 3.5-2.8S7 5.5 7 7.5"],
      8.5,
      7,
    ),
  ],
  settings: o.gear,
  shellTask: corner([o.frame, "M4 6l2.5 2.5L4 11"], marks.gear),
  unnest: [box(1.5, 1.5, 13, 13), box(4.5, 7.5, 4, 4, 0.5), "M8.5 7.5l3.5-3.5M9 3.5h3.5V7"],
};

/**
 * `toggle` is called here before its place in the file, which works because function declarations
 * are hoisted. As a `const` arrow function it would throw at this point. Each call is spread into
 * two entries, so `toolbar-sql_preview` makes three files: active, inactive and the plain one with
 * a magnifier.
 */
const toolbar = {
  ...toggle("toolbar-auto_commit", [o.refresh, "M5.5 8l2 2 3-3.5"]),
  ...toggle("toolbar-background-threads", [
    "M2.5 1.5c4 2.5-3 4.5 1 7s-1 4 0 6M7.5 1.5c4 2.5-3 4.5 1 7s-1 4 0 6M12.5 1.5c4 2.5-3 4.5 1 7s-1 4 0 6",
  ]),
  "toolbar-close": "M3.5 3.5l9 9M12.5 3.5l-9 9",
  "toolbar-commit": corner(o.cylinder, marks.check),
  "toolbar-rollback": corner(o.cylinder, marks.undo),
  "toolbar-edit": [
    "M13.5 9v4.5a1 1 0 0 1-1 1h-10a1 1 0 0 1-1-1v-10a1 1 0 0 1 1-1H7",
    "M6 10.5l.6-2.6 6.2-6.2a1 1 0 0 1 1.4 0l.6.6a1 1 0 0 1 0 1.4L8.6 9.9z",
  ],
  "toolbar-execute": o.play,
  "toolbar-execute_and_new_cmd": corner(o.play, marks.plus),
  "toolbar-execute_caret": corner(o.play, marks.caret),
  "toolbar-execute_caret_vantor": [corner(o.play, marks.caret), move(marks.bolt, 9, 0)],
  "toolbar-execute_explain": corner(o.play, marks.magnifier),
  "toolbar-execute_vantor": corner(o.play, marks.bolt),
  "toolbar-execute_print_text": corner(o.play, marks.lines),
  "toolbar-expand": "M9.5 1.5h5v5M14 2L9.5 6.5M6.5 14.5h-5v-5M2 14l4.5-4.5",
  export: ["M8 10V1.5M4.5 5L8 1.5 11.5 5", "M1.5 9.5v4a1 1 0 0 0 1 1h11a1 1 0 0 0 1-1v-4"],
  import: ["M8 1.5V10M4.5 6.5L8 10l3.5-3.5", "M1.5 9.5v4a1 1 0 0 0 1 1h11a1 1 0 0 0 1-1v-4"],
  "toolbar-format": "M1.5 2.5h9M4.5 5.5h10M4.5 8.5h7M4.5 11.5h8M1.5 14.5h6",
  "toolbar-format_caret": corner(
    "M1.5 2.5h9M4.5 5.5h10M4.5 8.5h7M4.5 11.5h8M1.5 14.5h6",
    marks.caret,
  ),
  "toolbar-grid": [o.frame, "M1.5 6.5h13M1.5 10h13M6 2.5v11M10.5 2.5v11"],
  ...toggle("toolbar-info", [circle(8, 8, 6.5), "M8 7.5v4", dot(8, 5, 0.9)]),
  "toolbar-kill_connection": corner(o.plug, marks.cross),
  "toolbar-kill_query": corner(o.script, marks.cross),
  "toolbar-load-editor": corner(o.notebook, marks.up),
  "toolbar-load": [o.folder, "M8 12V7M6 9l2-2 2 2"],
  "toolbar-load-script": corner(o.script, marks.up),
  "toolbar-maximize": [box(1.5, 1.5, 13, 13), "#M1.5 2h13v3h-13z"],
  "toolbar-normalize": [
    box(1.5, 5.5, 9, 9),
    "#M1.5 6h9v2.5h-9z",
    "M5.5 3v-.5a1 1 0 0 1 1-1h7a1 1 0 0 1 1 1v7a1 1 0 0 1-1 1H13",
  ],
  "toolbar-menu": "M1.5 3.5h13M1.5 8h13M1.5 12.5h13",
  "toolbar-new-file-selector": [corner(o.page, marks.plus), "M.5 6l1.5 2L3.5 6"],
  "toolbar-new-file": corner(o.page, marks.plus),
  "toolbar-new-shell-console": corner([o.frame, "M4 6l2.5 2.5L4 11"], marks.plus),
  "toolbar-page_next": ["M5.5 3L10.5 8 5.5 13M13.5 3v10"],
  "toolbar-page_previous": ["M10.5 3L5.5 8l5 5M2.5 3v10"],
  "toolbar-preview": corner(o.page, marks.magnifier),
  "toolbar-refresh": [
    "M14 6.5a6.2 6.2 0 0 0-11.5-1.5M2 9.5a6.2 6.2 0 0 0 11.5 1.5M2.5 1.5V5H6M13.5 14.5V11H10",
  ],
  "toolbar-save-editor": corner(o.notebook, marks.down),
  "toolbar-save": o.disk,
  "toolbar-save-script": corner(o.script, marks.down),
  "toolbar-search": o.magnifier,
  ...toggle("toolbar-show-details", [o.frame, "M9.5 2.5v11M11.5 5.5h1M11.5 8h1M11.5 10.5h1"]),
  "toolbar-show_ctrl_cars-active": o.pilcrow,
  "toolbar-show_ctrl_chars-inactive": off(o.pilcrow),
  ...toggle("toolbar-show_hidden", o.eye),
  ...toggle("toolbar-sleeping_conns", [
    "M13.5 9.5A6 6 0 1 1 6.5 2.5a5 5 0 0 0 7 7z",
    "M10.5 1.5h4L10.5 6h4",
  ]),
  ...toggle("toolbar-sql_preview", [o.frame, o.sqlLines]),
  "toolbar-sql_preview": corner([o.frame, o.sqlLines], marks.magnifier),
  "toolbar-stop_execution": `#${box(3, 3, 10, 10)}`,
  ...toggle("toolbar-stop_on_error", [
    "M5.3 1.5h5.4l3.8 3.8v5.4l-3.8 3.8H5.3L1.5 10.7V5.3z",
    "M8 4.5v4",
    dot(8, 11, 0.9),
  ]),
  ...toggle(
    "toolbar-word_wrap",
    "M1.5 3.5h13M1.5 7.5h10.5a2.5 2.5 0 0 1 0 5H8M10 10.5l-2 2 2 2M1.5 11.5h3",
  ),
  "toolbar-history-back": [circle(8, 8, 6.5), "M11 8H5M7.5 5.5L5 8l2.5 2.5"],
  "toolbar-history-forward": [circle(8, 8, 6.5), "M5 8h6M8.5 5.5L11 8l-2.5 2.5"],
};

/**
 * The plus inside `toolbar-tool-magnifier` crosses at 6.5, 6.5, the centre of the lens in
 * `o.magnifier`, and has to move along with it.
 */
const designer = {
  "toolbar-tool-pointer": "M3.5 1.5v11.5l3-2.8 2 4.3 2-1-2-4.2h4z",
  "toolbar-tool-hand":
    "M5 8V3.5a1 1 0 0 1 2 0V7M7 7V2.5a1 1 0 0 1 2 0V7M9 7V3.5a1 1 0 0 1 2 0V8M11 8V5.5a1 1 0 0 1 2 0v5c0 2.5-1.5 4-4 4-2 0-3-.7-4-2.5L2.8 9.3c-.5-1 .7-1.7 1.4-.9L5 9.5V8",
  "toolbar-tool-magnifier": [o.magnifier, "M4.5 6.5h4M6.5 4.5v4"],
  "toolbar-view-reset": ["M1.5 5v-3.5H5M11 1.5h3.5V5M14.5 11v3.5H11M5 14.5H1.5V11", dot(8, 8, 2)],
  "toolbar-view-grid": "M1.5 5.5h13M1.5 10.5h13M5.5 1.5v13M10.5 1.5v13",
  "toolbar-view-ruler": [box(0.5, 5.5, 15, 6), "M3.5 5.5v2.5M6.5 5.5v3.5M9.5 5.5v2.5M12.5 5.5v3.5"],
  "toolbar-view-lock": o.lock,
};

/**
 * Splitting `o.house` at "M6" keeps the roof and walls and drops the door, whose part of the path
 * starts with "M6.5", so the waves have room. The windows drawn with `v.01` are lines of almost no
 * length, which the round line ends turn into dots 1 wide.
 */
const navigator = {
  chatOptions: [o.speech, "M4.5 5.5h7M4.5 8h4"],
  dataLake: [
    "M1.5 8.5c1.1 0 1.1 1 2.2 1s1.1-1 2.2-1 1.1 1 2.2 1 1.1-1 2.2-1 1.1 1 2.2 1 1-1 2-1M1.5 12.5c1.1 0 1.1 1 2.2 1s1.1-1 2.2-1 1.1 1 2.2 1 1.1-1 2.2-1 1.1 1 2.2 1 1-1 2-1",
    move(marks.cylinder, 4.5, 0),
  ],
  tarnpoolNavigator: [circle(8, 8, 6.5), "#M10.8 5.2L9 9l-3.8 1.8L7 7z"],
  tarnpoolHouse: o.house,
  tarnpoolNavigatorTarnpool: [
    o.house.split("M6")[0],
    "M5 11c.8 0 .8-.8 1.5-.8s.7.8 1.5.8.8-.8 1.5-.8.7.8 1.5.8",
  ],
  tarnpoolNavigatorObjectStorage: [o.bucket, "M5.5 10h5"],
  tarnpoolNavigatorOnPremise: [
    "M2.5 14.5v-13h7v13M9.5 6.5h4v8M1 14.5h14M5 4.5h2M5 7.5h2M5 10.5h2M11.5 9v.01M11.5 11.5v.01",
  ],
  workflowSeparator: "M5 0l6 8-6 8",
};

/**
 * The links between the circles stop at their edges: the lower one runs from 3.5 + 2 = 5.5 to 12.5
 * - 2 = 10.5. A changed radius needs changed links.
 */
const modules = {
  "module-shell": [
    `<path d="M2.5 3l5 5-5 5" stroke-width="2"/>`,
    `<path d="M8.5 13.5h5.5" stroke-width="2"/>`,
  ],
  "module-cluster": [
    circle(8, 3.5, 2),
    circle(3.5, 12, 2),
    circle(12.5, 12, 2),
    "M7 5.5l-2.5 4.5M9 5.5l2.5 4.5M5.5 12h5",
  ],
};

/**
 * The small shape given to `corner` may be a list, as long as it keeps to the grid of 7 by 7.
 * These two circles touch at a height of 3.5.
 */
const olderTools = {
  "older-davenloft": corner(o.cylinder, [circle(3.5, 2, 1.5), circle(3.5, 5, 1.5)]),
  "older-shell-extension": [box(1.5, 2.5, 13, 11), "M4.5 6l2.5 2.5L4.5 11M9 11h2.5"],
};

/**
 * The five dots of `data-geometry` sit on the corners of its outline, which is written in relative
 * steps: 2.5 12.5, then 2 right and 8 up gives 4.5 4.5, and so on. Changing one step moves every
 * later corner away from its dot.
 */
const cellMarkers = {
  "data-geometry": [
    "M2.5 12.5l2-8 7-2 2 6.5-5 4.5z",
    dot(2.5, 12.5, 1.3),
    dot(4.5, 4.5, 1.3),
    dot(11.5, 2.5, 1.3),
    dot(13.5, 9, 1.3),
    dot(8.5, 13.5, 1.3),
  ],
  "data-vector": ["M4.5 2.5h-2v11h2M11.5 2.5h2v11h-2M5.5 10.5l5-5M7 5.5h3.5V9"],
  "data-json": [o.braces, "M6.5 8h.01M9.5 8h.01"],
};

/** Values that are told by a word, in the height of a line of text. */
const pill = (text) => [
  `<path d="${box(0.5, 0.5, 29, 10, 3)}" opacity="0.5"/>`,
  letters(text, Math.floor((31 - 5 * text.length) / 2), 2, 4, 7),
];

/**
 * These stay out of `pictures` because they need a canvas of 30 by 11. A letter takes 4 and a gap
 * of 1, so "NULL" is 19 wide and starts at floor((31 - 20) / 2) = 5, ending at 24. The 31 makes up
 * for the gap that the last letter does not have.
 */
const wordMarkers = {
  "data-null": pill("NULL"),
  "data-default": pill("DEF"),
  "data-blob": pill("BLOB"),
};

/**
 * The slash of `unavailable` ends at the ring and cuts nothing out, unlike the one that `off`
 * draws across the whole picture.
 */
const migration = {
  "database-cloud-instance": [o.cloudOutline, "M8 12.5v2M5 14.5h6"],
  "database-instance": [o.cylinder, dot(8, 12, 1)],
  "info-big": [circle(8, 8, 7), "#M7.3 7h1.4v5H7.3z", dot(8, 4.8, 1)],
  "info-network": [circle(8, 8, 6.5), "M1.5 8h13M8 1.5c-4 4-4 9 0 13M8 1.5c4 4 4 9 0 13"],
  unavailable: [circle(8, 8, 6.5), "M3.5 3.5l9 9"],
  "warning-big": ["M8 1.5l7 13H1z", "#M7.3 6h1.4v4.5H7.3z", dot(8, 12.3, 0.9)],
};

/** Marks of state at the lower right of an icon. Each comes with the shape cut out for it. */
const colors = {
  blue: "#3b8eea",
  green: "#2ea55c",
  grey: "#8b929c",
  orange: "#e08600",
  red: "#e5484d",
};
/**
 * Shapes are painted in `currentColor`, so the color of a group decides how they look. The sign
 * comes second to lie on top of the disc, which covers 8 to 16 both ways.
 */
const badge = (color, sign) =>
  `<g color="${color}">${markup(dot(12, 12, 4))}</g><g color="#fff">${markup(sign)}</g>`;
const statusDot = (color) => `<g color="${color}">${markup(dot(12.5, 12.5, 2.5))}</g>`;
/**
 * One wider in radius than the disc of `badge`, so a free ring of 1 separates the badge from the
 * icon. Both must keep the same centre.
 */
const badgeMask = dot(12, 12, 5);

/**
 * Entries ending in `Mask` hold the area to clear in the icon below, not something to show.
 * `statusDotMask` keeps the same distance of 1 as the badges, with a radius of 3.5 around a dot of
 * 2.5.
 */
const overlays = {
  disabled: badge(colors.grey, "M9.5 12h5"),
  disabledMask: badgeMask,
  error: badge(colors.red, "M10.5 10.5l3 3M13.5 10.5l-3 3"),
  errorMask: badgeMask,
  inDevelopment: badge(colors.orange, "M10 13.5l.3-1.5 2.5-2.5 1.2 1.2-2.5 2.5z"),
  inDevelopmentMask: badgeMask,
  link: badge(colors.blue, "M10.5 13.5l3-3M11 10.5h2.5V13"),
  linkMask: badgeMask,
  live: badge(colors.green, "#M11 9.8v4.4l3.3-2.2z"),
  liveMask: badgeMask,
  lock: badge(colors.grey, ["#M10 11.7h4v2.5h-4z", "M11 11.5v-.7a1 1 0 0 1 2 0v.7"]),
  lockMask: badgeMask,
  updateAvailable: badge(colors.blue, "M12 14.2V10M10.3 11.5L12 9.8l1.7 1.7"),
  updateAvailableMask: badgeMask,
  private: `<g color="${colors.grey}">${markup([dot(12.5, 12.5, 2.5)])}</g><g color="#fff">${markup("M11.2 12.5h2.6")}</g>`,
  statusDotBlue: statusDot(colors.blue),
  statusDotGreen: statusDot(colors.green),
  statusDotOrange: statusDot(colors.orange),
  statusDotRed: statusDot(colors.red),
  statusDotMask: dot(12.5, 12.5, 3.5),
};

/** A toggle's picture while it is on and while it is off. */
function toggle(name, shape) {
  // Both entries come from one shape, so the two states cannot drift apart. The result is meant to
  // be spread into a table.
  return { [`${name}-active`]: shape, [`${name}-inactive`]: off(shape) };
}

/**
 * Names must be unique across these tables, since a later one silently replaces an earlier one and
 * a single file is written for both.
 */
const pictures = {
  ...databaseObjects,
  ...documents,
  ...restObjects,
  ...cloudObjects,
  ...architecture,
  ...files,
  ...misc,
  ...overlays,
  ...toolbar,
  ...designer,
  ...navigator,
  ...modules,
  ...cellMarkers,
  ...migration,
  ...olderTools,
};

// Masks use only the shape. The grey is for style sheets that show a picture as it is.
const svg = (content, width = 16, height = 16) =>
  `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}" ` +
  `viewBox="0 0 ${width} ${height}" color="#8b929c" fill="none" stroke="currentColor" ` +
  `stroke-linecap="round" stroke-linejoin="round">${content}</svg>\n`;

/**
 * Paths start from this module's folder, so the script may be run from anywhere.
 */
const write = (file, content) => writeFileSync(join(import.meta.dirname, file), content);

// Clearing first removes pictures whose entries are gone. It takes every SVG and PNG directly in
// this folder, so one made by hand would not survive. The tables are already built by now, and an
// error while building them leaves the old files in place.
for (const file of readdirSync(import.meta.dirname)) {
  if (/\.(svg|png)$/.test(file)) rmSync(join(import.meta.dirname, file));
}
// A misspelt name from `objects.mjs` used directly as an entry is undefined and throws here in
// `markup`, after the old files have been removed. Inside `corner` or `move` it throws earlier,
// while the tables are built.
for (const [name, shape] of Object.entries(pictures)) write(`${name}.svg`, svg(markup(shape)));
for (const [name, shape] of Object.entries(wordMarkers)) {
  // The size also sets the `viewBox`, so one unit stays one pixel.
  write(`${name}.svg`, svg(markup(shape), 30, 11));
}
write("squiggle.svg", svg(`<path d="M0 2.5l1.5-2 3 2 1.5-2" color="${colors.red}"/>`, 6, 3));
write("app-icon.svg", svg(appIcon(), 128, 128));
// The same grey as `colors.grey`, given as bytes because a PNG cannot follow `currentColor`.
write("workflowTopLine.png", png(64, 2, [0x8b, 0x92, 0x9c]));

function appIcon() {
  // The side is 13 high and its front hangs 20 lower than its ends. With y at 54 it ends at 67 on
  // the sides, 7 above the next disc at 74.
  const disc = (y) => `M26 ${y}c0 12 17 20 38 20s38-8 38-20v13c0 12-17 20-38 20s-38-8-38-20z`;
  // Later elements cover earlier ones, so the order goes from the background up to the ring. The
  // surrounding `svg` sets a line for everything, which is why the filled parts switch it off; the
  // last ellipse keeps its line and no fill, and so becomes a ring.
  return (
    '<linearGradient id="sea" x1="0" y1="0" x2="1" y2="1"><stop stop-color="#1d7f9e"/>' +
    '<stop offset="1" stop-color="#123a5c"/></linearGradient>' +
    '<rect x="4" y="4" width="120" height="120" rx="28" fill="url(#sea)" stroke="none"/>' +
    `<path fill="#fff" fill-opacity=".55" stroke="none" d="${disc(74)}"/>` +
    `<path fill="#fff" fill-opacity=".8" stroke="none" d="${disc(54)}"/>` +
    '<ellipse cx="64" cy="42" rx="38" ry="19" fill="#fff" stroke="none"/>' +
    '<ellipse cx="64" cy="42" rx="15" ry="7.5" stroke="#e08600" stroke-width="6"/>'
  );
}

/** A picture of one colour. */
function png(width, height, color) {
  // A PNG chunk is length, type, data and checksum. The length counts the data alone, while the
  // checksum covers type and data, so `IEND` has length 0 but still a checksum over its type.
  const chunk = (type, data) => {
    const body = Buffer.concat([Buffer.from(type), data]);
    const length = Buffer.alloc(4);
    length.writeUInt32BE(data.length);
    const check = Buffer.alloc(4);
    check.writeUInt32BE(crc32(body));
    return Buffer.concat([length, body, check]);
  };
  // The last three bytes stay 0 from `alloc`: standard compression, standard filtering, no
  // interlacing.
  const header = Buffer.alloc(13);
  header.writeUInt32BE(width, 0);
  header.writeUInt32BE(height, 4);
  header.set([8, 2], 8); // 8 bits each of red, green and blue
  // Every row begins with a filter byte, 0 for none. A row of 64 pixels is 1 + 64 * 3 = 193 bytes.
  const line = Buffer.from([0, ...Array(width).fill(color).flat()]);
  // The signature and this order of chunks are required by the format. `deflateSync` writes the
  // zlib wrapper that `IDAT` needs; raw deflate data would not be readable.
  return Buffer.concat([
    Buffer.from([0x89, 0x50, 0x4e, 0x47, 0x0d, 0x0a, 0x1a, 0x0a]),
    chunk("IHDR", header),
    chunk("IDAT", deflateSync(Buffer.concat(Array(height).fill(line)))),
    chunk("IEND", Buffer.alloc(0)),
  ]);
}
