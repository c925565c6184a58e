import type { MenuEntry } from "../../app/commands/command-menu";
import { offered } from "../../app/commands/commands";
import { CdmEntityType } from "../../app/entries/entity-types";
import { isDesktopHost } from "../../base";
import { Assets, IconGlyph } from "../../controls";
import type { CdmEntry, TreeCommands } from "../connections/tree/cdm-entry";
import type { MemberGroup } from "../connections/tree/schema-objects";
import { restMenus } from "./rest-menus";

/** An entry of a menu by the id of its command, which may come from any feature. */
export type MenuLine =
  "-" | readonly [title: string, id: string, icon?: string | IconGlyph] | SubMenuLines;

interface SubMenuLines {
  title: string;
  lines: readonly MenuLine[];
}

const copyName = ["Name", "vyr.copyNameToClipboard"] as const;
const sendName = ["Name", "vyr.copyNameToEditor"] as const;

const copyGroup: readonly MenuLine[] = [
  {
    title: "Copy to Clipboard",
    lines: [copyName, ["CREATE Statement", "vyr.copyCreateStatementToClipboard"]],
  },
  {
    title: "Send to SQL Editor",
    lines: [sendName, ["CREATE Statement", "vyr.copyCreateStatementToEditor"]],
  },
];

function routineCopyGroup(invocation: string): readonly MenuLine[] {
  const lines = (name: MenuLine, target: string): MenuLine[] => [
    name,
    [invocation, `vyr.copyRoutineInvocation${target}`],
    ["CREATE Statement", `vyr.copyCreateStatement${target}`],
    ["CREATE Statement With DELIMITERs", `vyr.copyCreateStatementWithDelimiters${target}`],
    [
      "DROP & CREATE Statement With DELIMITERs",
      `vyr.copyDropCreateStatementWithDelimiters${target}`,
    ],
  ];
  return [
    { title: "Copy to Clipboard", lines: lines(copyName, "ToClipboard") },
    { title: "Send to SQL Editor", lines: lines(sendName, "ToEditor") },
  ];
}

/** For REST services, which the desktop's trees don't show. */
const onlyInBrowser = (...lines: MenuLine[]): MenuLine[] => (isDesktopHost() ? [] : lines);

const addToRestService = () =>
  onlyInBrowser(["Add Database Object to REST Service...", "vyr.kalo.addDbObject"], "-");

function routineMenu(invocation: string): readonly MenuLine[] {
  return [
    ["Edit Stored Routine...", "vyr.editRoutine"],
    "-",
    ...routineCopyGroup(invocation),
    "-",
    ...addToRestService(),
    ["Drop Stored Routine ...", "vyr.dropDbEntity"],
  ];
}

