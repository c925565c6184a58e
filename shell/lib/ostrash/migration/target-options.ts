import { networkInterfaces } from "node:os";
import {
  defaultConfigTemplate,
  MigrationConfigTemplates,
  type MigrationMessage,
  MigrationMessageLevel,
  type MigrationSubStepState,
  MigrationSubStepStatus,
  type MigrationValues,
  vantorNodeLimit,
} from "../../../../protocol/migration-records";
import type { CloudAccounts, CloudProfile } from "../cloud/accounts";
import {
  availableRegions,
  computeShapes,
  dbSystemShapes,
  networksOf,
  subnetsOf,
} from "../cloud/provisioning";
import { badInput, type PlanStep, type StepAnswer } from "./plan";

/** The settings of the target, as the page sends them but for the passwords. */
export interface TargetOptions {
  hosting: {
    parentCompartmentId: string;
    /** "create_new" for one that is still to be made. */
    compartmentId: string;
    compartmentName: string;
    networkCompartmentId: string;
    networkCompartmentName: string;
    createVcn: boolean;
    vcnId: string;
    vcnName: string;
    privateSubnet: { id: string };
    publicSubnet: { id: string };
    shapeName: string;
    cpuCount: number;
    memorySizeGB: number;
    onPremisePublicCidrBlock: string;
  };
  database: {
    name: string;
    contactEmails: string;
    shapeName: string;
    storageSizeGB: number;
    enableVantor: boolean;
    vantorShapeName: string;
    vantorClusterSize: number;
    enableHA: boolean;
    enableRestService: boolean;
    enableBackup: boolean;
    autoExpandStorage: boolean;
    adminUsername: string;
  };
}

export const createNew = "create_new";

export const configFile = "~/.nimbra/config";

/** The profile and region that the target belongs to. */
export function profileStep(cloud: () => CloudAccounts): PlanStep {
  const valuesFor = (profile: CloudProfile | undefined, region: string): MigrationValues => ({
    profile: profile?.profile ?? "",
    configFile,
    region: region || (profile?.region ?? ""),
    availableProfiles: cloud()
      .profiles()
      .map((one) => one.profile),
    availableRegions: profile ? availableRegions : [],
  });
  const find = (name: unknown) => {
    const all = cloud().profiles();
    return all.find((one) => (name ? one.profile === name : one.is_current));
  };
  return {
    open: ({ values }) => ({
      values: valuesFor(find(values.profile), String(values.region ?? "")),
    }),
    submit({ profile: name = "", region = "" }, held) {
      const profile = find(name);
      if (!profile) {
        const reason = name
          ? `There is no configuration profile "${name}".`
          : "Sign in to Nimbra first.";
        return { values: valuesFor(undefined, ""), errors: [badInput("profile", reason)] };
      }
      const isSame = profile.profile === held.values.profile;
      const chosen = String(region || (isSame && held.values.region) || "");
      const values = valuesFor(profile, chosen);
      const isKnown = availableRegions.includes(String(values.region));
      return {
        values,
        errors: isKnown ? [] : [badInput("region", `There is no region "${values.region}".`)],
      };
    },
    setsBack: { 1050: { keepsValues: true } },
  };
}

interface TargetContext {
  cloud(): CloudAccounts;
  profile(): CloudProfile;
  projectName: string;
  /** Of the source, in bytes. */
  dataSize(): number;
  /** Typed by the user, or else that of the source. */
  password(): string | undefined;
  setPassword(password: string): void;
}

/** Where the new DB System is made, and what it is like. */
export function targetStep(context: TargetContext): PlanStep {
  const answer = (options: TargetOptions, errors: MigrationMessage[] = []): StepAnswer => ({
    values: options as unknown as MigrationValues,
    data: {
      compartmentPath: pathOf(context, options.hosting.compartmentId, options.hosting),
      networkCompartmentPath: pathOf(context, options.hosting.networkCompartmentId),
      allowCreateNewVcn: true,
    },
    errors,
  });
  return {
    open: (held) => answer(withDefaults(context, held)),
    submit(values, held) {
      const { adminPassword, adminPasswordConfirm, ...database } = recordOf(values.database);
      const before = held.values as unknown as TargetOptions;
      const options = merged(before, { ...values, database }) as unknown as TargetOptions;
      options.hosting.compartmentId ||= createNew;
      const typed = String(adminPassword ?? "");
      const errors = problemsOf(options, context);
      const isNew = typed !== "" && typed !== context.password();
      const problem = passwordProblem(typed || context.password(), typed);
      if (problem) {
        const message = badInput("database.adminPassword", problem);
        // Nobody has done anything wrong who has typed nothing yet.
        errors.push(typed ? message : { ...message, level: MigrationMessageLevel.NOTICE });
      } else if (typed && typed !== adminPasswordConfirm) {
        errors.push(badInput("database.adminPasswordConfirm", "The two passwords differ."));
      } else if (typed) context.setPassword(typed);
      const status = problem ? MigrationSubStepStatus.IN_PROGRESS : undefined;
      return { ...answer(options, errors), ...(status && { status }), needsCommit: isNew };
    },
  };
}

