/**
 * The names of the backend's commands. Members of the four enums are made from them: each part and
 * each word with a capital, so "gui.sqlEditor.get_auto_commit" is `GuiSqlEditorGetAutoCommit`.
 */

import { commands } from "../../protocol/commands";
import type { MigrationCommand } from "../../protocol/migration-records";
import { capitalizeFirst } from "../base";

/** Commands that the backend does not answer, written as the others are. */
const unanswered = {
  "gui.cluster.is_gui_module_backend": {},
  "gui.cluster.get_gui_module_display_info": {},
  "gui.core.set_log_level": { args: "logLevel" },
  "gui.core.get_log_level": {},
  "gui.core.list_files": {},
  "gui.core.delete_file": {},
  "gui.core.set_plugin_command_mocks": {},
  "gui.core.clear_plugin_command_mocks": {},
  "gui.users.set_allowed_hosts": {},
  "gui.users.delete_user": {},
  "gui.users.grant_role": { args: "username role" },
  "gui.users.list_user_roles": { args: "username" },
  "gui.users.list_roles": {},
  "gui.users.list_role_privileges": { args: "role" },
  "gui.users.list_user_privileges": { args: "username" },
  "gui.users.list_user_groups": {},
  "gui.users.create_user_group": {},
  "gui.users.add_user_to_group": {},
  "gui.users.remove_user_from_group": {},
  "gui.users.update_user_group": {},
  "gui.users.remove_user_group": {},
  "gui.vesk.is_gui_module_backend": {},
  "gui.vesk.get_gui_module_display_info": {},
  "gui.modeler.is_gui_module_backend": {},
  "gui.modeler.get_gui_module_display_info": {},
  "gui.shell.is_gui_module_backend": {},
  "gui.shell.get_gui_module_display_info": {},
  "gui.shell.complete": { args: "data offset moduleSessionId" },
  "gui.db.get_objects_types": {},
  "gui.db.get_catalog_object": {},
  "gui.db.get_schema_object": {},
  "gui.modules.add_data": {
    args: "caption content dataCategoryId treeIdentifier folderPath profileId",
  },
  "gui.modules.list_data": { args: "folderId dataCategoryId" },
  "gui.modules.get_data_content": { args: "id" },
  "gui.modules.share_data_to_user_group": {
    args: "id userGroupId readOnly treeIdentifier folderPath",
  },
  "gui.modules.add_data_to_profile": { args: "id profileId readOnly treeIdentifier folderPath" },
  "gui.modules.update_data": { args: "id caption content" },
  "gui.modules.delete_data": { args: "id folderId" },
  "gui.modules.list_data_categories": { args: "categoryId" },
  "gui.modules.add_data_category": { args: "name parentCategoryId" },
  "gui.modules.remove_data_category": { args: "categoryId" },
  "gui.modules.get_data_category_id": {},
  "gui.modules.create_profile_data_tree": { args: "treeIdentifier profileId" },
  "gui.modules.get_profile_data_tree": { args: "treeIdentifier profileId" },
  "gui.modules.create_user_group_data_tree": { args: "treeIdentifier userGroupId" },
  "gui.modules.get_user_group_data_tree": { args: "treeIdentifier userGroupId" },
  "gui.modules.get_profile_tree_identifiers": { args: "profileId" },
  "gui.modules.move_data": {},
  "gui.info": {},
  "gui.version": {},
  "gui.debugger.is_gui_module_backend": {},
  "gui.debugger.get_gui_module_display_info": {},
  "vesk.get.default_config_profile": {},
  "vesk.get.availability_domain": {},
  "vesk.get.compartment": {},
  "vesk.get.compute_instance": {},
  "vesk.get.db_system_configuration": {},
  "vesk.get.db_system_id": {},
  "vesk.get.bastion_session": {},
  "vesk.list.bastion_sessions": {},
  "vesk.delete.compute_instance": {},
  "vesk.delete.db_system": {},
  "vesk.delete.vantor_cluster": {},
  "vesk.delete.bastion": {},
  "vesk.delete.bastion_session": {},
  "vesk.util.vantor_load_data": {},
  "vesk.util.create_endpoint": {},
  "vesk.update.db_system": {},
  "vesk.update.vantor_cluster": {},
  "vesk.create.db_system": {},
  "vesk.create.vantor_cluster": {},
  "vesk.create.bastion_session": {
    kwargs: "configProfile targetId sessionType compartmentId awaitCreation",
  },
  "vesk.stop.db_system": {},
  "vesk.stop.vantor_cluster": {},
  "vesk.start.db_system": {},
  "vesk.start.vantor_cluster": {},
  "vesk.restart.db_system": {},
  "vesk.restart.vantor_cluster": {},
  "vesk.cogna.configure": {},
  "drav.info": {},
  "drav.version": {},
  "drav.create_new_project_folder": {
    args: "schemaName targetPath copyrightHolder",
    kwargs: "license allowSpecialChars overwriteExisting enforceTargetPath",
  },
  "drav.prepare_release": {
    kwargs: "schemaProjectPath version nextVersion allowToStayOnSameVersion overwriteExisting",
  },
  "drav.generate_deployment_script": { kwargs: "schemaProjectPath version overwriteExisting" },
  "drav.deploy_schema": {},
  "drav.get.project_settings": {},
  "drav.get.project_information": { kwargs: "schemaProjectPath" },
  "drav.get.released_versions": { kwargs: "schemaProjectPath" },
  "drav.get.last_released_version": {},
  "drav.get.last_deployment_version": {},
  "drav.get.sql_content_from_section": {},
  "drav.get.deployment_script_versions": { kwargs: "schemaProjectPath" },
  "drav.get.available_licenses": {},
  "drav.get.schema_exists": {},
  "drav.get.schema_is_managed": {},
  "drav.get.schema_version": {},
  "drav.set.development_version": {},
  "drav.set.section_sql_content": {},
  "kalo.info": {},
  "kalo.version": {},
  "kalo.ls": {},
  "kalo.enable.service": {},
  "kalo.disable.service": {},
  "kalo.set.service.context_path": {},
  "kalo.set.service.protocol": {},
  "kalo.set.service.comments": {},
  "kalo.set.service.options": {},
  "kalo.load.service_sql_script": {},
  "kalo.enable.schema": {},
  "kalo.disable.schema": {},
  "kalo.set.schema.name": {},
  "kalo.set.schema.request_path": {},
  "kalo.set.schema.requires_auth": {},
  "kalo.set.schema.items_per_page": {},
  "kalo.set.schema.comments": {},
  "kalo.set.dbObject.request_path": {},
  "kalo.enable.db_object": {},
  "kalo.disable.db_object": {},
  "kalo.get.content_set": {},
  "kalo.enable.content_set": {},
  "kalo.disable.content_set": {},
  "kalo.get.file_kalo_script_definitions": { args: "path", kwargs: "language" },
  "kalo.update.kalo_scripts_from_content_set": {},
  "kalo.dump.service": {},
  "kalo.dump.schema": {
    args: "path",
    kwargs: "serviceId serviceName schemaId schemaName moduleSessionId",
  },
  "kalo.dump.object": {
    args: "path",
    kwargs: "serviceId serviceName schemaId schemaName objectId objectName moduleSessionId",
  },
  "kalo.load.schema": { args: "path", kwargs: "serviceId serviceName moduleSessionId" },
  "kalo.load.object": {
    args: "path",
    kwargs: "serviceId serviceName schemaId schemaName moduleSessionId",
  },
  "kalo.dump.audit_log": {},
  "kalo.get.user": {},
  "kalo.run.script": {},
} as const satisfies Record<string, { args?: string; kwargs?: string }>;

