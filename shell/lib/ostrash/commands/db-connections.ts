import { readJson, writeJson } from "../../../../protocol/exact-json";
import { engines } from "../engines";
import { importConnections } from "../importing/import-connections";
import { openConnection } from "../sessions/open-connection";
import { rootFolderId } from "../store/folders";
import type { CommandFamily } from "./command";
import { connectionArgument, connectionRecord } from "./connection-argument";

/** The catalogue of stored connections with its folders, tags and passwords. */
export const dbConnections: CommandFamily<"gui.dbConnections"> = {
  get_db_types: () => Object.keys(engines),

  list_all: (args, { folders, connections }) => {
    const profileId = args.number("profile_id");
    const folderId = args.optionalNumber("folder_id") ?? rootFolderId;
    folders.get(folderId);
    return [...folders.listIn(profileId, folderId), ...connections.listIn(profileId, folderId)];
  },
  list_db_connections: (args, { connections }, request) => {
    const folderId = args.optionalNumber("folder_path_id");
    request.send(connections.listIn(args.number("profile_id"), folderId));
  },

  add_db_connection: (args, { connections, folders }) => {
    const folder = folders.get(args.optionalNumber("folder_path_id") ?? rootFolderId);
    return [connections.add(args.number("profile_id"), folder.id, connectionRecord(args))];
  },
  import_davenloft_connections: (args, { connections, store }) => {
    const importAll = store.transaction(() =>
      importConnections(args.text("xml_content"), args.number("profile_id"), connections),
    );
    return importAll();
  },
  get_db_connection: (args, { connections }) => connections.get(args.number("db_connection_id")),
  update_db_connection: (args, { connections, folders }) => {
    const folderId = args.optionalNumber("folder_path_id");
    if (folderId !== undefined) folders.get(folderId);
    connections.update(args.number("connection_id"), connectionRecord(args), folderId);
  },
  remove_db_connection: (args, { connections }) => connections.remove(args.number("connection_id")),
  move_connection: (args, { connections, folders }) => {
    const folder = folders.get(args.number("folder_path_id"));
    const before = args.optionalNumber("before_connection_id");
    connections.move(args.number("connection_id"), folder.id, before);
  },
  test_connection: async (args, context, request) => {
    const connection = connectionArgument(args, context);
    const password = args.optionalText("password");
    const session = await openConnection({ connection, password, isTest: true }, context, request);
    await session.close();
  },

  list_folder_paths: (args, { folders, profileId }) => {
    const parentId = args.optionalNumber("parent_folder_id") ?? null;
    const recursive = args.any("recursive") === true;
    return recursive ? folders.listBelow(profileId, parentId) : folders.listIn(profileId, parentId);
  },
  get_folder: (args, { folders }) => folders.get(args.number("folder_path_id")),
  add_folder_path: (args, { folders }) =>
    folders.add(
      args.number("profile_id"),
      args.optionalNumber("parent_folder_id") ?? rootFolderId,
      args.text("caption"),
      args.optionalRecord("settings") ?? {},
    ),
  rename_folder_path: (args, { folders }) =>
    folders.rename(args.number("folder_path_id"), args.text("new_caption")),
  move_folder: (args, { folders }) =>
    folders.move(args.number("folder_path_id"), args.number("new_parent_folder_id")),
  update_folder_settings: (args, { folders }) =>
    folders.updateSettings(args.number("folder_path_id"), args.record("settings")),
  remove_folder_path: (args, { folders }) => folders.remove(args.number("folder_path_id")),
  remove_empty_folders: (args, { folders }) => folders.removeEmpty(args.number("profile_id")),

  list_connection_tags: (args, { store }) => {
    const tags = store
      .prepare("select tags from connection_tags where profile_id = ?")
      .pluck()
      .get(args.number("profile_id"));
    return tags ? readJson(String(tags)) : {};
  },
  update_connection_tags: (args, { store }) => {
    store
      .prepare("insert or replace into connection_tags (profile_id, tags) values (?, ?)")
      .run(args.number("profile_id"), writeJson(args.record("tags")));
  },

  set_credential: (args, { credentials, userId }) =>
    credentials.set(userId, args.text("url"), args.text("password")),
  delete_credential: (args, { credentials, userId }) =>
    credentials.remove(userId, args.text("url")),
  list_credentials: (_, { credentials, userId }) => credentials.urls(userId),

  update_server_status_cache: (args, { store, connections }) => {
    store
      .prepare("insert or replace into server_status_cache values (?, ?, ?, ?)")
      .run(
        connections.get(args.number("connection_id")).id,
        args.text("endpoint_fingerprint"),
        writeJson(args.list("sysvars")),
        new Date().toISOString(),
      );
  },
  get_server_status_cache: (args, { store }) => {
    const row = store
      .prepare(
        `select sysvars, updated_at from server_status_cache
         where connection_id = ? and endpoint_fingerprint = ?`,
      )
      .get(args.number("connection_id"), args.text("endpoint_fingerprint"));
    if (!row) return null;
    const { sysvars, updated_at } = row as { sysvars: string; updated_at: string };
    return { sysvars: readJson(sysvars), updated_at };
  },
};