function withDefaults(context: TargetContext, held: MigrationSubStepState): TargetOptions {
  const { databaseShapes, vantorCluster, computeShapes } =
    MigrationConfigTemplates[defaultConfigTemplate];
  const profile = context.profile();
  const compartments = context.cloud().compartments(profile);
  const isThere = (id: unknown) => compartments.some((one) => one.id === id);
  const ready = compartments.find(
    (one) => one.compartment_id === profile.tenancy && one.name === "Ostra",
  );
  const defaults: TargetOptions = {
    hosting: {
      parentCompartmentId: profile.tenancy,
      compartmentId: ready?.id ?? createNew,
      compartmentName: "Ostra",
      networkCompartmentId: "",
      networkCompartmentName: "Networks",
      createVcn: true,
      vcnId: "",
      vcnName: "OstraVCN",
      privateSubnet: { id: "" },
      publicSubnet: { id: "" },
      shapeName: computeShapes.shape,
      cpuCount: computeShapes.ncpus,
      memorySizeGB: computeShapes.memoryInGBs,
      onPremisePublicCidrBlock: `${ownAddress()}/32`,
    },
    database: {
      name: context.projectName,
      contactEmails: "",
      shapeName: databaseShapes.name,
      storageSizeGB: neededSize(context.dataSize()),
      enableVantor: true,
      vantorShapeName: vantorCluster.shapeName,
      vantorClusterSize: vantorCluster.clusterSize,
      enableHA: false,
      enableRestService: true,
      enableBackup: false,
      autoExpandStorage: false,
      adminUsername: "admin",
    },
  };
  const options = merged(defaults, held.values) as unknown as TargetOptions;
  // Another profile has other compartments and networks.
  const { hosting } = options;
  hosting.parentCompartmentId = profile.tenancy;
  if (hosting.compartmentId !== createNew && !isThere(hosting.compartmentId)) {
    hosting.compartmentId = defaults.hosting.compartmentId;
  }
  if (hosting.networkCompartmentId && !isThere(hosting.networkCompartmentId)) {
    const { networkCompartmentId, vcnId, privateSubnet, publicSubnet } = defaults.hosting;
    Object.assign(hosting, { networkCompartmentId, vcnId, privateSubnet, publicSubnet });
  }
  return options;
}

const smallestSize = 50;

/** In gigabytes, with room for logs, in steps of the assistant's field. */
const neededSize = (bytes: number) =>
  Math.max(smallestSize, Math.ceil((bytes * 1.5) / 2 ** 30 / 5) * 5);

/** The address under which the jump host sees this machine, as far as it can be known from here. */
function ownAddress(): string {
  const all = Object.values(networkInterfaces()).flatMap((addresses) => addresses ?? []);
  return all.find(({ family, internal }) => family === "IPv4" && !internal)?.address ?? "127.0.0.1";
}