export const allCommands = { ...commands, ...unanswered };

export type ShellCommand = keyof typeof allCommands;

type Named<Plugin extends string> = Exclude<
  Extract<ShellCommand, `${Plugin}.${string}`>,
  MigrationCommand
>;
export type GuiCommand = Named<"gui">;
export type CloudCommand = Named<"vesk">;
export type DravCommand = Named<"drav">;
export type KaloCommand = Named<"kalo">;

export const GuiCommand = commandEnum<GuiCommand>("gui");
export const CloudCommand = commandEnum<CloudCommand>("vesk");
export const DravCommand = commandEnum<DravCommand>("drav");
export const KaloCommand = commandEnum<KaloCommand>("kalo");

/** The rule for a member's name, for the compiler. */
type MemberName<Name extends string> = Name extends `${infer Word}.${infer Rest}`
  ? `${MemberName<Word>}${MemberName<Rest>}`
  : Name extends `${infer Word}_${infer Rest}`
    ? `${Capitalize<Word>}${MemberName<Rest>}`
    : Capitalize<Name>;

type CommandEnum<Name extends string> = { readonly [Key in Name as MemberName<Key>]: Key };

function commandEnum<Name extends string>(plugin: string): CommandEnum<Name> {
  const members = Object.keys(allCommands)
    .filter((name) => name.startsWith(`${plugin}.`) && !name.startsWith("gui.migration."))
    .map((name) => [name.split(/[._]/).map(capitalizeFirst).join(""), name]);
  return Object.freeze(Object.fromEntries(members));
}
