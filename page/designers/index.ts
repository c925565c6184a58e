/** What draws and builds objects of a schema. */

import { EntityType } from "../app/entries/entity-types";
import type { Feature } from "../main/feature";

export const designers: Feature = {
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
