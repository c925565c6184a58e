/** The user's cloud, with all that is in it, and the analytics engine that works with it. */

import { EntityType } from "../app/entries/entity-types";
import { ui } from "../base";
import { IconGlyph } from "../controls";
import type { Feature } from "../main/feature";
import { CloudSection } from "./cloud-section";
import { addCloudDialogs } from "./dialogs";
import { NimbraDataModel } from "./model/nimbra-data-model";
import { reloadProfiles } from "./reload-profiles";

addCloudDialogs();

/** One for the window. */
const nimbraDataModel = new NimbraDataModel();

export const cloud: Feature = {
  models: { nimbraDataModel },
  sections: [
    {
      id: "nimbraSection",
      caption: "HALVEX CLOUD INFRASTRUCTURE",
      stretch: true,
      isClosedAtFirst: true,
      actions: [
        {
          id: "vyr.vesk.configureNimbraProfiles",
          title: "Configure the Nimbra Profile list",
          icon: IconGlyph.Gear,
          run: async () => void ui.showWarningMessage("Not implemented yet."),
        },
        {
          id: "vyr.vesk.refreshNimbraProfiles",
          title: "Reload the Nimbra Profile list",
          icon: IconGlyph.Refresh,
          run: () => reloadProfiles(nimbraDataModel),
        },
      ],
      content: CloudSection,
    },
  ],
  documents: [
    {
      type: EntityType.AdminPage,
      pageType: "tarnpoolNavigator",
      open: async ({ page }) => {
        const { tarnpoolNavigator } = await import("./tarnpool/tarnpool-navigator");
        return tarnpoolNavigator(page);
      },
    },
  ],
};
