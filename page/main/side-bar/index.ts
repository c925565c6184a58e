/** The trees beside the documents, and what their menus can do. */

import { IconGlyph } from "../../controls";
import { readNames } from "../documents/page-work";
import type { Feature } from "../feature";
import { AdministrationSection } from "./administration-section";
import { catalogueCommands } from "./commands/catalogue";
import { copyCommands } from "./commands/copying";
import { objectCommands } from "./commands/objects";
import { ConnectionsSection, FullConnectionsSection } from "./connections-section";
import { OpenEditorsSection } from "./open-editors-section";
import { SchemasSection } from "./schemas-section";

export const sideBar: Feature = {
  sections: [
    {
      id: "documentSection",
      caption: "OPEN EDITORS",
      modes: ["classic"],
      minSize: 70,
      maxSize: 400,
      catalogueActions: [["Add new console", "addConsole", IconGlyph.NewFile]],
      content: OpenEditorsSection,
    },
    {
      id: "connectionSection",
      caption: "DATABASE CONNECTIONS",
      modes: ["classic"],
      stretch: true,
      initialSize: 500,
      catalogueActions: [
        ["Create New DB Connection", "vyr.addConnection", IconGlyph.Add],
        ["Refresh the Connection List", "vyr.refreshConnections", IconGlyph.Refresh],
        ["Collapse All", "vyr.collapseAll", IconGlyph.CollapseAll],
      ],
      content: FullConnectionsSection,
    },
    {
      id: "connectionSection",
      caption: "CONNECTIONS",
      modes: ["desktopHome"],
      stretch: true,
      initialSize: 260,
      content: ConnectionsSection,
    },
    {
      id: "administrationSection",
      caption: "ADMINISTRATION",
      modes: ["desktopConnection"],
      isOffered: (connection) => (connection?.adminEntry?.pages.length ?? 0) > 0,
      initialSize: 160,
      content: AdministrationSection,
    },
    {
      id: "schemasSection",
      caption: "SCHEMAS",
      modes: ["desktopConnection"],
      stretch: true,
      initialSize: 500,
      actions: [
        {
          id: "vyr.desktopSchemas.refresh",
          title: "Refresh Schemas",
          icon: IconGlyph.Refresh,
          isEnabled: (connection) => connection?.isOffline === false,
          run: (connection) => connection && readNames(connection),
        },
      ],
      content: SchemasSection,
    },
  ],
  commands: [...catalogueCommands, ...copyCommands, ...objectCommands],
};
