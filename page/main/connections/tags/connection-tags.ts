import type { CSSProperties } from "react";
import { connectionBadgeColors, connectionBadgesKey, Settings } from "../../../app";
import type { ConnectionDetails } from "../../../base";
import { requisitions, ShellInterface, webSession } from "../../../messaging";
import { sanitizeTags, type TagDefinitions } from "./tag-definitions";

/** The user's tags for connections: what they are called and which colours they have. */
// biome-ignore lint/complexity/noStaticOnlyClass: one store for the whole page, named like its file.
export class ConnectionTags {
  static loaded = false;
  /** Whose they are: the next user of the page has others. */
  private static profileId = -1;
  static definitions: TagDefinitions = {};
  /** The last store in line. Each sends all definitions, so none may overtake another. */
  static pendingStore: Promise<void> = Promise.resolve();

  static async load(): Promise<TagDefinitions> {
    const { currentProfileId } = webSession;
    if (!ConnectionTags.loaded || ConnectionTags.profileId !== currentProfileId) {
      const { dbConnections } = ShellInterface;
      const stored = await dbConnections.listConnectionTags(currentProfileId);
      ConnectionTags.definitions = ConnectionTags.sanitize(stored);
      if (Object.keys(ConnectionTags.definitions).length === 0) {
        // Those that stand in the settings move into the store.
        ConnectionTags.definitions = ConnectionTags.sanitize(Settings.get(connectionBadgesKey));
        if (Object.keys(ConnectionTags.definitions).length > 0) {
          await ConnectionTags.storeDefinitions();
        }
      }
      ConnectionTags.loaded = true;
      ConnectionTags.profileId = currentProfileId;
    }
    return ConnectionTags.definitions;
  }

  /** What can be told at once, for readers that cannot wait. */
  static getCached(): TagDefinitions {
    return ConnectionTags.loaded
      ? ConnectionTags.definitions
      : ConnectionTags.sanitize(Settings.get(connectionBadgesKey));
  }

  static updateCache(definitions: unknown): void {
    ConnectionTags.definitions = ConnectionTags.sanitize(definitions);
    ConnectionTags.loaded = true;
    ConnectionTags.profileId = webSession.currentProfileId;
  }

  /** Stores new definitions, then tells every page of them. */
  static async set(definitions: TagDefinitions): Promise<void> {
    ConnectionTags.updateCache(definitions);
    await ConnectionTags.storeDefinitions();
    const change = { key: connectionBadgesKey, value: ConnectionTags.definitions };
    await requisitions.execute("settingsChanged", change);
    requisitions.executeRemote("settingsChanged", change);
  }

  /** The text colour that can be read on a tag. */
  static foreground(color: string): string {
    const isLight = connectionBadgeColors.slice(0, 8).includes(color.toLowerCase());
    return isLight ? "#303030" : "#ffffff";
  }

  static readonly sanitize = sanitizeTags;

  static storeDefinitions(): Promise<void> {
    const definitions = { ...ConnectionTags.definitions };
    const store = async () => {
      const { dbConnections } = ShellInterface;
      await dbConnections.updateConnectionTags(webSession.currentProfileId, definitions);
      await ConnectionTags.clearLegacySettings();
    };
    ConnectionTags.pendingStore = ConnectionTags.pendingStore.then(store, store);
    return ConnectionTags.pendingStore;
  }

  static async clearLegacySettings(): Promise<void> {
    if (Object.keys(Settings.get(connectionBadgesKey, {})).length === 0) return;
    const { definitions } = ConnectionTags;
    Settings.set(connectionBadgesKey, {});
    // Who listens for tags takes the emptied setting for news of them.
    ConnectionTags.updateCache(definitions);
    await Settings.saveSettings(true);
  }
}

export interface TagBadge {
  caption: string;
  backgroundColor: string;
  foregroundColor: string;
}

/** The tags of a connection that can be shown: those that have a definition. */
export function connectionTileTags(
  { settings, tags }: ConnectionDetails,
  definitions = ConnectionTags.getCached(),
): TagBadge[] {
  const names = tags ?? (settings?.badge ? [settings.badge] : []);
  return names
    .filter((name) => Object.hasOwn(definitions, name))
    .map((name) => ({
      caption: name,
      backgroundColor: definitions[name],
      foregroundColor: ConnectionTags.foreground(definitions[name]),
    }));
}

/** How the names of tags look where they are chosen. */
export function tagStyles(definitions: TagDefinitions): Map<string, CSSProperties> {
  return new Map(
    Object.entries(definitions).map(([name, backgroundColor]) => [
      name,
      { backgroundColor, color: ConnectionTags.foreground(backgroundColor) },
    ]),
  );
}