const menus: Partial<Record<CdmEntityType, (entry: CdmEntry) => readonly MenuLine[]>> = {
  [CdmEntityType.ConnectionGroup]: () => [
    ["Add Subfolder", "vyr.addSubFolder"],
    "-",
    ["Edit Folder", "vyr.editFolder"],
    "-",
    ["Remove Folder", "vyr.removeFolder"],
  ],
  [CdmEntityType.Connection]: ({ state }) => [
    [
      "Start Ostra Cloud Migration Assistant",
      "vyr.startOstraCloudMigrationAssistant",
      IconGlyph.CloudUpload,
    ],
    ["Connect with New SQL Script", "vyr.openConnection:script", IconGlyph.CloudUpload],
    ["Connect with New Notebook", "vyr.openConnection:notebook", IconGlyph.CloudUpload],
    "-",
    ["Edit Connection…", "vyr.editConnection", Assets.misc.editIcon],
    ["Duplicate Connection…", "vyr.duplicateConnection", Assets.misc.cloneIcon],
    "-",
    ...onlyInBrowser(
      state.payload?.showSystemSchemas
        ? ["Hide Ostra System Schemas", "vyr.hideSystemSchemasOnConnection"]
        : ["Show Ostra System Schemas", "vyr.showSystemSchemasOnConnection"],
      "-",
    ),
    [
      "Open New Ostra Shell Console for this Connection",
      "vyr.newSessionUsingConnection",
      IconGlyph.Terminal,
    ],
    "-",
    ["Delete Connection…", "vyr.removeConnection"],
    ...onlyInBrowser(
      "-",
      ["Browse the Ostra REST Service Documentation", "vyr.kalo.docs"],
      ["Configure Instance for Ostra REST Service Support", "vyr.kalo.configureOstraRestService"],
    ),
  ],
  [CdmEntityType.Schema]: () => [
    ["Set As Current Database Schema", "setCurrentSchemaMenuItem"],
    ["New Schema Diagram", "vyr.newSchemaDiagram"],
    "-",
    {
      title: "Dump to Disk",
      lines: [
        ["Database Schema Dump", "vyr.dumpSchemaToDisk"],
        ["Database Schema Dump for Ostra Service", "vyr.dumpSchemaToDiskForVesk"],
      ],
    },
    "-",
    ...copyGroup,
    "-",
    ["Load Data to Vantor Cluster...", "vyr.vesk.loadToVantor"],
    "-",
    ...onlyInBrowser(["Add Schema to REST Service...", "vyr.kalo.addSchema"], "-"),
    ["Drop Schema...", "vyr.dropDbEntity"],
  ],
  [CdmEntityType.Table]: () => [
    ["Select Rows", "vyr.selectRows"],
    "-",
    ...copyGroup,
    "-",
    ...addToRestService(),
    ["Create a JSON Duality View...", "vyr.createJdv"],
    "-",
    ["Drop Table...", "vyr.dropDbEntity"],
  ],
  [CdmEntityType.Column]: () => [
    ["Select Rows", "vyr.selectRows"],
    {
      title: "Copy to Clipboard",
      lines: [
        copyName,
        ["Insert Statement", "clipboardInsertStatementMenuItem"],
        ["Update Statement", "clipboardUpdateStatementMenuItem"],
      ],
    },
    {
      title: "Send to SQL Editor",
      lines: [
        ["Name", "editorColumnNameMenuItem"],
        ["Insert Statement", "editorInsertStatementMenuItem"],
        ["Update Statement", "editorUpdateStatementMenuItem"],
      ],
    },
  ],
  [CdmEntityType.View]: () => [
    ["Select Rows", "vyr.selectRows"],
    "-",
    ...copyGroup,
    "-",
    ...addToRestService(),
    ["Drop View ...", "vyr.dropDbEntity"],
  ],
  [CdmEntityType.Jdv]: () => [
    ["Select Rows", "vyr.selectRows"],
    "-",
    ...copyGroup,
    "-",
    ["Edit JSON Duality View ...", "vyr.editJdv"],
    ["Drop JSON Duality View ...", "vyr.dropDbEntity"],
  ],
  [CdmEntityType.Event]: () => [...copyGroup, "-", ["Drop Event ...", "vyr.dropDbEntity"]],
  [CdmEntityType.StoredProcedure]: () => routineMenu("CALL Statement"),
  [CdmEntityType.StoredFunction]: () => routineMenu("Function Call"),
  [CdmEntityType.Library]: () => [
    ["Edit Library...", "vyr.editRoutine"],
    "-",
    ...copyGroup,
    "-",
    ["Drop Library ...", "vyr.dropDbEntity"],
  ],
  [CdmEntityType.Index]: () => copyGroup,
  [CdmEntityType.Trigger]: () => copyGroup,
  [CdmEntityType.ForeignKey]: () => copyGroup,
  ...restMenus,
  [CdmEntityType.SchemaGroup]: (entry) => groupMenus[(entry as MemberGroup).subType] ?? [],
};

const groupMenus: Partial<Record<CdmEntityType, readonly MenuLine[]>> = {
  [CdmEntityType.StoredProcedure]: [
    ["Create Stored Procedure...", "vyr.createProcedure"],
    "-",
    ["Create Stored JavaScript Procedure...", "vyr.createProcedureJs"],
  ],
  [CdmEntityType.StoredFunction]: [
    ["Create Stored Function...", "vyr.createFunction"],
    "-",
    ["Create Stored JavaScript Function...", "vyr.createFunctionJs"],
  ],
  [CdmEntityType.Library]: [
    ["Create JavaScript Library...", "vyr.createLibraryJs"],
    "-",
    ["Create JavaScript Library From...", "vyr.createLibraryFrom"],
  ],
};

/** The context menu of an entry of the connections' trees; empty when it has none. */
export function menuOf(entry: CdmEntry, commands: TreeCommands): readonly MenuEntry<CdmEntry>[] {
  return (menus[entry.type]?.(entry) ?? []).map((line) => menuEntry(line, commands));
}

function menuEntry(line: MenuLine, commands: TreeCommands): MenuEntry<CdmEntry> {
  if (line === "-") return line;
  if ("lines" in line) {
    return { title: line.title, entries: line.lines.map((each) => menuEntry(each, commands)) };
  }
  return offered(commands, ...line);
}
