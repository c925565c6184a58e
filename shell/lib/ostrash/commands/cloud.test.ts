import { afterAll, beforeAll, expect, it } from "vitest";
import { BackendClient, TestConnection } from "../testing";

let backend: BackendClient;

const trial = {
  speed: 20,
  refusals: [{ command: "vesk.list.load_balancers", call: 2, error: "The line is busy." }],
};

const start = (folder?: string) =>
  BackendClient.start({ folder, env: { OSTRASH_CLOUD_TRIAL: JSON.stringify(trial) } });

beforeAll(async () => {
  backend = await start();
});
afterAll(() => backend.close());

const run = (name: string, args = {}) =>
  backend.run(`vesk.${name}`, { config_profile: "DEFAULT", ...args });

// biome-ignore lint/suspicious/noExplicitAny: rows of any list
const named = async (list: any, name: string) =>
  (await list).find((one: Record<string, unknown>) => (one.display_name ?? one.name) === name);

const currentOf = (list: { is_current: boolean }[]) => list.filter((one) => one.is_current);

it("lists a tenancy as a whole and by its compartments", async () => {
  const all = await run("list.compartments");
  expect(all.map(({ name }: { name: string }) => name)).toEqual([
    "harbour",
    "Development",
    "Web Shop",
    "Production",
    "Audit",
  ]);
  const below = await run("list.compartments", { compartment_id: all[1].id });
  expect(below).toEqual([all[2]]);
  expect(await backend.run("vesk.get.current_compartment_id", { profile_name: "ARCHIVE" })).toBe(
    null,
  );
});

it("refuses lists that the account may not see, in words that pages can read", async () => {
  const audit = await named(run("list.compartments"), "Audit");
  const error = await run("list.db_systems", { compartment_id: audit.id }).catch((one) => one);
  expect(error.message).toMatch(
    /^nimbra\.exceptions\.ServiceError: \{'status': 404, 'code': 'NotAuthorizedOrNotFound', 'message': '[^'"]+'\}$/,
  );
  expect(await run("list.compute_instances", { compartment_id: audit.id })).toHaveLength(1);
});

it("keeps what was made current", async () => {
  const development = await named(run("list.compartments"), "Development");
  const bastions = () => run("list.bastions", { compartment_id: development.id });
  const bastion = await named(bastions(), "shop-bastion");
  expect(bastion.is_current).toBe(false);
  await run("set.current_bastion", { bastion_id: bastion.id });
  const production = await named(run("list.compartments"), "Production");
  await run("set.current_compartment", { compartment_id: production.id });
  await run("set.default_config_profile", { profile_name: "TRAINING" });

  await backend.kill();
  backend = await start(backend.folder);
  const profiles = await backend.run("vesk.list.config_profiles");
  expect(currentOf(profiles)).toMatchObject([{ profile: "TRAINING" }]);
  expect(currentOf(await run("list.compartments"))).toMatchObject([{ name: "Production" }]);
  expect(currentOf(await bastions())).toMatchObject([{ name: "shop-bastion" }]);
});

it("makes a bastion, which is of use after a while", async () => {
  const production = await named(run("list.compartments"), "Production");
  const live = await named(run("list.db_systems", { compartment_id: production.id }), "shop-live");
  const usable = () =>
    run("list.bastions", { compartment_id: "", valid_for_db_system_id: live.id });
  expect(await usable()).toEqual([]);
  const made = await run("create.bastion", { db_system_id: live.id });
  expect(made).toMatchObject({ name: "bastion-1", lifecycle_state: "CREATING" });
  const awaited = await run("create.bastion", { db_system_id: live.id, await_active_state: true });
  expect(awaited).toMatchObject({ name: "bastion-2", lifecycle_state: "ACTIVE" });
  expect((await usable()).map(({ id }: { id: string }) => id)).toEqual([made.id, awaited.id]);
});

it("fails at the call that a test names", async () => {
  const { id } = await named(run("list.compartments"), "Development");
  const list = () => run("list.load_balancers", { compartment_id: id });
  expect(await list()).toHaveLength(1);
  await expect(list()).rejects.toThrow("The line is busy.");
  expect(await list()).toHaveLength(1);
});

it("lets connections through an open bastion alone", async () => {
  const { id } = await named(run("list.compartments"), "Development");
  const systems = run("list.db_systems", { compartment_id: id });
  const [main, off] = [await named(systems, "shop-main"), await named(systems, "reporting")];
  const bastion = await named(run("list.bastions", { compartment_id: id }), "shop-bastion");
  const open = (system: { id: string }, bastionId: string) => {
    const route = {
      "profile-name": "DEFAULT",
      "ostra-db-system-id": system.id,
      "bastion-id": bastionId,
    };
    const options = { scheme: "ostra", host: "127.0.0.1", port: 3306, user: "root", ...route };
    return TestConnection.open(backend, { db_type: "Ostra", options }, { password: "" });
  };
  expect(await (await open(main, bastion.id)).rows("SELECT 1")).toEqual([[1]]);
  await expect(open(off, bastion.id)).rejects.toThrow('The DB System "reporting" is inactive.');
  await expect(open(main, "gone")).rejects.toThrow("The bastion of this connection was not found");
});
