import { CdmEntityType } from "../../app/entries/entity-types";
import type { CdmEntry } from "../connections/tree/cdm-entry";
import type { KaloRootEntry } from "../connections/tree/rest-service";
import type { MenuLine } from "./menus";

const projects: readonly MenuLine[] = [
  ["Load REST Project from Disk ...", "vyr.kalo.loadProjectFromDisk"],
  ["Load REST Project from URL ...", "vyr.kalo.loadProjectFromUrl"],
  ["Load REST Project from Github ...", "vyr.kalo.loadProjectFromGithubShortcut"],
];

/** The menus of a connection's REST services. */
export const restMenus: Partial<Record<CdmEntityType, (entry: CdmEntry) => readonly MenuLine[]>> = {
  [CdmEntityType.KaloRoot]: (entry) => [
    ["Configure Ostra REST Service", "vyr.kalo.configureOstraRestService"],
    "-",
    ["Add REST Service...", "vyr.kalo.addService"],
    { title: "Load REST Service", lines: projects },
    "-",
    ["Enable Ostra REST Service", "vyr.kalo.enableOstraRestService"],
    ["Disable Ostra REST Service", "vyr.kalo.disableOstraRestService"],
    "-",
    (entry as KaloRootEntry).showPrivateItems
      ? ["Hide Private Items", "vyr.kalo.hidePrivateItems"]
      : ["Show Private Items", "vyr.kalo.showPrivateItems"],
    "-",
    ["Bootstrap Local Ostra Router Instance", "vyr.kalo.bootstrapLocalRouter"],
    ["Start Local Ostra Router Instance", "vyr.kalo.startLocalRouter"],
    ["Stop Local Ostra Router Instance", "vyr.kalo.stopLocalRouter"],
    ["Kill Local Ostra Router Instances", "vyr.kalo.killLocalRouters"],
    "-",
    ["Browse the Ostra REST Service Documentation", "vyr.kalo.docs"],
  ],
  [CdmEntityType.KaloService]: () => [
    ["Edit REST Service...", "vyr.kalo.editService"],
    ["Set as Current REST Service", "vyr.kalo.setCurrentService"],
    "-",
    {
      title: "Load from Disk",
      lines: [["REST Schema From JSON File...", "vyr.kalo.loadSchemaFromJSONFile"], ...projects],
    },
    {
      title: "Dump to Disk",
      lines: [
        ["REST Client SDK Files...", "vyr.kalo.exportServiceSdk"],
        "-",
        ["Dump REST SERVICE SQL Script...", "vyr.kalo.dumpCreateServiceSql"],
        ["Dump REST Service as REST Project ...", "vyr.kalo.dumpServiceAsProject"],
      ],
    },
    {
      title: "Copy to Clipboard",
      lines: [
        ["Copy CREATE REST SERVICE Statement", "vyr.kalo.copyCreateServiceSql"],
        [
          "Copy CREATE REST SERVICE Statement Including Database Objects",
          "vyr.kalo.copyCreateServiceSqlIncludeDatabaseEndpoints",
        ],
      ],
    },
    "-",
    ["Add and Link REST Authentication App...", "vyr.kalo.addAuthApp"],
    ["Link REST Authentication App...", "vyr.kalo.linkAuthApp"],
    "-",
    ["Delete REST Service...", "vyr.kalo.deleteService"],
    "-",
    ["KALO Service Documentation", "vyr.kalo.docs.service"],
  ],
  [CdmEntityType.KaloRouter]: () => [["Delete Router...", "vyr.kalo.deleteRouter"]],
  [CdmEntityType.KaloSchema]: () => [
    ["Edit REST Schema...", "vyr.kalo.editSchema"],
    "-",
    {
      title: "Load from Disk",
      lines: [["REST Object From JSON File...", "vyr.kalo.loadObjectFromJSONFile"]],
    },
    {
      title: "Dump to Disk",
      lines: [
        ["Dump REST Schema To JSON File...", "vyr.kalo.dumpSchemaToJSONFile"],
        "-",
        ["Dump CREATE REST SCHEMA Statement...", "vyr.kalo.dumpCreateSchemaSql"],
        [
          "Dump CREATE REST SCHEMA Statement Including Database Objects...",
          "vyr.kalo.dumpCreateSchemaSqlIncludeDatabaseEndpoints",
        ],
      ],
    },
    {
      title: "Copy to Clipboard",
      lines: [
        ["Copy CREATE REST SCHEMA Statement", "vyr.kalo.copyCreateSchemaSql"],
        [
          "Copy CREATE REST SCHEMA Statement Including Database Objects",
          "vyr.kalo.copyCreateSchemaSqlIncludeDatabaseEndpoints",
        ],
      ],
    },
    "-",
    ["Delete REST Schema...", "vyr.kalo.deleteSchema"],
  ],
  [CdmEntityType.KaloAuthAppGroup]: () => [["Add New Authentication App", "vyr.kalo.addAuthApp"]],
  [CdmEntityType.KaloAuthApp]: () => [
    ["Edit REST Authentication App...", "vyr.kalo.editAuthApp"],
    "-",
    ["Link REST Authentication App to REST Service...", "vyr.kalo.linkToService"],
    ["Add REST User...", "vyr.kalo.addUser"],
    "-",
    ["Delete REST Authentication App...", "vyr.kalo.deleteAuthApp"],
  ],
  [CdmEntityType.KaloServiceAuthApp]: () => [
    ["Unlink REST Authentication App...", "vyr.kalo.unlinkAuthApp"],
  ],
  [CdmEntityType.KaloUser]: () => [
    ["Edit User...", "vyr.kalo.editUser"],
    "-",
    ["Delete User...", "vyr.kalo.deleteUser"],
  ],
  [CdmEntityType.KaloDbObject]: () => [
    ["Edit REST Object...", "vyr.kalo.editDbObject"],
    "-",
    ["Open REST Object Request Path in Web Browser", "vyr.kalo.openDbObjectRequestPath"],
    {
      title: "Dump to Disk",
      lines: [
        ["Export REST Object To JSON File...", "vyr.kalo.dumpObjectToJSONFile"],
        "-",
        ["Export CREATE REST OBJECT Statement...", "vyr.kalo.exportCreateDbObjectSql"],
      ],
    },
    {
      title: "Copy to Clipboard",
      lines: [
        ["Copy REST Object Request Path", "vyr.kalo.copyDbObjectRequestPath"],
        "-",
        ["Copy CREATE REST Object Statement", "vyr.kalo.copyCreateDbObjectSql"],
      ],
    },
    "-",
    ["Delete REST Object...", "vyr.kalo.deleteDbObject"],
  ],
};
