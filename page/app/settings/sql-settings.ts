import { clampRowPacketSize } from "../../base";
import { versionNumber } from "../connections/connection-endpoints";
import { Settings } from "./settings";

/** How many rows a result page holds; nothing when the user wants all rows at once. */
export function resultPageSize(): number | undefined {
  const size = Settings.get<number>("sql.limitRowCount");
  return size === 0 ? undefined : clampRowPacketSize(size);
}

const oldestKnownVersion = 80024;

/** The server version to assume for SQL while no server tells its own. */
export function assumedServerVersion(): number {
  const version = versionNumber(String(Settings.get("editor.dbVersion", "")));
  return version > 0 ? version : oldestKnownVersion;
}
