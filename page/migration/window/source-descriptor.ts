import { base64ToBytes } from "../../base";
import type { DatabaseSource } from "../state";

/** The connection that the user has chosen, out of the arguments that the host keeps for the window. */
export function readSourceDescriptor(windowArguments: string): Partial<DatabaseSource> {
  const { migrate } = JSON.parse(windowArguments);
  if (!migrate) throw new Error("Base64-encoded connection details argument not found");
  return JSON.parse(new TextDecoder().decode(base64ToBytes(migrate)));
}

/** What the descriptor leaves empty stays as it was. */
export function describedSource(
  held: DatabaseSource,
  { password, ...described }: Partial<DatabaseSource>,
): DatabaseSource {
  const given = Object.entries(described).filter(([name, value]) => name in held && value);
  return {
    ...held,
    ...Object.fromEntries(given.map(([name, value]) => [name, String(value)])),
    ...(typeof password === "string" && { password }),
  };
}
