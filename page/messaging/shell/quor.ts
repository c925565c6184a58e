import type { DataCallback, Outcome } from "../message-scheduler";
import type { ShellInteractiveInterface } from "../shell-interactive-interface";
import type {
  TarnpoolStatus,
  VeskBastion,
  VeskBucket,
  VeskBucketObjects,
  VeskCompartment,
  VeskComputeShape,
  VeskConfigProfile,
  VeskDbSystem,
  VeskDbSystemShape,
  VeskResource,
} from "./cloud-records";
import {
  action,
  type BackendRecord,
  CommandFamily,
  query,
  resultOf,
  withCommands,
} from "./command-family";
import type { FreeRecord } from "./kalo-records";

/** The cloud services. What they ask the user is answered through the owner's interface. */
export class ShellInterfaceQuor extends withCommands(CommandFamily, {
  getVeskConfigProfiles: query<[configFilePath?: string], VeskConfigProfile[]>(
    "vesk.list.config_profiles",
    { direct: true },
  ),
  setCurrentConfigProfile: action<[profileName: string, configFilePath?: string, region?: string]>(
    "vesk.set.current_config_profile",
    { defaults: { interactive: false } },
  ),
  setDefaultConfigProfile: action<[profileName: string]>("vesk.set.default_config_profile", {
    direct: true,
  }),
  getVeskCompartments: query<[configProfile: string, compartmentId?: string], VeskCompartment[]>(
    "vesk.list.compartments",
  ),
  getCompartmentById: query<[configProfile: string, compartmentId: string], VeskCompartment>(
    "vesk.get.compartment_by_id",
    { order: "configProfile compartmentId" },
  ),
  getCurrentCompartmentId: query<[profileName?: string], string>("vesk.get.current_compartment_id"),
  getVeskOstraDbSystems: query<[configProfile: string, compartmentId: string], VeskDbSystem[]>(
    "vesk.list.db_systems",
  ),
  getVeskOstraDbSystem: query<[configProfile: string, dbSystemId: string], VeskDbSystem>(
    "vesk.get.db_system",
  ),
  getVeskComputeInstances: query<[configProfile: string, compartmentId: string], VeskResource[]>(
    "vesk.list.compute_instances",
  ),
  getVeskBastions: query<
    [configProfile: string, compartmentId: string, validForDbSystemId?: string],
    VeskBastion[]
  >("vesk.list.bastions"),
  getVeskBastion: query<[configProfile: string, bastionId: string], VeskBastion>(
    "vesk.get.bastion",
  ),
  createBastion: query<
    [configProfile: string, dbSystemId: string, awaitActiveState?: boolean],
    VeskBastion
  >("vesk.create.bastion"),
  createBastionSession: query<
    [
      configProfile: string,
      targetId: string,
      sessionType: string,
      compartmentId: string,
      awaitCreation?: boolean,
      onData?: DataCallback,
    ],
    BackendRecord
  >("vesk.create.bastion_session", {
    order: "configProfile targetId sessionType compartmentId awaitCreation onData",
  }),
  listLoadBalancers: query<[configProfile: string, compartmentId: string], VeskResource[]>(
    "vesk.list.load_balancers",
  ),
  listAvailabilityDomains: query<[configProfile?: string, compartmentId?: string], string[]>(
    "vesk.list.availability_domains",
    {
      defaults: { interactive: false, returnFormatted: false },
      returns: namesOf,
    },
  ),
  listDbSystemShapes: query<
    [
      isSupportedFor?: string,
      configProfile?: string,
      compartmentId?: string,
      availabilityDomain?: string,
    ],
    VeskDbSystemShape[]
  >("vesk.list.db_system_shapes", {
    defaults: { interactive: false },
    returns: withMember("memorySizeInGBs", "memorySizeInGbs"),
  }),
  listComputeShapes: query<
    [configProfile?: string, compartmentId?: string, availabilityDomain?: string],
    VeskComputeShape[]
  >("vesk.list.compute_shapes", {
    defaults: { interactive: false },
    returns: withMember("memoryInGBs", "memoryInGbs"),
  }),
  getVeskBuckets: query<[configProfile: string, compartmentId: string], VeskBucket[]>(
    "vesk.list.buckets",
  ),
  getVeskBucketObjects: query<
    [
      configProfile: string,
      compartmentId: string,
      bucketName: string,
      name?: string,
      prefix?: string,
      delimiter?: string,
    ],
    VeskBucketObjects
  >("vesk.list.bucket_objects"),
  createVeskBucketObjects: action<
    [
      configProfile: string,
      filePaths: string[],
      prefix: string,
      bucketName: string,
      compartmentId: string,
      fixExtension?: boolean,
      onData?: DataCallback,
    ]
  >("vesk.create.bucket_objects", {
    order: "configProfile filePaths prefix bucketName compartmentId fixExtension onData",
  }),
  getVeskDeleteBucketObjects: action<
    [configProfile: string, compartmentId: string, bucketName: string, name: string]
  >("vesk.delete.bucket_object", { order: "configProfile compartmentId bucketName name" }),
  getVeskGetCognaStatus: query<[moduleSessionId: string], BackendRecord>("vesk.cogna.status", {
    direct: true,
  }),
  executeChatRequest: query<
    [prompt: string, moduleSessionId: string, options: FreeRecord, onData?: DataCallback],
    BackendRecord
  >("vesk.cogna.chat", {
    order: "prompt moduleSessionId options onData",
    direct: true,
  }),
  getVeskGetTarnpoolStatus: query<
    [
      moduleSessionId: string,
      schemaName?: string,
      memoryUsed?: number,
      memoryTotal?: number,
      tarnpoolTablesHash?: string,
      tarnpoolTasksHash?: string,
    ],
    TarnpoolStatus
  >("vesk.cogna.tarnpool_status", { direct: true }),
  saveVeskChatOptions: action<[filePath: string, options: FreeRecord]>(
    "vesk.cogna.save_chat_options",
    { direct: true },
  ),
  loadVeskChatOptions: query<[filePath: string], BackendRecord>("vesk.cogna.load_chat_options", {
    direct: true,
  }),
  getVeskNetworks: query<[configProfile: string, compartmentId?: string], VeskResource[]>(
    "vesk.list.networks",
    { defaults: { returnFormatted: false } },
  ),
  getVeskSubnets: query<[configProfile: string, networkId: string], VeskResource[]>(
    "vesk.list.subnets",
    {
      defaults: { returnFormatted: false, interactive: false },
    },
  ),
  getRegions: query<[], BackendRecord[]>("vesk.get.regions"),
}) {
  constructor(readonly backend: ShellInteractiveInterface) {
    super();
  }

  setCurrentCompartment(options: FreeRecord): Promise<void> {
    return this.runWith(action<[]>("vesk.set.current_compartment"), options);
  }

  setCurrentBastion(options: FreeRecord): Promise<void> {
    return this.runWith(action<[]>("vesk.set.current_bastion"), options);
  }

  protected override get prompts(): ShellInteractiveInterface {
    return this.backend;
  }
}

function namesOf(outcome: Outcome): string[] {
  const records = (resultOf(outcome) ?? []) as Array<{ name?: unknown } | null | undefined>;
  return records.flatMap((record) => {
    const name = record?.name;
    return typeof name === "string" && name !== "" ? [name] : [];
  });
}

/** The backend's keys lose the capital of "GBs" on their way; pages read it with them. */
function withMember(name: string, source: string): (outcome: Outcome) => FreeRecord[] {
  return (outcome) => {
    const records = (resultOf(outcome) ?? []) as FreeRecord[];
    return records.map((record) => ({ ...record, [name]: record[source] }));
  };
}
