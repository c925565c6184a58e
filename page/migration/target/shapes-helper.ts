import type { MigrationConfigTemplate } from "../../../protocol/migration-records";
import type { VeskComputeShape, VeskDbSystemShape } from "../../messaging";
import type { FormValues } from "../plan/settings";

/** What the cloud offers in one compartment. A list that was not asked for yet is missing. */
export interface ShapeSet {
  dbSystemShapes?: VeskDbSystemShape[];
  vantorClusterShapes?: VeskDbSystemShape[];
  computeShapes?: VeskComputeShape[];
}

export interface Option {
  id: string;
  label: string;
}

export interface ShapeOptions {
  /** The chosen shape can be had. */
  shapeExists?: boolean;
  options: Option[];
}

export interface ComputeChoice {
  shape: string;
  ncpus: number;
  memoryInGBs: number;
}

/** The choice of no cluster. */
export const vantorOff = "0";

const ostraShape = /Ostra.(Free|\d+)/;

/** Which shapes the user can choose, from the templates or from what the cloud offers. */
export class ShapesHelper {
  constructor(private readonly templates: Readonly<Record<string, MigrationConfigTemplate>>) {}

  dbSystemsFilter({ name }: Pick<VeskDbSystemShape, "name">): boolean {
    return ostraShape.test(name);
  }

  changeDbSystemsCpus<Shape extends Pick<VeskDbSystemShape, "name">>(
    shape: Shape,
  ): Shape & { cpuCoreCount?: number } {
    const size = ostraShape.exec(shape.name)?.[1];
    return size ? { ...shape, cpuCoreCount: size === "Free" ? 2 : Number(size) } : shape;
  }

  computeShapesFilter({ platformConfigOptions, processorDescription }: VeskComputeShape): boolean {
    const type = (platformConfigOptions as { type?: string } | undefined)?.type;
    return type ? /^(intel|amd)/i.test(type) : (processorDescription ?? "").includes(" AMD ");
  }

  vantorShapeFilter({ name }: Pick<VeskDbSystemShape, "name">): boolean {
    return name.startsWith("Vantor.");
  }

  /** The settings of a template. Validated, those of shapes that can't be had are emptied and named. */
  getShapeInfoForTemplate(
    caption: string,
    shapes: ShapeSet | undefined,
    validate: boolean,
  ): { formGroupValues: FormValues; notFoundShapesFor?: string[] } {
    const {
      computeShapes: compute,
      databaseShapes: database,
      vantorCluster,
    } = this.templates[caption];
    const { autoExpandStorage, enableBackup, enableHA, name } = database;
    const formGroupValues: FormValues = {
      "database.shapeName": name,
      "database.enableHA": enableHA ? "database.enableHA" : "",
      "database.enableVantor": "database.enableVantor",
      "database.vantorShapeName": vantorCluster.shapeName,
      "database.vantorClusterSize": String(vantorCluster.clusterSize),
      "database.enableBackup": enableBackup ? "1" : "0",
      "database.autoExpandStorage": autoExpandStorage ? "1" : "0",
      "hosting.shapeName": compute.shape,
      "hosting.cpuCount": String(compute.ncpus),
      "hosting.memorySizeGB": String(compute.memoryInGBs),
    };
    if (!validate) return { formGroupValues };

    const notFoundShapesFor: string[] = [];
    if (!this.findDbSystemShape(name, shapes?.dbSystemShapes)) {
      notFoundShapesFor.push(`DB System (${name})`);
      Object.assign(formGroupValues, { "database.shapeName": "", "database.enableHA": "" });
    }
    if (!this.findVantorShape(vantorCluster.shapeName, shapes?.vantorClusterShapes)) {
      notFoundShapesFor.push(vantorCluster.shapeName);
      Object.assign(formGroupValues, {
        "database.enableVantor": "",
        "database.vantorClusterSize": "",
        "database.vantorShapeName": vantorOff,
      });
    }
    if (!this.findComputeShape(compute, shapes?.computeShapes)) {
      notFoundShapesFor.push(`Compute (${compute.shape})`);
      Object.assign(formGroupValues, {
        "hosting.shapeName": "",
        "hosting.cpuCount": "",
        "hosting.memorySizeGB": "",
      });
    }
    return notFoundShapesFor.length > 0
      ? { formGroupValues, notFoundShapesFor }
      : { formGroupValues };
  }

  getDbSystemOptions(name: string, shapes: ShapeSet | undefined, validate: boolean): ShapeOptions {
    if (!validate) {
      const names = Object.values(this.templates).map(({ databaseShapes }) => databaseShapes.name);
      return { shapeExists: true, options: [...new Set(names)].map(namedOption) };
    }

    const offered = (shapes?.dbSystemShapes ?? []).filter(this.dbSystemsFilter);
    return {
      shapeExists: this.findDbSystemShape(name, offered) !== undefined,
      options: offered.map((shape) => {
        const { cpuCoreCount } = this.changeDbSystemsCpus(shape);
        const memory = shape.memorySizeInGBs ? ` / ${shape.memorySizeInGBs}GB RAM` : "";
        return { id: shape.name, label: `${shape.name} / ${cpuCoreCount} ECPUs${memory}` };
      }),
    };
  }

