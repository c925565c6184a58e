import type { SettingParameters, SettingValueType } from "./settings-registry";

/** Path, title and description of every category, parents first. */
export const settingCategories: [path: string, title: string, description: string][] = [
  ["general", "General", "Settings related to the general behavior of the application."],
  ["workers", "Background Workers", "Settings related to background workers"],
  [
    "theming",
    "Theme Settings",
    "Values used to theme the application. There is a dedicated editor to change these values.",
  ],
  ["editor", "Code Editor", "Settings related to all code editors."],
  ["editor.theming", "Theming", "Settings related to theming."],
  ["dbEditor", "DB Editor", "Settings related to a DB editor"],
  ["connectionBrowser", "Connection Browser", "Settings related to the connection overview page"],
  ["sql", "SQL Execution", "Settings related to how SQL queries are handled"],
  ["editor.reformatter", "SQL Reformatter", "Settings related to SQL code reformatting."],
  ["shellSession", "Shell Session", "Settings related to a shell session"],
];

export interface SettingRow {
  path: string;
  title: string;
  description: string;
  type: SettingValueType;
  /** What the settings page shows while nothing is stored. Readers pass defaults of their own. */
  default: unknown;
  advanced?: true;
  parameters?: SettingParameters;
}

export const settingRows: SettingRow[] = [
  {
    path: "general.autoLogoutTimeout",
    title: "Auto Logout Timeout",
    description:
      "The number of hours after which the user is automatically logged out. Set to 0 to disable auto logout.",
    type: "number",
    default: 12,
    parameters: { range: [0, 24] },
  },
  {
    path: "workers.minWorkerCount",
    title: "Minimum Background Worker Count",
    description: "The number of workers that are always available.",
    type: "number",
    default: 3,
  },
  {
    path: "workers.maxWorkerCount",
    title: "Maximum Background Worker Count",
    description: "The maximum number of workers that are active at the same time.",
    type: "number",
    default: 3,
    advanced: true,
  },
  {
    path: "workers.maxPendingTaskCount",
    title: "Maximum Number of Waiting Tasks",
    description:
      "Describes the highest number of waiting tasks for a free background worker. If this number is exceeded an error is thrown, indicating that the worker pool is overloaded and can no longer cope with incoming work.",
    type: "number",
    default: 100,
    advanced: true,
  },
  {
    path: "workers.removeIdleTime",
    title: "Delay to Remove Inactive Workers",
    description:
      "Specifies the number of seconds that pass until the oldest inactive worker is removed. Has no effect if the current number of active workers fall below the minimal worker count.",
    type: "number",
    default: 5,
    advanced: true,
  },
  {
    path: "theming.currentTheme",
    title: "Current Theme",
    description: "Select the active theme for the current profile.",
    type: "choice",
    default: "Auto",
  },
  {
    path: "theming.themes",
    title: "Registered Themes",
    description:
      "Theme can be selected or edited directly in User Settings JSON -> davenloft.colorCustomizations",
    type: "list",
    default: [],
    advanced: true,
  },
  {
    path: "editor.theming.decorationSet",
    title: "Decoration Set for Code Editor Gutters",
    description:
      "Select one of the sets for code-block decoration that results in mixed language code editors.",
    type: "choice",
    default: "standard",
    parameters: {
      choices: [
        ["Standard", "standard", "No special decoration for editor rows"],
        ["Solid Lines", "line", "Shows a solid marker for editor rows"],
        [
          "Hatched Lines",
          "alternative",
          "Uses a hatch pattern with different colors to separate editor content and result areas",
        ],
      ],
    },
  },
  {
    path: "editor.wordWrap",
    title: "Word Wrapping",
    description: "Determines how long lines should be wrapped automatically by the editor.",
    type: "choice",
    default: "off",
    parameters: {
      choices: [
        ["Off", "off", "Lines never wrap"],
        ["On", "on", "Lines wrap at the viewport width"],
        ["Word Wrap Column", "wordWrapColumn", 'Lines wrap at "Code Editor: Word Wrap Column"'],
        [
          "Bounded",
          "bounded",
          'Lines wrap at the minimum of viewport width or "Code Editor: Word Wrap Column"',
        ],
      ],
    },
  },
  {
    path: "editor.wordWrapColumn",
    title: "Word Wrap Column",
    description:
      "Controls the column of the editor to wrap long lines when Code Editor: Word Wrap is `wordWrapColumn` or `bounded`.",
    type: "number",
    default: 120,
  },
  {
    path: "editor.wideColumnsWidth",
    title: "Fixed Width for Wide Columns",
    description:
      "Fixed width (in pixels) applied to wide columns containing long unbroken text, preventing excessive stretching. Requires reopening the view to take effect.",
    type: "number",
    default: 800,
  },
  {
    path: "editor.showHidden",
    title: "Invisible Characters",
    description:
      "When set to true, normally invisible characters (like space or tabulator) are displayed too.",
    type: "boolean",
    default: false,
  },
  {
    path: "editor.showConnectionInfo",
    title: "Connection Information",
    description: "Shows the active workspace's user and service connection IDs in the status area.",
    type: "boolean",
    default: false,
  },
  {
    path: "editor.dbVersion",
    title: "Ostra DB Version",
    description:
      "The default version to be used for Ostra language support, if no version is available.",
    type: "string",
    default: "8.0.25",
  },
  {
    path: "editor.sqlMode",
    title: "Ostra SQL Mode",
    description:
      "The default SQL mode to be used for Ostra language support, if mode information is not available.",
    type: "string",
    default: "",
  },
  {
    path: "editor.stopOnErrors",
    title: "Stop on Errors",
    description:
      "If this option is set, execution of scripts will be stopped if an error occurs. Otherwise, the script execution continues with the next statement.",
    type: "boolean",
    default: false,
  },
  {
    path: "editor.showMinimap",
    title: "Show the Minimap",
    description:
      "Determines if code editors should show a minimap, instead of the plain scrollbar, for better navigation.",
    type: "boolean",
    default: true,
  },
  {
    path: "editor.editOnDoubleClick",
    title: "Start Editing on Double Click",
    description:
      "When set, a double click on a result cell starts editing the cell, otherwise editing a cell is only possible if the edit mode is activated.",
    type: "boolean",
    default: true,
  },
  {
    path: "editor.fixedWidthText",
    title: "Fixed Width Result Text",
    description: "When set, result grids use a fixed-width font.",
    type: "boolean",
    default: true,
  },
  {
    path: "dbEditor.startLanguage",
    title: "Start Language",
    description: "Select the initial language for new DB editors.",
    type: "choice",
    default: "sql",
    parameters: {
      choices: [
        ["JavaScript", "javascript", "Supported in all code editors"],
        ["TypeScript", "typescript", "Supported only in DB editors"],
        ["Python", "python", "Supported only in shell session editors"],
        ["SQL", "sql", "Supported in all code editors"],
      ],
    },
  },
  {
    path: "dbEditor.defaultEditor",
    title: "Default Editor",
    description: "Select the type of the first editor when opening a DB connection.",
    type: "choice",
    default: "script",
    parameters: {
      choices: [
        ["DB Notebook", "notebook", "A multi-language editor with embedded results"],
        ["Ostra Script", "script", "A single-language script editor (Ostra)"],
      ],
    },
  },
  {
    path: "dbEditor.connectionBadges",
    title: "Connection Tags",
    description: "Stores the connection tag definitions.",
    type: "object",
    default: {},
    advanced: true,
  },
  {
    path: "dbEditor.useMinimap",
    title: "Use the minimap if globally enabled",
    description:
      "Determines if notebooks in the DB editor show a minimap. Only has an effect when mini maps are globally enabled",
    type: "boolean",
    default: false,
  },
  {
    path: "dbEditor.upperCaseKeywords",
    title: "Use UPPER case keywords in code completion",
    description:
      "When set, keywords shown in code-completion popups appear in all uppercase letters and are inserted as such in the SQL code editors.",
    type: "boolean",
    default: true,
  },
  {
    path: "connectionBrowser.sortFoldersFirst",
    title: "Sort Folders First",
    description: "If set, folders are sorted before connections in the connection overview.",
    type: "boolean",
    default: true,
  },
  {
    path: "sql.limitRowCount",
    title: "Result Set Page Size",
    description:
      "Determines the size of one page in a result set, but has no effect if a top-level LIMIT clause is specified in the query. Set to 0 to disable auto adding a LIMIT clause and return all records as a single page. However, be cautious with large row counts (> 50000).",
    type: "number",
    default: 1000,
    parameters: { range: [0, 10000] },
  },
  {
    path: "sql.rowPacketSize",
    title: "Row Packet Size",
    description:
      "Determines the number of result records that are sent in a single response from the backend.",
    type: "number",
    default: 1000,
    advanced: true,
  },
  {
    path: "editor.reformatter.indentWidth",
    title: "Indent Width",
    description: "The number of spaces to use for each indentation level.",
    type: "number",
    default: 4,
    parameters: { range: [1, 16] },
  },
  {
    path: "editor.reformatter.keywordCase",
    title: "Keyword Case",
    description: "Select how SQL keywords are written when formatting.",
    type: "choice",
    default: "upper",
    parameters: {
      choices: [
        ["Uppercase", "upper", "Write SQL keywords in uppercase"],
        ["Lowercase", "lower", "Write SQL keywords in lowercase"],
        ["Preserve", "preserve", "Keep existing SQL keyword casing"],
      ],
    },
  },
  {
    path: "editor.reformatter.quoteIdentifiers",
    title: "Quote Identifiers",
    description: "Quote bare identifiers with backticks when formatting.",
    type: "boolean",
    default: false,
  },
  {
    path: "editor.reformatter.maxInlineLength",
    title: "Maximum Inline Length",
    description: "The inline length threshold before the formatter wraps expressions.",
    type: "number",
    default: 80,
    parameters: { range: [1, 1000] },
  },
  {
    path: "editor.reformatter.breakSelectItems",
    title: "Break SELECT Items",
    description: "Always place SELECT item lists on separate lines.",
    type: "boolean",
    default: false,
  },
  {
    path: "editor.reformatter.breakFunctionArgs",
    title: "Break Function Arguments",
    description: "Always place function arguments on separate lines.",
    type: "boolean",
    default: false,
  },
  {
    path: "editor.reformatter.tableOptionsPerLine",
    title: "Table Options Per Line",
    description: "Keep CREATE TABLE options on separate lines.",
    type: "boolean",
    default: false,
  },
  {
    path: "shellSession.startLanguage",
    title: "Start Language",
    description: "Select the initial language for a new shell session.",
    type: "choice",
    default: "javascript",
    parameters: {
      choices: [
        ["JavaScript", "javascript", "Supported in all code editors"],
        ["Python", "python", "Supported only in shell session editors"],
        ["SQL", "sql", "Supported in all code editors"],
      ],
    },
  },
];