function problemsOf({ hosting, database }: TargetOptions, context: TargetContext) {
  const cloud = context.cloud();
  const profile = context.profile();
  const errors: MigrationMessage[] = [];
  const require = (isGood: boolean, input: string, message: string) => {
    if (!isGood) errors.push(badInput(input, message));
  };
  const compartments = cloud.compartments(profile);
  const isThere = (id: string) => compartments.some((one) => one.id === id);
  const isChosen = hosting.compartmentId !== createNew;
  require(!isChosen ||
    isThere(hosting.compartmentId), "hosting.compartmentId", "This compartment does not exist.");
  // Whoever may not see the DB Systems of a compartment cannot make one there.
  if (isChosen && isThere(hosting.compartmentId)) {
    cloud.list(profile, hosting.compartmentId, "dbSystems");
  }
  if (hosting.createVcn) {
    require(isBlock(
      hosting.onPremisePublicCidrBlock,
    ), "hosting.onPremisePublicCidrBlock", "Enter an IPv4 address block, for example 203.0.113.7/32.");
  } else {
    const networks = isThere(hosting.networkCompartmentId)
      ? networksOf(cloud, profile, hosting.networkCompartmentId)
      : [];
    const hasNetwork = networks.some(({ id }) => id === hosting.vcnId);
    const subnets = hasNetwork ? subnetsOf(cloud, profile, hosting.vcnId) : [];
    const hasSubnet = ({ id }: { id: string }) => subnets.some((one) => one.id === id);
    require(isThere(
      hosting.networkCompartmentId,
    ), "hosting.networkCompartmentId", "Choose the compartment of the network.");
    require(hasNetwork, "hosting.vcnId", "Choose a network.");
    require(hasSubnet(hosting.privateSubnet), "hosting.privateSubnet.id", "Choose a subnet.");
    require(hasSubnet(hosting.publicSubnet), "hosting.publicSubnet.id", "Choose a subnet.");
  }
  const shape = (name: string, use: string) =>
    dbSystemShapes.some((one) => one.name === name && one.is_supported_for.includes(use));
  require(shape(database.shapeName, "DBSYSTEM"), "database.shapeName", "Choose a shape.");
  if (database.enableVantor && database.vantorShapeName) {
    require(shape(
      database.vantorShapeName,
      "VANTORCLUSTER",
    ), "database.vantorShapeName", "Choose a shape.");
    const nodes = vantorNodeLimit(database.vantorShapeName);
    require(isBetween(
      database.vantorClusterSize,
      1,
      nodes,
    ), "database.vantorClusterSize", `Enter a number of nodes from 1 to ${nodes}.`);
  }
  const compute = computeShapes.find((one) => one.shape === hosting.shapeName);
  require(compute !== undefined, "hosting.shapeName", "Choose a shape.");
  if (compute) {
    const { ncpu_options: cpus, memory_options: memory } = compute;
    require(isBetween(
      hosting.cpuCount,
      cpus.min,
      cpus.max,
    ), "hosting.shapeName", `${compute.shape} has ${cpus.min} to ${cpus.max} CPUs.`);
    require(isBetween(
      hosting.memorySizeGB,
      memory.minInGBs,
      memory.maxInGBs,
    ), "hosting.shapeName", `${compute.shape} has ${memory.minInGBs} to ${memory.maxInGBs} GB of memory.`);
  }
  const size = Math.max(smallestSize, Math.ceil(context.dataSize() / 2 ** 30));
  require(isBetween(
    database.storageSizeGB,
    size,
    131_072,
  ), "database.storageSizeGB", `Enter a size from ${size} to 131072 GB.`);
  require(database.name.trim() !== "", "database.name", "Enter a name.");
  const emails = database.contactEmails.split(",").map((one) => one.trim());
  require(database.contactEmails.trim() === "" ||
    emails.every((one) =>
      /^[^\s@]+@[^\s@]+$/.test(one),
    ), "database.contactEmails", "Separate several addresses with commas.");
  require(/^[\w.$-]{1,32}$/.test(
    database.adminUsername,
  ), "database.adminUsername", "Enter a name of up to 32 letters, digits and the signs . _ - $.");
  return errors;
}

const isBetween = (value: unknown, least: number, most: number) =>
  typeof value === "number" && value >= least && value <= most;

function isBlock(text: string): boolean {
  const parts = /^(\d{1,3})\.(\d{1,3})\.(\d{1,3})\.(\d{1,3})\/(\d{1,2})$/.exec(text.trim());
  if (!parts) return false;
  const [bits, ...bytes] = parts.slice(1).map(Number).reverse();
  return bits <= 32 && bytes.every((byte) => byte <= 255);
}

/** What keeps a password from being the administrator's. */
export function passwordProblem(password = "", typed = password): string | undefined {
  const isGood =
    password.length >= 8 &&
    password.length <= 32 &&
    [/\p{Lu}/u, /\p{Ll}/u, /\d/, /[^\p{L}\d\s]/u].every((kind) => kind.test(password));
  if (isGood) return undefined;
  const rule =
    "8 to 32 characters with at least one uppercase and one lowercase letter, a digit and a punctuation character";
  return typed ? `The password needs ${rule}.` : `Enter a password of ${rule}.`;
}

/** The names from the tenancy down, as markup. */
function pathOf(
  { cloud, profile }: TargetContext,
  id: string,
  added?: TargetOptions["hosting"],
): string {
  const all = cloud().compartments(profile());
  const isNew = id === createNew && added !== undefined;
  const names: string[] = isNew ? [added.compartmentName] : [];
  let at: string | null = isNew ? added.parentCompartmentId : id;
  while (at) {
    const found = all.find((one) => one.id === at);
    if (!found) break;
    names.unshift(found.name);
    at = found.compartment_id;
  }
  return names.map(escaped).join(" / ");
}

const escaped = (text: string) => text.replace(/[&<>"]/g, (sign) => `&#${sign.charCodeAt(0)};`);

const recordOf = (value: unknown) =>
  (typeof value === "object" && value !== null && !Array.isArray(value) ? value : {}) as Record<
    string,
    unknown
  >;

/** Known settings with the values that are given; those of another kind are not taken. */
function merged(known: object, given: object): Record<string, unknown> {
  const values = recordOf(given);
  return Object.fromEntries(
    Object.entries(known).map(([name, value]) => {
      const other = values[name];
      if (typeof value === "object" && value !== null)
        return [name, merged(value, recordOf(other))];
      // A number field without a number sends null, which is judged later.
      const isNumber = typeof value === "number" || value === null;
      const fits = isNumber
        ? typeof other === "number" || other === null
        : typeof other === typeof value;
      return [name, fits ? other : value];
    }),
  );
}
