import { expect, it, vi } from "vitest";
import { DBType, KaloServiceAccess, setUi, ui } from "../../base";
import type { CdmEntry } from "../../main/connections/tree/cdm-entry";
import { findRestService } from "../../main/connections/tree/rest-service";
import { openConnection } from "../../main/workspaces/testing/open-connection";
import { kaloCommands } from "./commands";
import { updateKaloRoot } from "./loaders";

const captions = (entry: CdmEntry) => entry.getChildren?.().map(({ caption }) => caption);
const child = (entry: CdmEntry, caption: string) =>
  entry.getChildren!().find((one) => one.caption === caption)!;

it("loads the services of a server branch by branch", async () => {
  const failures: string[] = [];
  setUi({ ...ui, showErrorMessage: async (message: string) => void failures.push(message) });
  const connection = await openConnection(DBType.Ostra);
  const { backend } = connection;
  await backend.execute("CONFIGURE REST METADATA");
  await backend.execute('CREATE REST AUTH APP "Staff" VENDOR KALO');
  const { id } = await backend.kalo.addService("/api", "Api", ["HTTP"], "example.com");
  const { Enabled, PrivateOnly } = KaloServiceAccess;
  await backend.kalo.addSchema(id, "shop", Enabled, "/shop", false);
  await backend.kalo.addSchema(id, "sys", PrivateOnly, "/hidden", false);
  const root = await findRestService(connection);
  if (!root || root === "updating") throw new Error("There is no REST service.");

  const news: unknown[] = [];
  await updateKaloRoot(root, (line) => news.push(line));
  expect(news).toEqual(["Loading KALO services and routers ..."]);
  expect(captions(root)).toEqual([
    "/api (example.com)",
    "Ostra Routers",
    "REST Authentication Apps",
  ]);
  const [service] = root.services;
  await service.refresh!();
  expect(captions(service)).toEqual(["/shop (shop)"]);
  root.showPrivateItems = true;
  expect(captions(service)).toEqual(["/shop (shop)", "/hidden (sys)"]);

  // The root is loaded again every few seconds, and its entries stay.
  await updateKaloRoot(root);
  expect(root.services).toEqual([service]);
  const place = "ON SERVICE `example.com/api` SCHEMA /shop";
  await backend.execute(`CREATE REST VIEW /orders ${place} AS shop.orders`);
  const schema = child(service, "/shop (shop)");
  await schema.refresh!();
  expect(captions(schema)).toEqual(["/orders"]);
  await service.refresh!();
  expect(child(service, "/shop (shop)")).toBe(schema);

  const write = vi.spyOn(navigator.clipboard, "writeText").mockResolvedValue();
  for (const [id, entry] of [
    ["copyCreateServiceSql", service],
    ["copyCreateSchemaSql", schema],
  ] as const) {
    await kaloCommands.find((one) => one.id === `vyr.kalo.${id}`)!.run(entry);
    expect(write).toHaveBeenLastCalledWith(
      expect.stringContaining("CREATE OR REPLACE REST VIEW /orders"),
    );
  }

  const apps = child(root, "REST Authentication Apps");
  await apps.refresh!();
  expect(captions(apps)).toEqual(["Staff"]);
  const router = root.routerGroup!.getChildren!()[0];
  await router.refresh!();
  expect(captions(router)).toEqual(["example.com/api"]);
  expect(failures).toEqual([]);
});
