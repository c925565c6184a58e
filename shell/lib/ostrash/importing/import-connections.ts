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
  const catalogue = new GrowingCatalogue(connections, profileId);
  for (const record of connectionElements(xml).map(connectionOf)) {
    counts[catalogue.takeOver(record)]++;
  }
  return counts;
}

/** The connections of such a file. They may still be of no use. */
export function connectionElements(xml: string): XmlElement[] {
  const file = parseXml(xml);
  if (file.name !== "connections") throw new Error("The file holds no connections.");
  return file.children.filter(({ name }) => name === "connection");
}

/** The connections of a profile while others join them, by the place where they lead. */
export class GrowingCatalogue {
  private readonly places = new Map<string, StoredFields[]>();

  constructor(
    private readonly connections: Connections,
    private readonly profileId: number,
  ) {
    for (const known of connections.listIn(profileId)) this.note(known);
  }

  /** Adds a connection, or to a known one what is missing there. */
  takeOver(given: ConnectionFields, folderId = () => rootFolderId): keyof ImportCounts {
    const { connections, profileId } = this;
    // The user's own passwords stay what they are.
    const record = { ...given, options: takeSecrets(given.options).clean };
    const known = this.places
      .get(placeOf(record))
      ?.find((other) => isSameConnection(other, record));
    if (!known) {
      const id = connections.add(profileId, folderId(), record);
      this.note({ ...record, id });
      return "imported";
    }
    const options = { ...record.options, ...known.options };
    if (Object.keys(options).length === Object.keys(known.options).length) return "skipped";
    connections.update(known.id, { ...known, options });
    known.options = options;
    return "merged";
  }

  private note(connection: StoredFields): void {
    const place = placeOf(connection);
    const others = this.places.get(place);
    if (others) others.push(connection);
    else this.places.set(place, [connection]);
  }
}

type StoredFields = ConnectionFields & { id: number };

/**
 * Another schema, or none, or another certificate makes another connection to the same place. Through
 * another tunnel or bastion, or none, it is another place.
 */
function isSameConnection(known: ConnectionFields, { options }: ConnectionFields): boolean {
  const isKept = ([name, value]: [string, unknown]) =>
    known.options[name] === undefined || known.options[name] === value;
  const isEqual = (name: string) => (known.options[name] || "") === (options[name] || "");
  const decisive = ["schema", "ssh", "ostra-db-system-id"];
  return decisive.every(isEqual) && Object.entries(options).every(isKept);
}

export function connectionOf({ attributes, children }: XmlElement): ConnectionFields {
  const { type, caption, description = "" } = attributes;
  if (!caption) throw new Error("A connection has no caption.");
  if (!Object.hasOwn(engines, type)) {
    throw new Error(`The connection "${caption}" has an unknown type: "${type ?? ""}".`);
  }
  const options: ConnectionFields["options"] = {};
  for (const { attributes, name, text } of children) {
    if (name !== "option" || !attributes.name) continue;
    if (attributes.name !== "port") options[attributes.name] = text;
    // Without a port, or with 0, the usual one is meant.
    else if (Number(text) !== 0) options.port = portOf(text, caption);
  }
  return { db_type: type, caption, description, options, settings: {}, tags: [] };
}

function portOf(text: string, caption: string): number {
  const port = Number(text);
  if (Number.isInteger(port) && port > 0 && port < 65536) return port;
  throw new Error(`The connection "${caption}" has no valid port: "${text}".`);
}

/** Where a connection leads, as whom. */
function placeOf({ db_type, options }: ConnectionFields): string {
  return `${db_type} ${options.db_file ?? credentialUrl(options)}`;
}
