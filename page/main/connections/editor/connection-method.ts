import { bastionMethodCaption, socketMethodCaption, sshMethodCaption } from "../../../app";
import { type ConnectionDetails, ConnectionScheme } from "../../../base";

/** The ways to an Ostra server, as the editor offers them. */
export const connectionMethods: readonly string[] = [
  ConnectionScheme.Ostra,
  socketMethodCaption,
  sshMethodCaption,
  bastionMethodCaption,
  ConnectionScheme.Ostrax,
];

export function connectionMethod({ options, useQUOR, useSSH }: ConnectionDetails): string {
  if (options.socket !== undefined) return socketMethodCaption;
  if (useSSH) return sshMethodCaption;
  if (useQUOR) return bastionMethodCaption;
  return options.scheme ?? ConnectionScheme.Ostra;
}

/** Reads from the options whether a tunnel leads to the server. */
export function tunnelFlags({ options }: ConnectionDetails): {
  useSSH: boolean;
  useQUOR: boolean;
} {
  const isRemote = options.socket === undefined;
  const useSSH = isRemote && options.ssh !== undefined;
  return { useSSH, useQUOR: isRemote && !useSSH && options["ostra-db-system-id"] !== undefined };
}

/** Which sections of the editor belong to a method. */
export function methodContexts(method: string): string[] {
  if (method === sshMethodCaption) return ["useSSH"];
  return method === bastionMethodCaption ? ["useVESK"] : [];
}

/** A picture of the way. */
export function connectionPathCaption(method: string): string {
  const steps = paths[method] ?? ["── tcp ──▻"];
  return `Davenloft  ${steps.join("  ")}  Ostra`;
}

const paths: Record<string, string[]> = {
  [socketMethodCaption]: ["── socket ──▻"],
  [sshMethodCaption]: ["───▻", "SSH Host", "───▻"],
  [bastionMethodCaption]: ["───▻", "Bastion", "───▻"],
  [ConnectionScheme.Ostrax]: ["── tcp/X protocol ──▻"],
};

export function defaultPort(method: string): number {
  return method === ConnectionScheme.Ostrax ? 33060 : 3306;
}

/** A port that the user has chosen stays; a default one follows the method. */
export function portForMethod(method: string, port?: number): number {
  return port === undefined || port === 3306 || port === 33060 ? defaultPort(method) : port;
}
