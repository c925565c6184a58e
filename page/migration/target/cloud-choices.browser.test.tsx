/*
 * Checks how a choice of profile, region or compartment carries over to networks, shapes and
 * messages, using an assistant whose cloud and backend calls are stubs. Several tests hold answers
 * back and release them in a chosen order, to show that outdated ones have no effect. Others start
 * from given settings and compare what is filled in, kept or put back. Since many changes go on in
 * the background, results are mostly polled for.
 */
import { expect, it } from "vitest";
import {
  customConfigTemplate,
  defaultConfigTemplate,
  MigrationSubStepId,
  type MigrationSubStepState,
  MigrationSubStepStatus,
  MigrationWorkStatus,
} from "../../../protocol/migration-records";
import type { VeskComputeShape, VeskDbSystemShape, VeskResource } from "../../messaging";
import { onNimbraRegionChange, openProfile } from "../cloud/profile";
import type { FormValues } from "../plan/settings";
import { watchedAssistant } from "../testing/watched-assistant";
import { getExistingShapes, updateShapes } from "./shape-lookups";

const { NIMBRA_PROFILE, TARGET_OPTIONS } = MigrationSubStepId;

const account = { profile: "DEFAULT", region: "west", availableProfiles: "DEFAULT,OTHER" };
/**
 * A small tree: the tenancy has no parent, and A lies inside it.
 */
const compartments = [
  { id: "t", name: "tenancy" },
  { id: "a", name: "A", compartmentId: "t" },
];

const dbSystem = (name: string) => ({ name, isSupportedFor: ["DBSYSTEM"] }) as VeskDbSystemShape;
/**
 * Supports clusters only, so it stands in the list as a shape that a plain database system must
 * not be given.
 */
const vantor = { name: "Vantor.32GB", isSupportedFor: ["VANTORCLUSTER"] } as VeskDbSystemShape;
/**
 * The limits leave room for the 12 CPUs and 96 GB used further down.
 */
const machine = {
  shape: "Node.General.K7.Elastic",
  memoryOptions: { minInGBs: 1, maxInGBs: 99 },
  ncpuOptions: { min: 1, max: 64 },
} as VeskComputeShape;

const shapesOfCloud = {
  listAvailabilityDomains: async () => ["AD-1", "AD-2"],
  listDbSystemShapes: async () => [dbSystem("Ostra.8"), dbSystem("Ostra.64"), vantor],
  listComputeShapes: async () => [machine],
};

/**
 * Settings passed in win over those of the account, so a test can also replace the profile or the
 * region.
 */
const cloudState = (formGroupValues: FormValues) => ({
  hasNimbraConfig: true,
  compartments,
  formGroupValues: { ...account, ...formGroupValues },
});

it("shows the networks of the latest compartment, whichever answer comes last", async () => {
  // Keeps the resolver of each open request under its compartment, so the test decides when and in
  // which order they are answered.
  const answers = new Map<string, (networks: VeskResource[]) => void>();
  const getVeskNetworks = (_profile: string, id = "") =>
    new Promise<VeskResource[]>((resolve) => answers.set(id, resolve));
  const assistant = await watchedAssistant({ quor: { getVeskNetworks } }, cloudState({}));

  // Not awaited, because the answers are still held back; the poll below makes sure that both
  // requests are out before one is answered.
  void assistant.setFormGroupValues({ "hosting.networkCompartmentId": "t" });
  void assistant.setFormGroupValues({ "hosting.networkCompartmentId": "a" });
  await expect.poll(() => [...answers.keys()]).toEqual(["t", "a"]);
  answers.get("a")?.([{ id: "new" }]);
  await expect.poll(() => assistant.state.vcns).toEqual([{ id: "new" }]);
  // The answer for the first compartment arrives last and must not replace the networks of the
  // second.
  answers.get("t")?.([{ id: "old" }]);
  // A dropped answer leaves nothing to poll for, so the test gives it a moment in which it could
  // do harm.
  await new Promise((resolve) => setTimeout(resolve, 20));
  expect(assistant.state).toMatchObject({ vcns: [{ id: "new" }], isFetchingVcns: false });
});

