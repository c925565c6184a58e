import { expect, it } from "vitest";
import { CloudCommand, DravCommand, GuiCommand, KaloCommand } from "./command-names";

it("names the members after their commands", () => {
  expect(GuiCommand.GuiDbConnectionsAddDbConnection).toBe("gui.dbConnections.add_db_connection");
  expect(CloudCommand.VeskListDbSystems).toBe("vesk.list.db_systems");
  expect(DravCommand.DravGetSchemaVersion).toBe("drav.get.schema_version");
  expect(KaloCommand.KaloIgnoreVersionUpgrade).toBe("kalo.ignore_version_upgrade");
});
