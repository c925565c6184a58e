import { generateKeyPairSync, randomUUID } from "node:crypto";
import { existsSync, mkdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import {
  MigrationSubStepId as Id,
  MigrationConnectivity,
  type MigrationSummary,
  MigrationType,
  type MigrationWorkStage,
} from "../../../../protocol/migration-records";
import { type CloudAccounts, type CloudProfile, cloudId } from "../cloud/accounts";
import { waitSeconds } from "../cloud/clock";
import { EngineError, errorCode } from "../engines/engine";
import { addedServers } from "../engines/ostra/session/added-server";
import { DatabaseSession, type SessionServices } from "../sessions/database-session";
import { brokenViews, chosenObjects, unreadableTables } from "./checks";
import { setReadOnly } from "./copying/follow";
import { takeBack } from "./copying/load";
import { readManifest } from "./copying/manifest";
import { type CopyingTask, keyFile, runCopying } from "./copying/tasks";
import { bucketName, hasCluster, jumpHostName } from "./preview";
import type { StoredProject } from "./projects";
import type { Selection } from "./selection";
import type { Source } from "./source";
import { createNew, type TargetOptions } from "./target-options";

/** Everything that the plan has settled. */
export interface Job {
  /** That of the plan: a newer one begins everything anew. */
  revision: number;
  project: StoredProject;
  source: Source;
  sourceInfo: { host: string; port: number; version: string };
  selection: Selection;
  accounts: string[];
  type: MigrationType;
  connectivity: MigrationConnectivity;
  profile: CloudProfile;
  region: string;
  target: TargetOptions;
  adminPassword?: string;
}

/** What the work has made so far. It outlives the process, so that nothing is made twice. */
export interface Made {
  compartmentId?: string;
  networkId?: string;
  bucketId?: string;
  jumpHostId?: string;
  dbSystemId?: string;
  /** Of the new server. */
  address?: string;
  /** Lies in its folder, too: a project from elsewhere must not take another server for its own. */
  serverKey?: string;
  /** Schemas that were read-only at the source, and will be again when no changes follow any more. */
  readOnly?: string[];
}

export interface StageWork {
  job: Job;
  /** The migration's own folder. */
  folder: string;
  made: Made;
  summary: MigrationSummary;
  cloud: CloudAccounts;
  sessions: SessionServices;
  signal: AbortSignal;
  /** Writes down what was made so far, for a stage that may be interrupted half-way. */
  save(): void;
  log(text: string): void;
  progress(
    change: Partial<Pick<MigrationWorkStage, "current" | "total" | "message" | "info">>,
  ): void;
}

export interface Stage {
  id: Id;
  isEnabled(settings: Settings): boolean;
  run(work: StageWork): Promise<void>;
}

export type Settings = Pick<Job, "target" | "type" | "connectivity">;

/** The account of the jump host's image. */
const jumpHostUser = "quor";

const always = () => true;
const isHot = ({ type }: Settings) => type === MigrationType.HOT;
const isDirect = (job: Settings) =>
  isHot(job) && job.connectivity === MigrationConnectivity.SITE_TO_SITE;

/** The cloud takes its time, in which the user may change his mind. */
async function wait({ signal, progress }: StageWork, message: string, seconds: number) {
  progress({ message });
  for (let passed = 0; passed < seconds; passed += 0.25) {
    signal.throwIfAborted();
    await waitSeconds(0.25);
  }
  signal.throwIfAborted();
}

const waiting = (message: string, seconds: number) => (work: StageWork) =>
  wait(work, message, seconds);

/** All stages in their order. */
export const stages: readonly Stage[] = [
  { id: Id.PROVISION_VCN, isEnabled: ({ target }) => target.hosting.createVcn, run: makeNetwork },
  {
    id: Id.PROVISION_COMPARTMENT,
    isEnabled: ({ target }) => target.hosting.compartmentId === createNew,
    run: makeCompartment,
  },
  { id: Id.PROVISION_COMPUTE, isEnabled: always, run: makeJumpHost },
  { id: Id.PROVISION_BUCKET, isEnabled: always, run: makeBucket },
  { id: Id.PROVISION_HELPER, isEnabled: always, run: waiting("Preparing the jump host…", 1) },
  { id: Id.PROVISION_DBSYSTEM, isEnabled: always, run: makeDbSystem },
  {
    id: Id.PROVISION_VANTOR_CLUSTER,
    isEnabled: ({ target }) => hasCluster(target.database),
    run: waiting("Starting the nodes of the cluster…", 2),
  },
  { id: Id.DUMP, isEnabled: always, run: exportData },
  { id: Id.LOAD, isEnabled: always, run: importData },
  { id: Id.CONNECT_DBSYSTEM, isEnabled: always, run: signInAtTarget },
  {
    id: Id.ENABLE_CRASH_RECOVERY,
    isEnabled: always,
    run: waiting("Switching crash recovery on…", 0.5),
  },
  {
    id: Id.ENABLE_HA,
    isEnabled: ({ target }) => target.database.enableHA,
    run: waiting("Starting two instances that stand by…", 2),
  },
  {
    id: Id.CREATE_SSH_TUNNEL,
    isEnabled: (job) => isHot(job) && !isDirect(job),
    run: openTunnel,
  },
  {
    id: Id.CHECK_DIRECT_NETWORK,
    isEnabled: isDirect,
    run: waiting("Trying to reach the source…", 1),
  },
  { id: Id.CREATE_CHANNEL, isEnabled: isHot, run: createChannel },
  { id: Id.CONGRATS, isEnabled: always, run: async () => {} },
  { id: Id.MONITOR_CHANNEL, isEnabled: isHot, run: followChanges },
];

/** A compartment below the tenancy, made unless there is one of that name. */
function compartmentNamed({ cloud, job, log }: StageWork, name: string, description: string) {
  const { profile } = job;
  const known = cloud
    .compartments(profile)
    .find((one) => one.name === name && one.compartment_id === profile.tenancy);
  if (known) return known.id;
  const id = cloudId("compartment", profile.namespace, randomUUID());
  cloud.add(profile, "compartments", { id, name, description, compartment_id: profile.tenancy });
  log(`Made the compartment "${name}"`);
  return id;
}

async function makeNetwork(work: StageWork): Promise<void> {
  const { made, cloud, job, log } = work;
  await wait(work, "Making the network…", 1);
  if (made.networkId) return;
  const { vcnName, networkCompartmentName } = job.target.hosting;
  const compartment_id = compartmentNamed(work, networkCompartmentName, "Networks");
  const network = (kind: string) => cloudId(kind, job.profile.namespace, randomUUID());
  const vcn_id = network("network");
  cloud.add(job.profile, "networks", { id: vcn_id, display_name: vcnName, compartment_id });
  for (const display_name of ["OstraSubnet", "JumpHostSubnet"]) {
    cloud.add(job.profile, "subnets", {
      id: network("subnet"),
      display_name,
      vcn_id,
      compartment_id,
    });
  }
  made.networkId = vcn_id;
  log(`Made the network "${vcnName}" with a private and a public subnet`);
}

async function makeCompartment(work: StageWork): Promise<void> {
  await wait(work, "Making the compartment…", 0.5);
  const { compartmentName } = work.job.target.hosting;
  work.made.compartmentId ??= compartmentNamed(work, compartmentName, "DB Systems");
}

const compartmentOf = ({ made, job }: StageWork) =>
  job.target.hosting.compartmentId === createNew
    ? made.compartmentId!
    : job.target.hosting.compartmentId;

async function makeJumpHost(work: StageWork): Promise<void> {
  const { made, cloud, job, folder, summary, log } = work;
  await wait(work, "Starting the jump host…", 1);
  const place = join(folder, "ssh");
  const key = join(place, "id_rsa");
  if (!existsSync(place)) mkdirSync(place, { mode: 0o700 });
  if (!existsSync(key)) {
    const { privateKey } = generateKeyPairSync("rsa", { modulusLength: 2048 });
    writeFileSync(key, privateKey.export({ type: "pkcs1", format: "pem" }), { mode: 0o600 });
  }
  if (!made.jumpHostId) {
    const id = cloudId("instance", job.profile.namespace, randomUUID());
    const fields = { id, display_name: jumpHostName, compartment_id: compartmentOf(work) };
    cloud.add(job.profile, "computeInstances", fields);
    made.jumpHostId = id;
    log(`Started the jump host "${jumpHostName}"`);
  }
  Object.assign(summary, {
    jumpHostId: made.jumpHostId,
    // An address that leads nowhere: this cloud has no machines.
    jumpHostPublicIP: "203.0.113.10",
    jumpHostKeyPath: key,
    createdJumpHost: true,
  } satisfies MigrationSummary);
}

async function makeBucket(work: StageWork): Promise<void> {
  const { made, cloud, job, summary, log } = work;
  await wait(work, "Making the bucket…", 0.5);
  const name = bucketName(job.project.id);
  const { namespace } = job.profile;
  if (!made.bucketId) {
    const id = cloudId("bucket", namespace, name);
    cloud.add(job.profile, "buckets", { id, name, namespace, compartment_id: compartmentOf(work) });
    made.bucketId = id;
    log(`Made the bucket "${name}"`);
  }
  Object.assign(summary, { bucketName: name, bucketNamespace: namespace, createdBucket: true });
}

/** The new server lies on this machine, where it answers at an address of its own. */
async function makeDbSystem(work: StageWork): Promise<void> {
  const { made, cloud, job, summary, log, save, sessions } = work;
  const { name, adminUsername, vantorClusterSize } = job.target.database;
  await wait(work, "Making the DB System…", 3);
  const folderOf = (address: string) => sessions.dataFolder("Ostra", { host: address });
  if (!made.serverKey) {
    made.serverKey = randomUUID();
    save();
  }
  if (!made.address) {
    // Of an attempt that ended before anybody learned of its server. That may have another password.
    const earlier = ownServer(made, sessions);
    if (earlier) rmSync(earlier, { recursive: true, force: true });
    const address = addedServers.find((one) => !existsSync(folderOf(one)));
    if (!address) throw new Error("This machine has no address left for another server.");
    const args = {
      folder: folderOf(address),
      key: made.serverKey,
      user: adminUsername,
      password: job.adminPassword ?? "",
    };
    await copy(work, { name: "provision", args });
    made.address = address;
  }
  if (!made.dbSystemId) {
    const id = cloudId("dbsystem", job.profile.namespace, randomUUID());
    cloud.add(job.profile, "dbSystems", {
      id,
      display_name: name,
      description: `Migrated from ${job.sourceInfo.host}:${job.sourceInfo.port}`,
      compartment_id: compartmentOf(work),
      lifecycle_details: null,
      is_supported_for_vtx_cluster: true,
      is_supported_for_analytics_cluster: true,
      ...(hasCluster(job.target.database) && {
        vantor_cluster: { cluster_size: vantorClusterSize, lifecycle_state: "ACTIVE" },
      }),
      endpoints: [{ ip_address: made.address, port: 3306 }],
      admin_username: adminUsername,
    });
    made.dbSystemId = id;
    log(`Made the DB System "${name}" at ${made.address}`);
  }
  const compartment = cloud.compartment(job.profile, compartmentOf(work));
  Object.assign(summary, {
    dbSystemName: name,
    dbSystemIP: made.address,
    adminUser: adminUsername,
    fullCompartmentName: compartment.name,
  } satisfies MigrationSummary);
}

async function copy({ signal, log, progress }: StageWork, task: CopyingTask): Promise<void> {
  await runCopying(task, signal, ({ log: line, progress: change, channel }) => {
    if (line !== undefined) log(line);
    if (change) progress(change);
    if (!channel) return;
    const { backlog: gtidBacklogSize, status, details } = channel;
    progress({ info: { gtidBacklogSize, status, details } });
  });
}

const targetOf = ({ made, sessions }: StageWork) =>
  sessions.dataFolder("Ostra", { host: made.address });

const dumpOf = ({ folder }: StageWork) => join(folder, "dump");

async function exportData(work: StageWork): Promise<void> {
  const { job, signal, progress, log } = work;
  const { source, accounts } = job;
  progress({ message: "Checking the rights of the source account…" });
  // The copies are made from the server's files, which know no rights.
  const [[unreadable], broken] = await source.whileWanted(signal, async () => {
    const isChosen = await chosenObjects(source, job.selection);
    const unreadable = await unreadableTables(source, isChosen);
    return [unreadable, await brokenViews(source, isChosen)];
  });
  if (unreadable) {
    const { schema, name } = unreadable;
    throw new Error(`The source account may not read the table "${schema}.${name}".`);
  }
  log(`Exporting from ${job.sourceInfo.host}:${job.sourceInfo.port}`);
  // Of a dump that is gone. Parts of two would not fit together.
  takeBack(targetOf(work), job.target.database.adminUsername);
  const args = { ...(await dumpTask(work)), brokenViews: broken, accounts };
  await copy(work, { name: "dump", args });
}

const dumpTask = async (work: StageWork) => {
  const { source, selection } = work.job;
  return {
    source: source.folder,
    dump: dumpOf(work),
    selection: selection.toJSON(),
    visible: await source.visible(),
  };
};

async function importData(work: StageWork): Promise<void> {
  const { made, summary, job } = work;
  const target = targetOf(work);
  const admin = job.target.database.adminUsername;
  await copy(work, { name: "load", args: { dump: dumpOf(work), target, admin } });
  made.readOnly = readManifest(dumpOf(work)).schemas.flatMap(({ name, read_only }) =>
    read_only ? name : [],
  );
  if (isHot(job)) setReadOnly(target, () => true);
  // The assistant takes this for the sign that everything has arrived.
  summary.dbSystemId = made.dbSystemId;
}

async function signInAtTarget({ made, summary, job, sessions, log }: StageWork): Promise<void> {
  const user = job.target.database.adminUsername;
  const options = { host: made.address, port: 3306, user };
  const target = { dbType: "Ostra", options, password: job.adminPassword };
  try {
    const session = await DatabaseSession.open(target, sessions);
    summary.dbSystemVersion = session.info.version;
    await session.close();
    log(`Signed in as ${user}`);
  } catch (error) {
    const isRefused = error instanceof EngineError && error.code === errorCode.accessDenied;
    if (!isRefused) throw error;
    // After a restart nobody knows the password that was typed for the new server.
    log(`WARNING: Nobody has signed in. Try ${user} with the password that you have chosen.`);
  }
}

/** Both servers are on this machine, so a tunnel has nothing to do but to be shown. */
async function openTunnel(work: StageWork): Promise<void> {
  const { job, summary, progress, log } = work;
  if (job.connectivity === MigrationConnectivity.LOCAL_SSH_TUNNEL) {
    await wait(work, "Opening the tunnel…", 1);
  } else {
    const { host, port } = job.sourceInfo;
    const { jumpHostKeyPath, jumpHostPublicIP } = summary;
    const way = `-N -R 3306:${host}:${port} ${jumpHostUser}@${jumpHostPublicIP}`;
    progress({ info: { command: `ssh -i "${jumpHostKeyPath}" -oIdentityAgent=none ${way}` } });
    await wait(work, "Waiting for the source to be reached…", 10);
  }
  log("The source can be reached through the tunnel");
}

async function createChannel(work: StageWork): Promise<void> {
  const { log } = work;
  setReadOnly(targetOf(work), () => true);
  await wait(work, "Creating the channel…", 1);
  log("Created the channel. The schemas of the new DB System are read-only until it ends.");
}

/** Goes on until somebody ends it. */
async function followChanges(work: StageWork): Promise<void> {
  const { job } = work;
  const target = targetOf(work);
  setReadOnly(target, () => true);
  const admin = job.target.database.adminUsername;
  const withAccounts = (await job.source.accounts()).length > 0;
  const args = { ...(await dumpTask(work)), target, admin, withAccounts };
  await copy(work, { name: "follow", args });
}

/** Nothing follows any more: from now on the new server is one like any other. */
export function endChannel(made: Made, sessions: SessionServices): void {
  const folder = ownServer(made, sessions);
  const { readOnly } = made;
  if (folder && readOnly) setReadOnly(folder, (name) => readOnly.includes(name));
}

/** The folder of the server that a migration has made, if it is still there. */
export function ownServer(
  { address, serverKey }: Made,
  { dataFolder }: SessionServices,
): string | undefined {
  if (!serverKey) return undefined;
  return (address ? [address] : addedServers)
    .map((host) => dataFolder("Ostra", { host }))
    .find((folder) => {
      const file = join(folder, keyFile);
      return existsSync(file) && readFileSync(file, "utf8") === serverKey;
    });
}

/** Takes away what an unfinished migration has made, before another plan makes its own. */
export async function discard(
  made: Made,
  cloud: CloudAccounts,
  sessions: SessionServices,
): Promise<void> {
  const { networkId, bucketId, jumpHostId, dbSystemId } = made;
  for (const id of [networkId, bucketId, jumpHostId, dbSystemId]) if (id) cloud.remove(id);
  const folder = ownServer(made, sessions);
  if (!folder) return;
  const { registry } = sessions;
  for (const { id } of registry.list(folder)) await registry.kill(folder, id, "session");
  rmSync(folder, { recursive: true, force: true });
}
