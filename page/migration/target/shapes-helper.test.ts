import { describe, expect, it } from "vitest";
import {
  defaultConfigTemplate,
  MigrationConfigTemplates,
} from "../../../protocol/migration-records";
import type { VeskComputeShape, VeskDbSystemShape } from "../../messaging";
import { type ShapeSet, ShapesHelper } from "./shapes-helper";

const helper = new ShapesHelper(MigrationConfigTemplates);

const dbSystem = (name: string, memorySizeInGBs?: number) =>
  ({ name, memorySizeInGBs, isSupportedFor: [] }) as unknown as VeskDbSystemShape;

const elastic = {
  shape: "Node.General.K7.Elastic",
  ncpus: 1,
  memoryInGBs: 16,
  memoryOptions: { minInGBs: 1, maxInGBs: 1024 },
  ncpuOptions: { min: 1, max: 64 },
  networkingBandwidthInGbps: 4,
  platformConfigOptions: { type: "AMD_MILAN_VM" },
};
const small = { ...elastic, shape: "Node.Small", memoryOptions: { minInGBs: 1, maxInGBs: 32 } };
const fixed = {
  shape: "Node.Fixed",
  ncpus: 2,
  memoryInGBs: 30,
  processorDescription: "3 GHz AMD x",
};
const other = { shape: "Node.Arm", ncpus: 1, memoryInGBs: 6, processorDescription: "3.0 GHz Arm" };

const offered: ShapeSet = {
  dbSystemShapes: [dbSystem("Ostra.8", 64), dbSystem("Ostra.Free"), dbSystem("Old.Kind", 8)],
  vantorClusterShapes: ["Vantor.512GB", "Vantor.32GB", "Vantor.Free"].map((name) => dbSystem(name)),
  computeShapes: [elastic, small, fixed, other] as VeskComputeShape[],
};

describe("options", () => {
  it("name the shapes of the cloud with their sizes", () => {
    expect(helper.getDbSystemOptions("Ostra.2", offered, true)).toEqual({
      shapeExists: false,
      options: [
        { id: "Ostra.8", label: "Ostra.8 / 8 ECPUs / 64GB RAM" },
        { id: "Ostra.Free", label: "Ostra.Free / 2 ECPUs" },
      ],
    });
    const { options } = helper.getVantorShapesOptions("Vantor.32GB", offered, true);
    expect(options.map(({ label }) => label)).toEqual([
      "Vantor OFF",
      "Vantor.Free",
      "Vantor.32GB",
      "Vantor.512GB",
    ]);
  });

  it.each([
    [
      "the chosen size where it fits",
      { shape: elastic.shape, ncpus: 4, memoryInGBs: 48 },
      ["Node.General.K7.Elastic|4|48", "Node.Small|4|16", "Node.Fixed|2|30"],
    ],
    [
      "their own size when the choice can't be had",
      { shape: "Node.Gone", ncpus: 4, memoryInGBs: 48 },
      ["Node.General.K7.Elastic|1|16", "Node.Small|1|16", "Node.Fixed|2|30"],
    ],
  ])("offer compute shapes with %s", (_rule, choice, ids) => {
    const { options } = helper.getComputeShapesOptions(choice, offered, true);
    expect(options.map(({ id }) => id)).toEqual(ids);
  });

  it("come from the templates while the cloud can't be asked", () => {
    const choice = { shape: "", ncpus: 0, memoryInGBs: 0 };
    expect(helper.getComputeShapesOptions(choice, undefined, false).options[0]).toEqual({
      id: "Node.General.R2.Elastic|2|12",
      label: "Node.General.R2.Elastic / 2 NCPUs / 12GB RAM",
    });
    expect(helper.getDbSystemOptions("", undefined, false).options.map(({ id }) => id)).toEqual([
      "Ostra.Free",
      "Ostra.2",
      "Ostra.8",
      "Ostra.64",
    ]);
  });
});

it("applies a template, and empties what the cloud doesn't have", () => {
  expect(helper.getShapeInfoForTemplate(defaultConfigTemplate, offered, true)).toEqual({
    formGroupValues: {
      "database.shapeName": "Ostra.8",
      "database.enableHA": "",
      "database.enableVantor": "database.enableVantor",
      "database.vantorShapeName": "Vantor.32GB",
      "database.vantorClusterSize": "2",
      "database.enableBackup": "0",
      "database.autoExpandStorage": "0",
      "hosting.shapeName": "Node.General.K7.Elastic",
      "hosting.cpuCount": "4",
      "hosting.memorySizeGB": "48",
    },
  });

  const { formGroupValues, notFoundShapesFor } = helper.getShapeInfoForTemplate(
    defaultConfigTemplate,
    { dbSystemShapes: offered.dbSystemShapes },
    true,
  );
  expect(notFoundShapesFor).toEqual(["Vantor.32GB", "Compute (Node.General.K7.Elastic)"]);
  expect(formGroupValues).toMatchObject({
    "database.shapeName": "Ostra.8",
    "database.enableVantor": "",
    "database.vantorShapeName": "0",
    "hosting.shapeName": "",
    "hosting.cpuCount": "",
  });
});
