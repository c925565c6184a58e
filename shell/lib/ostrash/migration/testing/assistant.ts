import { expect } from "vitest";
import type { MigrationValues } from "../../../../../protocol/migration-records";
import type { BackendClient } from "../../testing";

/** Of the new server's administrator. */
export const adminPassword = "Harbour-2026";

/** In the environment of a backend, for a cloud that works faster or slower. */
export const cloud = (trial: object) => ({ OSTRASH_CLOUD_TRIAL: JSON.stringify(trial) });

/** Goes through a migration as the assistant's window does, with the backend of that moment. */
export function assistantOf(backend: () => BackendClient) {
  const run = (name: string, args = {}) => backend().run(`gui.migration.${name}`, args);

  const submit = (id: number, values?: MigrationValues) =>
    run("plan_update_sub_step", { sub_step_id: id, configs: values ? { values } : {} });

  const commit = (id: number) => run("plan_commit", { sub_step_id: id });

  /** Submits values and commits them, unless they are the same as before. */
  async function settle(id: number, values: MigrationValues) {
    const updated = await submit(id, values);
    if (updated.status === "FINISHED") return;
    expect(updated).toMatchObject({ id, status: "READY_TO_COMMIT" });
    expect(await commit(id)).toMatchObject({ id, status: "FINISHED" });
  }

  const open = () => run("new_project", { name: "Shop", source_url: "root@localhost:3306" });

  /** Runs the checks and decides on what they find, until nothing new comes of that. */
  async function check(resolution?: string) {
    const found: Record<string, string[]> = {};
    let issueResolution = {};
    do {
      await submit(1030, { runChecks: true, issueResolution });
      await expect.poll(async () => (await submit(1030)).data.check_status).toBe("DONE");
      const { issues } = (await submit(1030)).data;
      for (const { check_id: id, choices, objects } of issues) {
        found[id] = objects;
        const choice = choices.includes(resolution) ? resolution : choices[0];
        issueResolution = { ...issueResolution, [id]: choice };
      }
    } while ((await submit(1030)).status === "IN_PROGRESS");
    await commit(1030);
    return found;
  }

  /** Settles the whole plan, with some lists of what is left out. Answers what the checks have found. */
  async function plan(
    exclude: Record<string, string[]> = {},
    resolution?: string,
    [user, secret] = ["root", ""],
    type = { type: "cold", connectivity: "" },
    chosen: MigrationValues = {},
  ) {
    await settle(1010, { sourceUri: `${user}@localhost:3306`, password: secret });
    await settle(1020, type);
    const { values } = await submit(1021);
    const filter = { ...values.filter };
    for (const [kind, names] of Object.entries(exclude)) {
      filter[kind] = { include: [], exclude: names };
    }
    await settle(1021, { ...values, ...chosen, filter });
    const found = await check(resolution);
    await settle(1040, { profile: "", configFile: "", region: "" });
    await settle(1050, { database: { adminPassword, adminPasswordConfirm: adminPassword } });
    await settle(1100, {});
    return found;
  }

  async function ended() {
    await expect.poll(async () => (await run("work_status")).status).not.toBe("in_progress");
    return run("work_status");
  }

  return { run, submit, settle, open, plan, ended };
}