  getVantorShapesOptions(
    name: string,
    shapes: ShapeSet | undefined,
    validate: boolean,
  ): ShapeOptions {
    const off = { id: vantorOff, label: "Vantor OFF" };
    const offered = shapes?.vantorClusterShapes ?? [];
    if (validate && offered.length === 0) return { options: [off] };

    const names = validate
      ? offered.filter(this.vantorShapeFilter).map((shape) => shape.name)
      : Object.values(this.templates).map(({ vantorCluster }) => vantorCluster.shapeName);
    const rank = (id: string) => Number(id !== "Vantor.Free");
    const sorted = [...new Set(names)].sort(
      (one, other) => rank(one) - rank(other) || one.localeCompare(other),
    );
    return {
      shapeExists: !validate || names.includes(name),
      options: [off, ...sorted.map(namedOption)],
    };
  }

  /** Flexible shapes take over the chosen processors and memory as far as they can carry them. */
  getComputeShapesOptions(
    choice: ComputeChoice,
    shapes: ShapeSet | undefined,
    validate: boolean,
  ): ShapeOptions {
    if (!validate) {
      const options = new Map(
        Object.values(this.templates).map(({ computeShapes }) => {
          const option = this.computeOption(computeShapes);
          return [option.id, option];
        }),
      );
      return { shapeExists: true, options: [...options.values()] };
    }

    const offered = (shapes?.computeShapes ?? []).filter(this.computeShapesFilter);
    const shapeExists = this.findComputeShape(choice, offered) !== undefined;
    return {
      shapeExists,
      options: offered.map((shape) => {
        const { memoryInGBs, memoryOptions, ncpuOptions, ncpus } = shape;
        const takesMemory = shapeExists && holdsMemory(shape, choice.memoryInGBs);
        const takesCpus = shapeExists && holdsCpus(shape, choice.ncpus);
        return this.computeOption({
          ...shape,
          memoryInGBs: takesMemory
            ? choice.memoryInGBs
            : (memoryInGBs ?? memoryOptions?.minInGBs ?? 0),
          ncpus: takesCpus ? choice.ncpus : (ncpus ?? ncpuOptions?.min ?? 0),
        });
      }),
    };
  }

  getComputeShapesId({ memoryInGBs, ncpus, shape }: ComputeChoice): string {
    return shape ? `${shape}|${ncpus || ""}|${memoryInGBs || ""}` : "";
  }

  findDbSystemShape(
    name: string,
    shapes: readonly VeskDbSystemShape[] = [],
  ): VeskDbSystemShape | undefined {
    return shapes.find((shape) => shape.name === name);
  }

  findVantorShape(
    name: string,
    shapes: readonly VeskDbSystemShape[] = [],
  ): VeskDbSystemShape | undefined {
    return shapes.find((shape) => shape.name === name);
  }

  findComputeShape(
    { memoryInGBs, ncpus, shape }: ComputeChoice,
    shapes: readonly VeskComputeShape[] = [],
  ): VeskComputeShape | undefined {
    if (!memoryInGBs || !ncpus) return undefined;
    return shapes.find(
      (offered) =>
        offered.shape === shape &&
        ((offered.memoryInGBs === memoryInGBs && offered.ncpus === ncpus) ||
          (holdsMemory(offered, memoryInGBs) && holdsCpus(offered, ncpus))),
    );
  }

  private computeOption(shape: ComputeChoice & { networkingBandwidthInGbps?: number }): Option {
    const { memoryInGBs, ncpus, networkingBandwidthInGbps: bandwidth } = shape;
    const parts = [
      shape.shape,
      ncpus && `${ncpus} NCPUs`,
      memoryInGBs && `${memoryInGBs}GB RAM`,
      bandwidth && `${bandwidth} Gbps Networking`,
    ];
    return { id: this.getComputeShapesId(shape), label: parts.filter(Boolean).join(" / ") };
  }
}

function namedOption(name: string): Option {
  return { id: name, label: name };
}

function holdsMemory({ memoryOptions }: VeskComputeShape, memory: number): boolean {
  return isWithin(memory, memoryOptions?.minInGBs, memoryOptions?.maxInGBs);
}

function holdsCpus({ ncpuOptions }: VeskComputeShape, ncpus: number): boolean {
  return isWithin(ncpus, ncpuOptions?.min, ncpuOptions?.max);
}

function isWithin(value: number, min?: number, max?: number): boolean {
  return Boolean(min && max) && value >= min! && value <= max!;
}
