import { credentialUrl, takeSecrets } from "../../../../protocol/connection-secrets";
import { engines } from "../engines";
import type { ConnectionFields, Connections } from "../store/connections";
import { rootFolderId } from "../store/folders";
import { parseXml, type XmlElement } from "./xml";

export interface ImportCounts {
  imported: number;
  /** Known connections that gained options. */
  merged: number;
  skipped: number;
}

/**
 * Takes over the connections of an XML file:
 *
 *     <connections>
 *       <connection type="Ostra" caption="Shop" description="">
 *         <option name="host">localhost</option>
 *       </connection>
 *     </connections>
 *
 * A connection to a place that the catalogue knows only adds the options that are missing there.
 */
export function importConnections(
  xml: string,
  profileId: number,
  connections: Connections,
): ImportCounts {
  const file = parseXml(xml);
  if (file.name !== "connections") throw new Error("The file holds no connections.");
  const counts: ImportCounts = { imported: 0, merged: 0, skipped: 0 };
  const records = file.children.filter(({ name }) => name === "connection").map(recordOf);
  for (const record of records) {
    const known = connections.listIn(profileId).find((other) => isSameConnection(other, record));
    if (!known) {
      connections.add(profileId, rootFolderId, record);
      counts.imported++;
      continue;
    }
    const options = { ...record.options, ...known.options };
    const gains = Object.keys(options).length > Object.keys(known.options).length;
    if (gains) connections.update(known.id, { ...known, options });
    counts[gains ? "merged" : "skipped"]++;
  }
  return counts;
}

/** Another schema or another certificate makes another connection to the same place. */
function isSameConnection(known: ConnectionFields, imported: ConnectionFields): boolean {
  const { clean: options } = takeSecrets(imported.options);
  const isKept = ([name, value]: [string, unknown]) =>
    known.options[name] === undefined || known.options[name] === value;
  return placeOf(known) === placeOf(imported) && Object.entries(options).every(isKept);
}

function recordOf({ attributes, children }: XmlElement): ConnectionFields {
  const { type, caption, description = "" } = attributes;
  if (!Object.hasOwn(engines, type) || !caption) {
    throw new Error(`The connection "${caption ?? ""}" has no known type or no caption.`);
  }
  const options = Object.fromEntries(
    children
      .filter(({ name }) => name === "option")
      .map(({ attributes: { name }, text }) => [name, name === "port" ? Number(text) : text]),
  );
  return { db_type: type, caption, description, options, settings: {}, tags: [] };
}

/** Where a connection leads, as whom. */
function placeOf({ db_type, options }: ConnectionFields): string {
  return `${db_type} ${options.db_file ?? credentialUrl(options)}`;
}
