import { parseIntegerText } from "../../base";
import type { Outcome } from "../message-scheduler";
import { action, CommandFamily, query, resultOf, withCommands } from "./command-family";

/** What the backend and the server it came with are. */
export interface BackendInformation {
  architecture: string;
  platform: string;
  major: number;
  minor: number;
  patch: number;
  serverDistribution: string;
  serverMajor: number;
  serverMinor: number;
  serverPatch: number;
}

export interface EndpointProbe {
  kind: "tcp" | "socket" | "pipe";
  status: string;
  target: string;
  message?: string;
}

const backendInformation = query<[], BackendInformation>("gui.core.get_backend_information", {
  returns: (outcome) => {
    const information = { ...(resultOf(outcome) as BackendInformation) };
    for (const part of versionParts) information[part] = parseIntegerText(information[part]);
    return information;
  },
});

const versionParts = [
  "major",
  "minor",
  "patch",
  "serverMajor",
  "serverMinor",
  "serverPatch",
] as const;

const validatePath = action<[path: string]>("gui.core.validate_path");

/** The backend itself, and the machine it runs on. */
export class ShellInterfaceCore extends withCommands(CommandFamily, {
  getLogLevel: query<[], string>("gui.core.get_log_level"),
  setLogLevel: action<[logLevel: string]>("gui.core.set_log_level"),
  getDbTypes: query<[], string[]>("gui.dbConnections.get_db_types"),
  createDatabaseFile: action<[path: string]>("gui.core.create_file"),
  probeLocalConnectionEndpoint: query<
    [kind: EndpointProbe["kind"], target: string, port?: number],
    EndpointProbe
  >("gui.core.probe_local_connection_endpoint", { returns: probeOf }),
  getDebuggerScriptNames: query<[], string[]>("gui.debugger.get_scripts"),
  getDebuggerScriptContent: query<[path: string], string>("gui.debugger.get_script_content"),
}) {
  /** Asked anew at every access. */
  get backendInformation(): Promise<BackendInformation> {
    return this.run(backendInformation);
  }

  /** True when the backend accepts the path of a database file. */
  async validatePath(path: string): Promise<boolean> {
    try {
      await this.run(validatePath, path);
      return true;
    } catch {
      return false;
    }
  }
}

function probeOf(outcome: Outcome): EndpointProbe {
  const { kind, status, target, message } = resultOf(outcome) as Record<string, unknown>;
  return {
    kind: kind as EndpointProbe["kind"],
    status: String(status),
    target: String(target ?? ""),
    ...(message !== undefined && message !== null && { message: String(message) }),
  };
}
