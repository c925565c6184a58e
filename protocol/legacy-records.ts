/**
 * What page and backend tell each other about the configuration of older tools. On the wire their
 * keys are in snake case.
 */

/** What wants attention, e.g. a file that cannot be read. */
export interface LegacyImportIssue {
  item: string;
  message: string;
}

export interface LegacyConnections {
  /** Connections wait to be imported. */
  connectionsPending: boolean;
  /** How many wait. */
  connectionCount: number;
  issues: LegacyImportIssue[];
}

/** A place with projects of the older migration assistant. */
export interface LegacyProjectSource {
  id: string;
  label: string;
  /** Projects that wait to be copied. */
  projectCount: number;
  /** Projects that failed validation. */
  issueCount: number;
  copyPending: boolean;
}

/** What older tools have left to import. A kind that nothing was found of is absent. */
export interface LegacyDiscovery {
  davenloft?: LegacyConnections;
  vscode?: LegacyConnections & { profileCount: number; logFileCount: number };
  projects?: {
    sources: LegacyProjectSource[];
    /** SSH keys of jump host instances. */
    sshKeyCount: number;
    issues: LegacyImportIssue[];
  };
}

export type LegacyImportPhase =
  "davenloftConnections" | "vscodeConnections" | "vscodeLogCleanup" | "migrationAssistantProjects";

/** What one phase of an import did. */
export interface LegacyImportReport {
  phase: LegacyImportPhase;
  /** The project source that it is about. */
  sourceId?: string;
  imported: number;
  /** Known connections that gained options. */
  merged: number;
  skipped: number;
  warnings: LegacyImportIssue[];
  failed: LegacyImportIssue[];
  /** What became of the originals. */
  cleanup?: { deleted: number; retained: number; failed: LegacyImportIssue[] };
}

export interface LegacyProjectOptions {
  sourceIds: string[];
  deleteSources: boolean;
  copySshKeys: boolean;
  deleteSshKeys: boolean;
}
