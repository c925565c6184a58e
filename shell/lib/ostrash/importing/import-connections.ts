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
  const counts: ImportCounts = { imported: 0, merged: 0, skipped: 0 };
  for (const record of connectionElements(xml).map(connectionOf)) {
    counts[takeOver(record, connections, profileId)]++;
  }
  return counts;
}

/** The connections of such a file. They may still be of no use. */
export function connectionElements(xml: string): XmlElement[] {
  const file = parseXml(xml);
  if (file.name !== "connections") throw new Error("The file holds no connections.");
  return file.children.filter(({ name }) => name === "connection");
}

/** Adds a connection, or to a known one what is missing there. */
export function takeOver(
  record: ConnectionFields,
  connections: Connections,
  profileId: number,
  folderId: () => number = () => rootFolderId,
): keyof ImportCounts {
  const known = connections.listIn(profileId).find((other) => isSameConnection(other, record));
  if (!known) {
    connections.add(profileId, folderId(), record);
    return "imported";
  }
  const options = { ...record.options, ...known.options };
  if (Object.keys(options).length === Object.keys(known.options).length) return "skipped";
  connections.update(known.id, { ...known, options });
  return "merged";
}

/** Another schema or another certificate makes another connection to the same place. */
function isSameConnection(known: ConnectionFields, imported: ConnectionFields): boolean {
  const { clean: options } = takeSecrets(imported.options);
  const isKept = ([name, value]: [string, unknown]) =>
    known.options[name] === undefined || known.options[name] === value;
  return placeOf(known) === placeOf(imported) && Object.entries(options).every(isKept);
}

export function connectionOf({ attributes, children }: XmlElement): ConnectionFields {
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
