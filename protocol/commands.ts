import { MigrationCommand } from "./migration-records";

/**
 * The backend's commands with the names of their arguments, by which the compiler checks both sides. A request has
 * them in the records `args` and `kwargs`, which are one for the backend; it knows `serviceId` as `service_id`. An
 * empty record is sent, a missing one is not.
 */
export const commands = {
  "gui.core.create_file": { args: "path" },
  "gui.core.validate_path": { args: "path" },
  "gui.core.probe_local_connection_endpoint": { args: "kind target port" },
  "gui.core.get_backend_information": {},

  "gui.dbConnections.add_db_connection": { args: "profileId connection folderPathId" },
  "gui.dbConnections.import_davenloft_connections": { args: "profileId xmlContent" },
  "gui.dbConnections.update_db_connection": {
    args: "profileId connectionId connection folderPathId",
  },
  "gui.dbConnections.remove_db_connection": { args: "profileId connectionId" },
  "gui.dbConnections.list_db_connections": { args: "profileId folderPathId" },
  "gui.dbConnections.get_db_connection": { args: "dbConnectionId profileId" },
  "gui.dbConnections.list_connection_tags": { args: "profileId" },
  "gui.dbConnections.update_connection_tags": { args: "profileId tags" },
  "gui.dbConnections.update_server_status_cache": {
    args: "connectionId endpointFingerprint sysvars",
  },
  "gui.dbConnections.get_server_status_cache": { args: "connectionId endpointFingerprint" },
  "gui.dbConnections.get_db_types": {},
  "gui.dbConnections.set_credential": { args: "url password" },
  "gui.dbConnections.delete_credential": { args: "url" },
  "gui.dbConnections.list_credentials": {},
  "gui.dbConnections.test_connection": { args: "connection password" },
  "gui.dbConnections.move_connection": { args: "folderPathId beforeConnectionId connectionId" },
  "gui.dbConnections.add_folder_path": { args: "profileId caption parentFolderId settings" },
  "gui.dbConnections.remove_folder_path": { args: "folderPathId" },
  "gui.dbConnections.remove_empty_folders": { args: "profileId" },
  "gui.dbConnections.rename_folder_path": { args: "folderPathId newCaption" },
  "gui.dbConnections.move_folder": { args: "folderPathId newParentFolderId" },
  "gui.dbConnections.list_folder_paths": { args: "parentFolderId recursive" },
  "gui.dbConnections.list_all": { args: "profileId folderId" },
  "gui.dbConnections.update_folder_settings": { args: "folderPathId settings" },
  "gui.dbConnections.get_folder": { args: "folderPathId" },

  "gui.users.create_user": { args: "username password role allowedHosts" },
  "gui.users.get_user_id": { args: "username" },
  "gui.users.list_users": {},
  "gui.users.get_gui_module_list": { args: "userId" },
  "gui.users.list_profiles": { args: "userId" },
  "gui.users.get_profile": { args: "profileId" },
  "gui.users.update_profile": { args: "profile" },
  "gui.users.add_profile": { args: "userId profile" },
  "gui.users.delete_profile": { args: "userId profileId" },
  "gui.users.get_default_profile": { args: "userId" },
  "gui.users.set_default_profile": { args: "userId profileId" },
  "gui.users.set_current_profile": { args: "profileId" },

  "gui.legacy.discover": {},
  "gui.legacy.import_discovered_davenloft_connections": { args: "profileId" },
  "gui.legacy.import_vs_code": { args: "profileId" },
  "gui.legacy.import_migration_assistant_projects": { args: "options" },

  "gui.shell.start_session": { args: "dbConnectionId shellArgs" },
  "gui.shell.close_session": { args: "moduleSessionId" },
  "gui.shell.execute": { args: "command moduleSessionId" },
  "gui.shell.kill_task": { args: "moduleSessionId" },

  "gui.db.execute": { args: "moduleSessionId sql params options" },
  "gui.db.get_catalog_object_names": { args: "type filter moduleSessionId" },
  "gui.db.get_schema_object_names": { args: "schemaName type routineType filter moduleSessionId" },
  "gui.db.get_table_object_names": { args: "schemaName tableName type filter moduleSessionId" },
  "gui.db.get_table_object": { args: "schemaName tableName type name moduleSessionId" },
  "gui.db.get_columns_metadata": { args: "names moduleSessionId" },
  "gui.db.start_session": { args: "connection password" },
  "gui.db.close_session": { args: "moduleSessionId" },
  "gui.db.reconnect": { args: "moduleSessionId" },
  "gui.db.get_routines_metadata": { args: "schemaName moduleSessionId" },
  "gui.db.get_libraries_metadata": { args: "schemaName moduleSessionId" },
  "gui.db.get_jdv_table_columns_with_references": { args: "schemaName tableName moduleSessionId" },
  "gui.db.get_jdv_view_info": { args: "jdvSchemaName jdvName moduleSessionId" },
  "gui.db.get_jdv_object_fields_with_references": {
    args: "jdvSchemaName jdvName jdvObjectId moduleSessionId",
  },

  "gui.sqlEditor.is_gui_module_backend": { args: "" },
  "gui.sqlEditor.get_gui_module_display_info": { args: "" },
  "gui.sqlEditor.start_session": { args: "" },
  "gui.sqlEditor.close_session": { args: "moduleSessionId" },
  "gui.sqlEditor.open_connection": {
    args: "moduleSessionId dbConnectionId password connection former",
  },
  "gui.sqlEditor.reconnect": { args: "moduleSessionId" },
  "gui.sqlEditor.start_transaction": { args: "moduleSessionId" },
  "gui.sqlEditor.commit_transaction": { args: "moduleSessionId" },
  "gui.sqlEditor.rollback_transaction": { args: "moduleSessionId" },
  "gui.sqlEditor.execute": { args: "moduleSessionId sql params options" },
  "gui.sqlEditor.visual_explain": { args: "sql options moduleSessionId" },
  "gui.sqlEditor.reformat": { args: "sql options" },
  "gui.sqlEditor.kill_query": { args: "moduleSessionId" },
  "gui.sqlEditor.kill_session": { args: "moduleSessionId" },
  "gui.sqlEditor.get_current_schema": { args: "moduleSessionId" },
  "gui.sqlEditor.set_current_schema": { args: "schemaName moduleSessionId" },
  "gui.sqlEditor.get_auto_commit": { args: "moduleSessionId" },
  "gui.sqlEditor.set_auto_commit": { args: "state moduleSessionId" },
  "gui.sqlEditor.add_execution_history_entry": { args: "connectionId code languageId profileId" },
  "gui.sqlEditor.get_execution_history_entry": { args: "connectionId index profileId" },
  "gui.sqlEditor.get_execution_history_entries": {
    args: "connectionId truncateCodeLength languageId profileId",
  },
  "gui.sqlEditor.remove_execution_history_entry": { args: "connectionId index profileId" },

  "gui.ostra.list_users": { args: "moduleSessionId" },
  "gui.ostra.set_granted_roles": { args: "user host roles defaultRoles moduleSessionId" },
  "gui.ostra.list_global_privilege_catalog": { args: "moduleSessionId" },
  "gui.ostra.list_schema_privilege_catalog": { args: "moduleSessionId" },
  "gui.ostra.list_object_privilege_schema_targets": { args: "schema moduleSessionId" },
  "gui.ostra.list_authentication_plugins": { args: "moduleSessionId" },
  "gui.ostra.get_create_user_defaults": { args: "moduleSessionId" },
  "gui.ostra.set_user_global_privileges": { args: "user host privileges moduleSessionId" },
  "gui.ostra.set_user_object_privileges": { args: "user host target privileges moduleSessionId" },
  "gui.ostra.get_user": { args: "user host moduleSessionId" },
  "gui.ostra.create_user": { args: "options moduleSessionId" },
  "gui.ostra.delete_user": { args: "user host moduleSessionId" },
  "gui.ostra.update_user": { args: "options moduleSessionId" },

  "gui.tolm.get_status": { args: "backupHomePath" },
  "gui.tolm.get_setup_state": { args: "moduleSessionId backupHomePath" },
  "gui.tolm.validate_local_backup_access": { args: "moduleSessionId" },
  "gui.tolm.validate_backup_home": { args: "moduleSessionId backupHomePath" },
  "gui.tolm.create_backup_home": { args: "moduleSessionId backupHomePath" },
  "gui.tolm.validate_backup_ostra_user": {
    args: "moduleSessionId backupHomePath ostraUser password",
  },
  "gui.tolm.create_backup_ostra_user": { args: "moduleSessionId backupHomePath ostraUser" },
  "gui.tolm.fix_backup_ostra_user": { args: "moduleSessionId backupHomePath ostraUser" },
  "gui.tolm.reset_backup_ostra_user_password": {
    args: "moduleSessionId backupHomePath ostraUser password",
  },
  "gui.tolm.apply_setup": { args: "moduleSessionId backupHomePath ostraUser" },
  "gui.tolm.save_profile": { args: "moduleSessionId backupHomePath profile" },
  "gui.tolm.delete_profile": { args: "moduleSessionId backupHomePath profileUuid" },
  "gui.tolm.start_profile_execution": {
    args: "moduleSessionId backupHomePath profileUuid backupMode",
  },
  "gui.tolm.delete_backup": { args: "backupHomePath activityId" },
  "gui.tolm.verify_backup": { args: "backupHomePath activityId" },
  "gui.tolm.apply_backup_logs": { args: "backupHomePath activityId" },
  "gui.tolm.restore_backup": { args: "backupHomePath activityId operationId force" },
  "gui.tolm.get_restore_progress": { args: "backupHomePath operationId" },
  "gui.tolm.abort_backup_restore": { args: "backupHomePath operationId" },
  "gui.tolm.read_backup_content": { args: "backupHomePath activityId" },
  "gui.tolm.get_backup_path": { args: "backupHomePath activityId" },
  "gui.tolm.read_log": { args: "backupHomePath activityId" },

  "gui.debugger.get_scripts": {},
  "gui.debugger.get_script_content": { args: "path" },

  [MigrationCommand.MigrationInfo]: { args: "" },
  [MigrationCommand.MigrationVersion]: { args: "" },
  [MigrationCommand.MigrationGetSteps]: { args: "" },
  [MigrationCommand.MigrationNewProject]: { args: "name sourceUrl" },
  [MigrationCommand.MigrationOpenProject]: { args: "id" },
  [MigrationCommand.MigrationCloseProject]: { args: "id" },
  [MigrationCommand.MigrationListProjects]: { args: "" },
  [MigrationCommand.MigrationPlanUpdate]: { args: "configs" },
  [MigrationCommand.MigrationPlanUpdateSubStep]: { args: "subStepId configs" },
  [MigrationCommand.MigrationPlanCommit]: { args: "subStepId" },
  [MigrationCommand.MigrationPlanGetDataItem]: { args: "what detail" },
  [MigrationCommand.MigrationWorkStart]: { args: "" },
  [MigrationCommand.MigrationWorkRetry]: { args: "" },
  [MigrationCommand.MigrationWorkStatus]: { args: "" },
  [MigrationCommand.MigrationWorkAbort]: { args: "" },
  [MigrationCommand.MigrationWorkClean]: { args: "options" },
  [MigrationCommand.MigrationFetchLogs]: { args: "subStepId offset" },
  [MigrationCommand.MigrationSkipTransactions]: { args: "" },
  [MigrationCommand.MigrationNimbraSignIn]: { args: "signUp" },

  "vesk.get.regions": { args: "" },
  "vesk.get.current_compartment_id": { kwargs: "profileName" },
  "vesk.get.compartment_by_id": { args: "compartmentId", kwargs: "configProfile" },
  "vesk.get.db_system": { kwargs: "configProfile dbSystemId" },
  "vesk.get.bastion": { kwargs: "configProfile bastionId" },
  "vesk.list.config_profiles": { kwargs: "configFilePath" },
  "vesk.list.compartments": { kwargs: "configProfile compartmentId" },
  "vesk.list.availability_domains": {
    kwargs: "configProfile compartmentId interactive returnFormatted",
  },
  "vesk.list.compute_instances": { kwargs: "configProfile compartmentId" },
  "vesk.list.compute_shapes": {
    kwargs: "configProfile compartmentId availabilityDomain interactive",
  },
  "vesk.list.db_system_shapes": {
    kwargs: "isSupportedFor configProfile compartmentId availabilityDomain interactive",
  },
  "vesk.list.db_systems": { kwargs: "configProfile compartmentId" },
  "vesk.list.networks": { kwargs: "configProfile compartmentId returnFormatted" },
  "vesk.list.subnets": { kwargs: "configProfile networkId returnFormatted interactive" },
  "vesk.list.load_balancers": { kwargs: "configProfile compartmentId" },
  "vesk.list.buckets": { kwargs: "configProfile compartmentId" },
  "vesk.list.bucket_objects": {
    kwargs: "configProfile compartmentId bucketName name prefix delimiter",
  },
  "vesk.list.bastions": { kwargs: "configProfile compartmentId validForDbSystemId" },
  "vesk.set.current_config_profile": { args: "profileName configFilePath region interactive" },
  "vesk.set.default_config_profile": { args: "profileName" },
  "vesk.set.current_compartment": {
    kwargs: "compartmentId configProfile interactive raiseExceptions",
  },
  "vesk.set.current_bastion": { kwargs: "bastionId configProfile interactive raiseExceptions" },
  "vesk.delete.bucket_object": { args: "name", kwargs: "configProfile compartmentId bucketName" },
  "vesk.create.bucket_objects": {
    args: "filePaths prefix",
    kwargs: "configProfile bucketName compartmentId fixExtension",
  },
  "vesk.create.bastion": { kwargs: "configProfile dbSystemId awaitActiveState" },
  "vesk.cogna.status": { args: "moduleSessionId" },
  "vesk.cogna.chat": { args: "prompt", kwargs: "moduleSessionId options" },
  "vesk.cogna.tarnpool_status": {
    kwargs: `moduleSessionId schemaName memoryUsed memoryTotal tarnpoolTablesHash
      tarnpoolTasksHash`,
  },
  "vesk.cogna.save_chat_options": { args: "filePath", kwargs: "options" },
  "vesk.cogna.load_chat_options": { args: "filePath" },

  "drav.get_schema_diagram": { args: "sourcePath", kwargs: "schemaName" },

  "kalo.configure": {
    args: "enableKalo updateIfAvailable options version edition moduleSessionId",
  },
  "kalo.status": { args: "moduleSessionId" },
  "kalo.ignore_version_upgrade": { args: "moduleSessionId" },
  "kalo.get.available_metadata_versions": { args: "moduleSessionId" },
  "kalo.get.configuration_options": { args: "moduleSessionId" },
  "kalo.add.service": {
    kwargs: `urlContextRoot name urlProtocol urlHostName comments enabled options authPath
      authCompletedUrl authCompletedUrlValidation authCompletedPageContent metadata
      published moduleSessionId`,
  },
  "kalo.get.service": {
    kwargs: "serviceId urlContextRoot urlHostName getDefault autoSelectSingle moduleSessionId",
  },
  "kalo.list.services": { kwargs: "moduleSessionId" },
  "kalo.delete.service": { kwargs: "serviceId urlContextRoot urlHostName moduleSessionId" },
  "kalo.update.service": { kwargs: "serviceId urlContextRoot urlHostName value moduleSessionId" },
  "kalo.clone.service": { args: "serviceId value moduleSessionId" },
  "kalo.get.service_request_path_availability": { kwargs: "serviceId requestPath moduleSessionId" },
  "kalo.get.current_service_metadata": { kwargs: "moduleSessionId" },
  "kalo.set.current_service": { kwargs: "serviceId moduleSessionId" },
  "kalo.get.sdk_base_classes": { kwargs: "sdkLanguage prepareForRuntime moduleSessionId" },
  "kalo.get.sdk_service_classes": {
    kwargs: "serviceId sdkLanguage prepareForRuntime serviceUrl moduleSessionId",
  },
  "kalo.dump.sdk_service_files": { kwargs: "directory options moduleSessionId" },
  "kalo.get.sdk_options": { args: "directory" },
  "kalo.get.runtime_management_code": { kwargs: "moduleSessionId" },
  "kalo.get.service_create_statement": {
    kwargs: "serviceId includeDatabaseEndpoints moduleSessionId",
  },
  "kalo.dump.service_create_statement": {
    args: "serviceId filePath overwrite includeDatabaseEndpoints moduleSessionId",
  },
  "kalo.dump.service_sql_script": {
    kwargs: "service endpoints filePath overwrite zip moduleSessionId",
  },
  "kalo.dump.service_project": {
    kwargs: "services settings destination zip overwrite moduleSessionId",
  },
  "kalo.load.service_project": { kwargs: "source moduleSessionId" },
  "kalo.add.schema": {
    kwargs: `serviceId schemaName enabled requestPath requiresAuth options itemsPerPage comments
      metadata moduleSessionId`,
  },
  "kalo.get.schema": {
    kwargs: "schemaId serviceId requestPath schemaName autoSelectSingle moduleSessionId",
  },
  "kalo.list.schemas": { args: "serviceId", kwargs: "moduleSessionId" },
  "kalo.delete.schema": { kwargs: "schemaId serviceId schemaName moduleSessionId" },
  "kalo.update.schema": { kwargs: "moduleSessionId schemaId value" },
  "kalo.get.schema_create_statement": {
    kwargs: "schemaId includeDatabaseEndpoints moduleSessionId",
  },
  "kalo.dump.schema_create_statement": {
    kwargs: "schemaId filePath overwrite includeDatabaseEndpoints moduleSessionId",
  },
  "kalo.get.authentication_vendors": { kwargs: "moduleSessionId" },
  "kalo.add.authentication_app": {
    args: "serviceId appName",
    kwargs: `authVendorId description url urlDirectAuth accessToken appId limitToRegisteredUsers
      registeredUsers defaultRoleId options moduleSessionId`,
  },
  "kalo.get.authentication_app": { args: "appId moduleSessionId" },
  "kalo.list.authentication_apps": { args: "serviceId", kwargs: "moduleSessionId" },
  "kalo.delete.authentication_app": { kwargs: "appId moduleSessionId" },
  "kalo.update.authentication_app": { kwargs: "appId value moduleSessionId" },
  "kalo.get.auth_app_create_statement": {
    kwargs: "authAppId serviceId includeAllObjects moduleSessionId",
  },
  "kalo.dump.auth_app_create_statement": {
    kwargs: "authAppId serviceId filePath overwrite includeAllObjects moduleSessionId",
  },
  "kalo.add.authentication_app_link": { args: "appId serviceId", kwargs: "moduleSessionId" },
  "kalo.delete.authentication_app_link": { args: "appId serviceId", kwargs: "moduleSessionId" },
  "kalo.list.authentication_app_services": { args: "appId moduleSessionId" },
  "kalo.add.db_object": {
    kwargs: `dbObjectName dbObjectType autoAddSchema requestPath enabled crudOperationFormat
      requiresAuth autoDetectMediaType options metadata itemsPerPage schemaId schemaName
      comments mediaType authStoredProcedure objects moduleSessionId`,
  },
  "kalo.get.db_object": {
    args: "",
    kwargs: "dbObjectId schemaId schemaName absoluteRequestPath moduleSessionId",
  },
  "kalo.list.db_objects": { kwargs: "schemaId moduleSessionId" },
  "kalo.get.db_object_parameters": {
    args: "",
    kwargs: "dbObjectName dbSchemaName dbObjectId dbType moduleSessionId",
  },
  "kalo.get.db_function_return_type": {
    args: "dbObjectName dbSchemaName",
    kwargs: "moduleSessionId",
  },
  "kalo.delete.db_object": { args: "", kwargs: "dbObjectId moduleSessionId" },
  "kalo.update.db_object": {
    kwargs: "dbObjectId dbObjectName requestPath schemaId value moduleSessionId",
  },
  "kalo.get.table_columns_with_references": {
    args: "requestPath dbObjectName dbObjectId schemaId",
    kwargs: "schemaName dbObjectType moduleSessionId",
  },
  "kalo.get.objects": { args: "dbObjectId", kwargs: "moduleSessionId" },
  "kalo.get.object_fields_with_references": { args: "objectId", kwargs: "moduleSessionId" },
  "kalo.get.db_object_create_statement": { kwargs: "dbObjectId moduleSessionId" },
  "kalo.dump.db_object_create_statement": {
    kwargs: "dbObjectId filePath overwrite moduleSessionId",
  },
  "kalo.add.content_set": {
    args: "contentDir serviceId",
    kwargs: `requestPath requiresAuth options comments enabled replaceExisting ignoreList
      moduleSessionId`,
  },
  "kalo.get.content_set_count": { args: "serviceId", kwargs: "moduleSessionId" },
  "kalo.list.content_sets": { args: "serviceId", kwargs: "requestPath moduleSessionId" },
  "kalo.delete.content_set": { kwargs: "contentSetId moduleSessionId" },
  "kalo.update.content_set": { args: "contentSetId value moduleSessionId" },
  "kalo.get.folder_kalo_script_language": { args: "path", kwargs: "ignoreList" },
  "kalo.get.folder_kalo_script_definitions": { args: "path", kwargs: "language ignoreList" },
  "kalo.get.content_set_create_statement": { kwargs: "contentSetId moduleSessionId" },
  "kalo.dump.content_set_create_statement": {
    kwargs: "contentSetId filePath overwrite moduleSessionId",
  },
  "kalo.list.content_files": { args: "contentSetId", kwargs: "includeEnableState moduleSessionId" },
  "kalo.add.content_file": {
    args: "contentSetId requestPath requiresAuth enabled options content moduleSessionId",
  },
  "kalo.delete.content_file": { args: "contentFileId moduleSessionId" },
  "kalo.get.content_file_create_statement": { kwargs: "contentFileId moduleSessionId" },
  "kalo.dump.content_file_create_statement": {
    kwargs: "contentFileId filePath overwrite moduleSessionId",
  },
  "kalo.list.users": { kwargs: "serviceId authAppId moduleSessionId" },
  "kalo.add.user": {
    kwargs: `authAppId name email vendorUserId loginPermitted mappedUserId options appOptions
      authString userRoles moduleSessionId`,
  },
  "kalo.delete.user": { args: "userId moduleSessionId" },
  "kalo.update.user": { kwargs: "userId value userRoles moduleSessionId" },
  "kalo.list.user_roles": { args: "userId moduleSessionId" },
  "kalo.add.user_role": { args: "userId roleId comments moduleSessionId" },
  "kalo.delete.user_roles": { args: "roleId userId moduleSessionId" },
  "kalo.get.user_create_statement": { kwargs: "userId includeAllObjects moduleSessionId" },
  "kalo.dump.user_create_statement": {
    kwargs: "userId filePath overwrite includeAllObjects moduleSessionId",
  },
  "kalo.list.roles": { args: "serviceId moduleSessionId" },
  "kalo.get.role": { args: "roleId moduleSessionId" },
  "kalo.add.role": { args: "caption description options parentId serviceId moduleSessionId" },
  "kalo.update.role": { args: "roleId value moduleSessionId" },
  "kalo.delete.role": { args: "roleId moduleSessionId" },
  "kalo.list.role_privileges": { args: "roleId moduleSessionId" },
  "kalo.add.role_privilege": {
    args: "roleId servicePath schemaPath objectPath operations moduleSessionId",
  },
  "kalo.delete.role_privilege": {
    args: "roleId servicePath schemaPath objectPath operations moduleSessionId",
  },
  "kalo.get.role_create_statement": { args: "roleId moduleSessionId" },
  "kalo.dump.role_create_statement": { args: "roleId filePath overwrite moduleSessionId" },
  "kalo.list.router_ids": { args: "seenWithin moduleSessionId" },
  "kalo.list.routers": { args: "activeWhenSeenWithin moduleSessionId" },
  "kalo.delete.router": { args: "routerId moduleSessionId" },
  "kalo.get.router_services": { args: "routerId moduleSessionId" },
} as const satisfies Record<string, { args?: string; kwargs?: string }>;

export type CommandName = keyof typeof commands;

/** The names of a command's arguments, as they travel. */
export type ArgumentName<Name extends CommandName> = NamesIn<
  (typeof commands)[Name][keyof (typeof commands)[Name]]
>;

/** The names in a text, as they travel. */
export type NamesIn<Text> = SnakeCase<WordsIn<Text>>;

/** The names in a text, as they stand there. */
export type WordsIn<Text> = Text extends ""
  ? never
  : Text extends `${infer Some}${" " | "\n"}${infer Others}`
    ? WordsIn<Some> | WordsIn<Others>
    : Text;

type SnakeCase<Name> = Name extends `${infer First}${infer Rest}`
  ? `${First extends Lowercase<First> ? First : `_${Lowercase<First>}`}${SnakeCase<Rest>}`
  : "";