it("asks no more for a profile that was replaced while it opened", async () => {
  const opened = new Map<string, () => void>();
  const asked: string[] = [];
  const quor = {
    setCurrentConfigProfile: async () => {},
    // Opening a profile stops here until the test lets that profile go on.
    listAvailabilityDomains: (profile = "") =>
      new Promise<string[]>((resolve) => opened.set(profile, () => resolve([]))),
    getVeskCompartments: async (profile: string) => {
      asked.push(profile);
      return [];
    },
  };
  const client = { planUpdate: async () => [] };
  const assistant = await watchedAssistant({ client, quor }, cloudState({}));

  // Opened directly, so that there is a promise to wait for; the change of the setting then opens
  // the other profile by itself.
  const first = openProfile(assistant, "DEFAULT");
  void assistant.setFormGroupValues({ profile: "OTHER" });
  await expect.poll(() => [...opened.keys()]).toEqual(["DEFAULT", "OTHER"]);
  opened.get("DEFAULT")?.();
  // The outdated opening has to run to its end first: had it gone on to ask for compartments,
  // DEFAULT would be in the list.
  await first;
  opened.get("OTHER")?.();
  await expect.poll(() => asked).toEqual(["OTHER"]);
});

/**
 * Settings that together match a template whose name begins with "Heavy Production"; changing one
 * of them is enough to break the match.
 */
const heavy = {
  "database.shapeName": "Ostra.64",
  "database.enableBackup": "true",
  "hosting.shapeName": machine.shape,
  "hosting.cpuCount": "12",
  "hosting.memorySizeGB": "96",
};

// Each row gives the rule, the settings to start from, the expected template and the expected
// database shape. In the third row 3 CPUs instead of 12 fit no template, so the choice counts as
// custom while the shape stays.
it.each([
  ["fills in the template where no shape is set", {}, defaultConfigTemplate, "Ostra.8"],
  ["names the template of shapes that are set", heavy, /^Heavy Production/, "Ostra.64"],
  [
    "takes other shapes for chosen by hand",
    { ...heavy, "hosting.cpuCount": "3" },
    customConfigTemplate,
    "Ostra.64",
  ],
  [
    "leaves shapes alone that were chosen by hand",
    { "hosting.configTemplate": customConfigTemplate, "database.shapeName": "Ostra.64" },
    customConfigTemplate,
    "Ostra.64",
  ],
])("%s", async (_rule, values, template, shape) => {
  const assistant = await watchedAssistant({ quor: shapesOfCloud }, cloudState(values));
  await updateShapes(assistant);
  const { formGroupValues } = assistant.state;
  // toMatch takes both kinds of expectation in the table: a string has to be contained, a pattern
  // has to match.
  expect(formGroupValues["hosting.configTemplate"]).toMatch(template);
  expect(formGroupValues["database.shapeName"]).toBe(shape);
});

it("asks only for the kind of shapes that is missing, and keeps the other", async () => {
  const asked: string[] = [];
  const quor = {
    ...shapesOfCloud,
    // Would answer with an empty list, so a needless request shows up twice: in the record and in
    // the lost shapes.
    listDbSystemShapes: async () => {
      asked.push("systems");
      return [];
    },
  };
  // Already in the state under profile, region and compartment, as DEFAULT_west_t. No setting
  // names a compartment here, so the key is that of the tenancy.
  const dbSystemShapes = [dbSystem("Ostra.8")];
  const assistant = await watchedAssistant(
    { quor },
    { ...cloudState({}), shapes: { DEFAULT_west_t: { dbSystemShapes } } },
  );
  await updateShapes(assistant);
  expect(asked).toEqual([]);
  // The compute shapes were fetched and joined to the system shapes under the same key.
  expect(getExistingShapes(assistant.state)).toEqual({ dbSystemShapes, computeShapes: [machine] });
});

