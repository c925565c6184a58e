/** The cloud records of the backend, with the fields that pages rely on. */

export interface VeskConfigProfile {
  profile: string;
  region: string;
  /** The id of the tenancy's root compartment. */
  tenancy: string;
  isCurrent: boolean;
}

export interface VeskCompartment {
  id: string;
  name: string;
  /** The id of the compartment above. */
  compartmentId?: string;
  isCurrent?: boolean;
}

export interface VeskDbSystem {
  id: string;
  displayName: string;
  description?: string;
  compartmentId?: string;
  lifecycleState: string;
  lifecycleDetails?: string;
  isSupportedForVtxCluster?: boolean;
  isSupportedForAnalyticsCluster?: boolean;
  vantorCluster?: { clusterSize: number; lifecycleState: string };
  endpoints?: Array<{ ipAddress?: string; port?: number }>;
  adminUsername?: string;
}

export interface VeskResource {
  id: string;
  displayName?: string;
  lifecycleState?: string;
}

export interface VeskBastion {
  id: string;
  name: string;
  isCurrent?: boolean;
  lifecycleState?: string;
}

export interface VeskBucket {
  name: string;
  namespace: string;
  compartmentId: string;
}

export interface VeskBucketObjects {
  /** One level below the prefix asked for, each ending with "/". */
  prefixes: string[];
  objects: Array<{ name: string; size: number; timeModified: string }>;
}

export interface VeskDbSystemShape {
  name: string;
  isSupportedFor: string[];
  memorySizeInGBs: number;
  [member: string]: unknown;
}

export interface VeskComputeShape {
  shape: string;
  ncpus: number;
  memoryInGBs: number;
  memoryOptions?: { minInGBs: number; maxInGBs: number };
  ncpuOptions?: { min: number; max: number };
  networkingBandwidthInGbps?: number;
  processorDescription?: string;
  [member: string]: unknown;
}

export interface TarnpoolStatus {
  memoryStatus?: { memoryTotal: number; memoryUsed: number };
  tableStatus?: { tables: TarnpoolTable[]; hash: string };
  taskStatus?: { tasks: TarnpoolTask[]; hash: string };
}

export interface TarnpoolTable {
  schemaName: string;
  tableName: string;
  loaded: boolean;
  progress: number;
  rows: number;
  dataLength: number;
  lastChange: string;
  comment: string;
}

export interface TarnpoolTask {
  id: string;
  schemaName?: string;
  name: string;
  alias: string;
  status: string;
  description: string;
  startingTime: string;
  estimatedCompletionTime: string;
  estimatedRemainingTime: number;
  logTime: string;
  message: string;
  progress: number;
  items: Array<{ tableName: string; progress: number; uri: string }>;
}
