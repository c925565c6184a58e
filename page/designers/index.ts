/** What draws and builds objects of a schema. */

import { EntityType } from "../app/entries/entity-types";
import type { Feature } from "../main/feature";
import { designerCommands } from "./commands";
import { DesignerDialogs } from "./designer-dialogs";

export const designers: Feature = {
  commands: designerCommands,
  dialogs: [DesignerDialogs],
  standalone: [
    {
      type: EntityType.SchemaDiagram,
      open: async () => {
        const { schemaDiagramPage } = await import("./diagram/schema-diagram-page");
        return schemaDiagramPage();
      },
    },
  ],
};