it("tells beside the compartment that its shapes are refused, until another one is chosen", async () => {
  const listAvailabilityDomains = async (_profile?: string, id?: string) => {
    // Only compartment A refuses, so choosing the tenancy afterwards succeeds and has to clear the
    // message.
    if (id === "a") throw new Error("NotAuthorizedOrNotFound: no rights");
    return ["AD-1"];
  };
  const quor = { ...shapesOfCloud, listAvailabilityDomains };
  const assistant = await watchedAssistant({ quor }, cloudState({}));
  // A function, because the state has to be read anew at each poll.
  const messages = () => assistant.state.targetOptionErrors.map(({ message }) => message);

  void assistant.setFormGroupValues({ "hosting.compartmentId": "a" });
  await expect
    .poll(messages)
    .toEqual([
      "Insufficient privileges on the selected compartment. Select a different compartment.",
    ]);
  void assistant.setFormGroupValues({ "hosting.compartmentId": "t" });
  await expect.poll(messages).toEqual([]);
});

it("goes back to the former region when the backend refuses another one", async () => {
  const planUpdateSubStep = async (): Promise<MigrationSubStepState> => {
    throw new Error("There is no region");
  };
  const assistant = await watchedAssistant({ client: { planUpdateSubStep } }, cloudState(heavy));
  // The new region is refused, so west has to be back, and the shapes and sizes chosen for it must
  // have survived the attempt.
  await onNimbraRegionChange(assistant, "east");
  expect(assistant.state.formGroupValues).toMatchObject({ region: "west", ...heavy });
});

// In both cases the settings are no longer open to automatic changes: either the target options
// are finished, or the migration itself is.
it.each([
  ["a saved plan", MigrationWorkStatus.NOT_STARTED, MigrationSubStepStatus.FINISHED],
  ["a migration that is done", MigrationWorkStatus.FINISHED, MigrationSubStepStatus.IN_PROGRESS],
])(
  "touches nothing but the profile when that comes with %s",
  async (_, migrationStatus, status) => {
    // The region and compartment differ from the defaults used elsewhere in these tests, so a
    // reset to those would be noticed.
    const saved = { ...heavy, region: "east", "hosting.compartmentId": "a" };
    const record = (id: MigrationSubStepId) => ({ id, status, values: {}, errors: [] });
    const sent: string[] = [];
    // The push runs before the rejection is made, so an attempted change is recorded even if the
    // code under test swallows the error.
    const refuse = () => Promise.reject(sent.push("a change"));
    const assistant = await watchedAssistant(
      {
        client: { planUpdate: async () => [], planUpdateSubStep: refuse, planCommit: refuse },
        quor: {
          ...shapesOfCloud,
          // Joining turns a missing argument into an empty text, which is why the expected record
          // has two commas in a row.
          setCurrentConfigProfile: async (...values) => void sent.push(values.join()),
          getVeskCompartments: async () => compartments,
        },
      },
      {
        backendState: {
          [NIMBRA_PROFILE]: record(NIMBRA_PROFILE),
          [TARGET_OPTIONS]: record(TARGET_OPTIONS),
        },
        migrationStatus,
      },
    );
    await assistant.setFormGroupValues({ ...saved, profile: "OTHER", availableProfiles: "OTHER" });
    // Waits until the shapes are there, so that the checks below run after the lookup and not
    // before it.
    await expect.poll(() => getExistingShapes(assistant.state)).toBeDefined();
    expect(assistant.state.formGroupValues).toMatchObject(saved);
    // The one entry is the switch of the profile; an update or commit of the plan would have added
    // "a change".
    expect(sent).toEqual(["OTHER,,east"]);
  },
);
