import { afterAll, beforeAll, expect, it } from "vitest";
import { MigrationConfigTemplates } from "../../../../protocol/migration-records";
import { BackendClient } from "../testing";

let backend: BackendClient;

beforeAll(async () => {
  const trial = { speed: 50, signedOut: true };
  backend = await BackendClient.start({ env: { OSTRASH_CLOUD_TRIAL: JSON.stringify(trial) } });
});
afterAll(() => backend.close());

it("has no profiles before the sign-in, which tells where to go", async () => {
  expect(await backend.run("vesk.list.config_profiles")).toEqual([]);
  const told: unknown[] = [];
  const onData = (result: unknown) => told.push(result);
  await backend.run("gui.migration.nimbra_sign_in", { sign_up: false }, { onData });
  expect(told).toEqual([
    { info: { message: expect.any(String), info: { url: expect.stringMatching(/^https:/) } } },
    { info: expect.any(String) },
  ]);
  expect(await backend.run("vesk.list.config_profiles")).toHaveLength(3);
});

it("offers the networks and shapes that a migration can choose", async () => {
  const list = (name: string, args = {}) =>
    backend.run(`vesk.list.${name}`, { config_profile: "DEFAULT", ...args });
  const compartments = (await list("compartments")) as { id: string; name: string }[];
  const idOf = (name: string) => compartments.find((one) => one.name === name)!.id;
  const [network] = await list("networks", { compartment_id: idOf("Development") });
  expect(await list("subnets", { network_id: network.id })).toHaveLength(2);

  const is_supported_for = "DBSYSTEM, VANTORCLUSTER";
  const systems = await list("db_system_shapes", { is_supported_for });
  const computers = await list("compute_shapes");
  const names = [...systems, ...computers].map(({ name, shape }) => name ?? shape);
  const wanted = Object.values(MigrationConfigTemplates).flatMap((one) => [
    one.databaseShapes.name,
    one.vantorCluster.shapeName,
    one.computeShapes.shape,
  ]);
  expect(names).toEqual(expect.arrayContaining(wanted));
  await expect(list("compute_shapes", { compartment_id: idOf("Audit") })).rejects.toThrow(
    "NotAuthorizedOrNotFound",
  );
});
