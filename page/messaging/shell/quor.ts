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
    { kwargs: "configFilePath", direct: true },
  ),
  setCurrentConfigProfile: action<[profileName: string, configFilePath?: string, region?: string]>(
    "vesk.set.current_config_profile",
    { args: "profileName configFilePath region interactive", defaults: { interactive: false } },
  ),
  setDefaultConfigProfile: action<[profileName: string]>("vesk.set.default_config_profile", {
    args: "profileName",
    direct: true,
  }),
  getVeskCompartments: query<[configProfile: string, compartmentId?: string], VeskCompartment[]>(
    "vesk.list.compartments",
    { kwargs: "configProfile compartmentId" },
  ),
  getCompartmentById: query<[configProfile: string, compartmentId: string], VeskCompartment>(
    "vesk.get.compartment_by_id",
    { args: "compartmentId", kwargs: "configProfile", order: "configProfile compartmentId" },
  ),
  getCurrentCompartmentId: query<[profileName?: string], string>(
    "vesk.get.current_compartment_id",
    { kwargs: "profileName" },
  ),
  getVeskOstraDbSystems: query<[configProfile: string, compartmentId: string], VeskDbSystem[]>(
    "vesk.list.db_systems",
    { kwargs: "configProfile compartmentId" },
  ),
  getVeskOstraDbSystem: query<[configProfile: string, dbSystemId: string], VeskDbSystem>(
    "vesk.get.db_system",
    { kwargs: "configProfile dbSystemId" },
  ),
  getVeskComputeInstances: query<[configProfile: string, compartmentId: string], VeskResource[]>(
    "vesk.list.compute_instances",
    { kwargs: "configProfile compartmentId" },
  ),
  getVeskBastions: query<
    [configProfile: string, compartmentId: string, validForDbSystemId?: string],
    VeskBastion[]
  >("vesk.list.bastions", { kwargs: "configProfile compartmentId validForDbSystemId" }),
  getVeskBastion: query<[configProfile: string, bastionId: string], VeskBastion>(
    "vesk.get.bastion",
    { kwargs: "configProfile bastionId" },
  ),
  createBastion: query<
    [configProfile: string, dbSystemId: string, awaitActiveState?: boolean],
    VeskBastion
  >("vesk.create.bastion", { kwargs: "configProfile dbSystemId awaitActiveState" }),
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
    kwargs: "configProfile targetId sessionType compartmentId awaitCreation",
    order: "configProfile targetId sessionType compartmentId awaitCreation onData",
  }),
  listLoadBalancers: query<[configProfile: string, compartmentId: string], VeskResource[]>(
    "vesk.list.load_balancers",
    { kwargs: "configProfile compartmentId" },
  ),
  listAvailabilityDomains: query<[configProfile?: string, compartmentId?: string], string[]>(
    "vesk.list.availability_domains",
    {
      kwargs: "configProfile compartmentId interactive returnFormatted",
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
    kwargs: "isSupportedFor configProfile compartmentId availabilityDomain interactive",
    defaults: { interactive: false },
    returns: withMember("memorySizeInGBs", "memorySizeInGbs"),
  }),
  listComputeShapes: query<
    [configProfile?: string, compartmentId?: string, availabilityDomain?: string],
    VeskComputeShape[]
  >("vesk.list.compute_shapes", {
    kwargs: "configProfile compartmentId availabilityDomain interactive",
    defaults: { interactive: false },
    returns: withMember("memoryInGBs", "memoryInGbs"),
  }),
  getVeskBuckets: query<[configProfile: string, compartmentId: string], VeskBucket[]>(
    "vesk.list.buckets",
    { kwargs: "configProfile compartmentId" },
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
  >("vesk.list.bucket_objects", {
    kwargs: "configProfile compartmentId bucketName name prefix delimiter",
  }),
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
    args: "filePaths prefix",
    kwargs: "configProfile bucketName compartmentId fixExtension",
    order: "configProfile filePaths prefix bucketName compartmentId fixExtension onData",
  }),
  getVeskDeleteBucketObjects: action<
    [configProfile: string, compartmentId: string, bucketName: string, name: string]
  >("vesk.delete.bucket_object", {
    args: "name",
    kwargs: "configProfile compartmentId bucketName",
    order: "configProfile compartmentId bucketName name",
  }),
  getVeskGetCognaStatus: query<[moduleSessionId: string], BackendRecord>("vesk.cogna.status", {
    args: "moduleSessionId",
    direct: true,
  }),
  executeChatRequest: query<
    [prompt: string, moduleSessionId: string, options: FreeRecord, onData?: DataCallback],
    BackendRecord
  >("vesk.cogna.chat", {
    args: "prompt",
    kwargs: "moduleSessionId options",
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
  >("vesk.cogna.tarnpool_status", {
    kwargs: `moduleSessionId schemaName memoryUsed memoryTotal tarnpoolTablesHash
      tarnpoolTasksHash`,
    direct: true,
  }),
  saveVeskChatOptions: action<[filePath: string, options: FreeRecord]>(
    "vesk.cogna.save_chat_options",
    { args: "filePath", kwargs: "options", direct: true },
  ),
  loadVeskChatOptions: query<[filePath: string], BackendRecord>("vesk.cogna.load_chat_options", {
    args: "filePath",
    direct: true,
  }),
  getVeskNetworks: query<[configProfile: string, compartmentId?: string], VeskResource[]>(
    "vesk.list.networks",
    { kwargs: "configProfile compartmentId returnFormatted", defaults: { returnFormatted: false } },
  ),
  getVeskSubnets: query<[configProfile: string, networkId: string], VeskResource[]>(
    "vesk.list.subnets",
    {
      kwargs: "configProfile networkId returnFormatted interactive",
      defaults: { returnFormatted: false, interactive: false },
    },
  ),
  getRegions: query<[], BackendRecord[]>("vesk.get.regions", { args: "" }),
}) {
  constructor(readonly backend: ShellInteractiveInterface) {
    super();
  }

  setCurrentCompartment(options: FreeRecord): Promise<void> {
    const kwargs = Object.keys(options).join(" ");
    return this.runWith(action<[]>("vesk.set.current_compartment", { kwargs }), options);
  }

  setCurrentBastion(options: FreeRecord): Promise<void> {
    const kwargs = Object.keys(options).join(" ");
    return this.runWith(action<[]>("vesk.set.current_bastion", { kwargs }), options);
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
