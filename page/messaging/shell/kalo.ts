import type { KaloServiceAccess } from "../../base";
import type { DataCallback } from "../message-scheduler";
import type { ShellInteractiveInterface } from "../shell-interactive-interface";
import { action, type BackendRecord, query, SessionFamily, withCommands } from "./command-family";
import type {
  FreeRecord,
  KaloAuthApp,
  KaloAuthVendor,
  KaloContentFile,
  KaloContentSet,
  KaloDbObject,
  KaloObject,
  KaloObjectField,
  KaloRole,
  KaloRouter,
  KaloRouterService,
  KaloRoutineParameter,
  KaloSchema,
  KaloSdkExport,
  KaloSdkOptions,
  KaloService,
  KaloServiceMetadata,
  KaloStatus,
  KaloTableColumn,
  KaloUser,
  KaloUserRole,
} from "./kalo-records";

// Free-form records keep their keys; those of two words are listed in both letter cases.
const o = ["options"];
const om = [...o, "metadata"];
const oa = [...o, "appOptions", "app_options"];
const os = [...o, "sdkOptions", "sdk_options"];
const oms = [...os, "metadata"];
const osj = [...os, "jsonSchema", "json_schema"];
const j = ["jsonSchemaDef", "json_schema_def"];

const kaloCommands = {
  // Configuration and status.
  getAvailableMetadataVersions: query<[], string[]>("kalo.get.available_metadata_versions", {
    args: "moduleSessionId",
  }),
  configure: action<
    [
      enableKalo: boolean,
      updateIfAvailable?: boolean,
      options?: FreeRecord | string,
      version?: string,
      edition?: string,
    ]
  >("kalo.configure", {
    args: "enableKalo updateIfAvailable options version edition moduleSessionId",
    exempt: o,
  }),
  status: query<[], KaloStatus>("kalo.status", { args: "moduleSessionId" }),
  getConfigurationOptions: query<[], FreeRecord>("kalo.get.configuration_options", {
    args: "moduleSessionId",
    exempt: ["result"],
  }),
  ignoreVersionUpgrade: action<[]>("kalo.ignore_version_upgrade", { args: "moduleSessionId" }),

  // Services.
  listServices: query<[], KaloService[]>("kalo.list.services", {
    kwargs: "moduleSessionId",
    exempt: om,
  }),
  addService: query<
    [
      urlContextRoot: string,
      name: string,
      urlProtocol: string[],
      urlHostName: string,
      comments?: string,
      enabled?: KaloServiceAccess,
      options?: FreeRecord,
      authPath?: string,
      authCompletedUrl?: string,
      authCompletedUrlValidation?: string,
      authCompletedPageContent?: string,
      metadata?: FreeRecord,
      published?: boolean,
    ],
    KaloService
  >("kalo.add.service", {
    kwargs: `urlContextRoot name urlProtocol urlHostName comments enabled options authPath
      authCompletedUrl authCompletedUrlValidation authCompletedPageContent metadata
      published moduleSessionId`,
    defaults: { published: false },
    exempt: om,
  }),
  updateService: action<
    [serviceId: string, urlContextRoot: string, urlHostName: string, value: FreeRecord]
  >("kalo.update.service", {
    kwargs: "serviceId urlContextRoot urlHostName value moduleSessionId",
    exempt: om,
  }),
  deleteService: action<[serviceId: string]>("kalo.delete.service", {
    kwargs: "serviceId urlContextRoot urlHostName moduleSessionId",
    defaults: { urlContextRoot: null, urlHostName: null },
  }),
  getService: query<
    [
      serviceId?: string,
      urlContextRoot?: string,
      urlHostName?: string,
      getDefault?: boolean,
      autoSelectSingle?: boolean,
    ],
    KaloService
  >("kalo.get.service", {
    kwargs: `serviceId urlContextRoot urlHostName getDefault autoSelectSingle moduleSessionId`,
    exempt: om,
  }),
  setCurrentService: action<[serviceId: string]>("kalo.set.current_service", {
    kwargs: "serviceId moduleSessionId",
  }),
  getCurrentServiceMetadata: query<[], KaloServiceMetadata>("kalo.get.current_service_metadata", {
    kwargs: "moduleSessionId",
  }),
  getServiceRequestPathAvailability: query<[serviceId: string, requestPath: string], boolean>(
    "kalo.get.service_request_path_availability",
    { kwargs: "serviceId requestPath moduleSessionId" },
  ),

  // Authentication apps.
  getAuthVendors: query<[], KaloAuthVendor[]>("kalo.get.authentication_vendors", {
    kwargs: "moduleSessionId",
  }),
  listAuthApps: query<[serviceId?: string], KaloAuthApp[]>("kalo.list.authentication_apps", {
    args: "serviceId",
    kwargs: "moduleSessionId",
    exempt: o,
  }),
  getAuthApp: query<[appId: string], KaloAuthApp>("kalo.get.authentication_app", {
    args: "appId moduleSessionId",
    exempt: o,
  }),
  linkAuthAppToService: action<[appId: string, serviceId: string]>(
    "kalo.add.authentication_app_link",
    { args: "appId serviceId", kwargs: "moduleSessionId" },
  ),
  unlinkAuthAppFromService: action<[appId: string, serviceId: string]>(
    "kalo.delete.authentication_app_link",
    { args: "appId serviceId", kwargs: "moduleSessionId" },
  ),
  deleteAuthApp: action<[appId: string]>("kalo.delete.authentication_app", {
    kwargs: "appId moduleSessionId",
  }),
  updateAuthApp: action<[appId: string, value: FreeRecord]>("kalo.update.authentication_app", {
    kwargs: "appId value moduleSessionId",
    exempt: o,
  }),
  listAppServices: query<[appId: string], KaloService[]>("kalo.list.authentication_app_services", {
    args: "appId moduleSessionId",
    exempt: om,
  }),

  // Users and roles.
  listUsers: query<[serviceId?: string, authAppId?: string], KaloUser[]>("kalo.list.users", {
    kwargs: "serviceId authAppId moduleSessionId",
    exempt: oa,
  }),
  addUser: action<
    [
      authAppId: string,
      name: string,
      email?: string,
      vendorUserId?: string,
      loginPermitted?: boolean,
      mappedUserId?: string,
      options?: FreeRecord,
      appOptions?: FreeRecord,
      authString?: string,
      userRoles?: KaloUserRole[],
    ]
  >("kalo.add.user", {
    kwargs: `authAppId name email vendorUserId loginPermitted mappedUserId options appOptions
      authString userRoles moduleSessionId`,
    exempt: oa,
  }),
  updateUser: action<[userId: string, value: FreeRecord, userRoles?: KaloUserRole[]]>(
    "kalo.update.user",
    { kwargs: "userId value userRoles moduleSessionId", exempt: oa },
  ),
  deleteUser: action<[userId: string]>("kalo.delete.user", { args: "userId moduleSessionId" }),
  listRoles: query<[serviceId?: string], KaloRole[]>("kalo.list.roles", {
    args: "serviceId moduleSessionId",
    exempt: o,
  }),
  listUserRoles: query<[userId: string], KaloUserRole[]>("kalo.list.user_roles", {
    args: "userId moduleSessionId",
    exempt: o,
  }),

  // Schemas.
  listSchemas: query<[serviceId?: string], KaloSchema[]>("kalo.list.schemas", {
    args: "serviceId",
    kwargs: "moduleSessionId",
    exempt: om,
  }),
  getSchema: query<
    [
      schemaId?: string,
      serviceId?: string,
      requestPath?: string,
      schemaName?: string,
      autoSelectSingle?: boolean,
    ],
    KaloSchema
  >("kalo.get.schema", {
    kwargs: "schemaId serviceId requestPath schemaName autoSelectSingle moduleSessionId",
    defaults: {
      schemaId: null,
      serviceId: null,
      requestPath: null,
      schemaName: null,
      autoSelectSingle: null,
    },
    exempt: om,
  }),
  addSchema: query<
    [
      serviceId: string,
      schemaName: string,
      enabled: KaloServiceAccess,
      requestPath: string,
      requiresAuth: boolean,
      options?: FreeRecord,
      itemsPerPage?: number,
      comments?: string,
      metadata?: FreeRecord,
    ],
    string
  >("kalo.add.schema", {
    kwargs: `serviceId schemaName enabled requestPath requiresAuth options itemsPerPage
      comments metadata moduleSessionId`,
    exempt: om,
  }),
  deleteSchema: action<[schemaId: string, serviceId: string]>("kalo.delete.schema", {
    kwargs: "schemaId serviceId schemaName moduleSessionId",
    defaults: { schemaName: null },
  }),

  // Database objects.
  listDbObjects: query<[schemaId: string], KaloDbObject[]>("kalo.list.db_objects", {
    kwargs: "schemaId moduleSessionId",
    exempt: oms,
  }),
  getDbObject: query<
    [dbObjectId?: string, schemaId?: string, schemaName?: string, absoluteRequestPath?: string],
    KaloDbObject
  >("kalo.get.db_object", {
    args: "",
    kwargs: "dbObjectId schemaId schemaName absoluteRequestPath moduleSessionId",
    exempt: oms,
  }),
  addDbObject: query<
    [
      dbObjectName: string,
      dbObjectType: string,
      autoAddSchema: boolean,
      requestPath: string,
      enabled: KaloServiceAccess,
      crudOperationFormat: string,
      requiresAuth: boolean,
      autoDetectMediaType: boolean,
      options?: FreeRecord,
      metadata?: FreeRecord,
      itemsPerPage?: number,
      schemaId?: string,
      schemaName?: string,
      comments?: string,
      mediaType?: string,
      authStoredProcedure?: string,
      objects?: KaloObject[],
    ],
    string
  >("kalo.add.db_object", {
    kwargs: `dbObjectName dbObjectType autoAddSchema requestPath enabled crudOperationFormat
      requiresAuth autoDetectMediaType options metadata itemsPerPage schemaId
      schemaName comments mediaType authStoredProcedure objects moduleSessionId`,
    defaults: { itemsPerPage: undefined },
    exempt: oms,
  }),
  updateDbObject: action<
    [
      dbObjectId: string,
      dbObjectName: string,
      requestPath: string,
      schemaId: string,
      value: FreeRecord,
    ]
  >("kalo.update.db_object", {
    kwargs: "dbObjectId dbObjectName requestPath schemaId value moduleSessionId",
    exempt: oms,
  }),
  deleteDbObject: action<[dbObjectId: string]>("kalo.delete.db_object", {
    args: "",
    kwargs: "dbObjectId moduleSessionId",
  }),
  getObjects: query<[dbObjectId: string], KaloObject[]>("kalo.get.objects", {
    args: "dbObjectId",
    kwargs: "moduleSessionId",
    exempt: oms,
  }),
  getObjectFieldsWithReferences: query<[objectId: string], KaloObjectField[]>(
    "kalo.get.object_fields_with_references",
    { args: "objectId", kwargs: "moduleSessionId", exempt: osj },
  ),
  getTableColumnsWithReferences: query<
    [
      requestPath?: string,
      dbObjectName?: string,
      dbObjectId?: string,
      schemaId?: string,
      schemaName?: string,
      dbObjectType?: string,
    ],
    KaloTableColumn[]
  >("kalo.get.table_columns_with_references", {
    args: "requestPath dbObjectName dbObjectId schemaId",
    kwargs: "schemaName dbObjectType moduleSessionId",
    exempt: j,
  }),
  getDbObjectParameters: query<
    [dbObjectName?: string, dbSchemaName?: string, dbObjectId?: string, dbType?: string],
    KaloRoutineParameter[]
  >("kalo.get.db_object_parameters", {
    args: "",
    kwargs: "dbObjectName dbSchemaName dbObjectId dbType moduleSessionId",
  }),
  getDbFunctionReturnType: query<[dbObjectName: string, dbSchemaName: string], string>(
    "kalo.get.db_function_return_type",
    { args: "dbObjectName dbSchemaName", kwargs: "moduleSessionId" },
  ),

  // Content sets, content files and scripts.
  getContentSetCount: query<[serviceId?: string], number>("kalo.get.content_set_count", {
    args: "serviceId",
    kwargs: "moduleSessionId",
  }),
  listContentSets: query<[serviceId: string, requestPath?: string], KaloContentSet[]>(
    "kalo.list.content_sets",
    { args: "serviceId", kwargs: "requestPath moduleSessionId", exempt: o },
  ),
  addContentSet: query<
    [
      contentDir: string,
      requestPath: string,
      requiresAuth: boolean,
      options: FreeRecord,
      serviceId: string,
      comments?: string,
      enabled?: KaloServiceAccess,
      replaceExisting?: boolean,
      ignoreList?: string,
      onData?: DataCallback,
    ],
    BackendRecord
  >("kalo.add.content_set", {
    args: "contentDir serviceId",
    kwargs: `requestPath requiresAuth options comments enabled replaceExisting ignoreList
      moduleSessionId`,
    order: `contentDir requestPath requiresAuth options serviceId comments enabled
      replaceExisting ignoreList onData`,
    exempt: o,
  }),
  deleteContentSet: action<[contentSetId: string]>("kalo.delete.content_set", {
    kwargs: "contentSetId moduleSessionId",
  }),
  listContentFiles: query<[contentSetId: string, includeEnableState?: boolean], KaloContentFile[]>(
    "kalo.list.content_files",
    { args: "contentSetId", kwargs: "includeEnableState moduleSessionId", exempt: o },
  ),
  getFileKaloScriptDefinitions: query<[path: string, language: string], BackendRecord>(
    "kalo.get.file_kalo_script_definitions",
    { args: "path", kwargs: "language" },
  ),
  getFolderKaloScriptLanguage: query<[path: string, ignoreList?: string], string | undefined>(
    "kalo.get.folder_kalo_script_language",
    { args: "path", kwargs: "ignoreList" },
  ),
  getFolderKaloScriptDefinitions: query<
    [path: string, language: string, ignoreList?: string, onData?: DataCallback],
    BackendRecord
  >("kalo.get.folder_kalo_script_definitions", {
    args: "path",
    kwargs: "language ignoreList",
    order: "path language ignoreList onData",
  }),

  // Routers.
  listRouterIds: query<[seenWithin?: number], number[]>("kalo.list.router_ids", {
    args: "seenWithin moduleSessionId",
  }),
  listRouters: query<[activeWhenSeenWithin?: number], KaloRouter[]>("kalo.list.routers", {
    args: "activeWhenSeenWithin moduleSessionId",
    exempt: o,
  }),
  deleteRouter: action<[routerId: number]>("kalo.delete.router", {
    args: "routerId moduleSessionId",
  }),
  getRouterServices: query<[routerId: number], KaloRouterService[]>("kalo.get.router_services", {
    args: "routerId moduleSessionId",
  }),

  // SDK.
  getSdkBaseClasses: query<[sdkLanguage: string, prepareForRuntime?: boolean], string>(
    "kalo.get.sdk_base_classes",
    { kwargs: "sdkLanguage prepareForRuntime moduleSessionId" },
  ),
  getSdkServiceClasses: query<
    [serviceId: string, sdkLanguage: string, prepareForRuntime?: boolean, serviceUrl?: string],
    string
  >("kalo.get.sdk_service_classes", {
    kwargs: "serviceId sdkLanguage prepareForRuntime serviceUrl moduleSessionId",
  }),
  getRuntimeManagementCode: query<[], string>("kalo.get.runtime_management_code", {
    kwargs: "moduleSessionId",
  }),
  dumpSdkServiceFiles: query<[directory: string, options: FreeRecord], KaloSdkExport>(
    "kalo.dump.sdk_service_files",
    { kwargs: "directory options moduleSessionId" },
  ),
  getSdkOptions: query<[directory: string], KaloSdkOptions | undefined>("kalo.get.sdk_options", {
    args: "directory",
  }),

  // Create statements and their dumps.
  getServiceCreateStatement: query<[serviceId: string, includeDatabaseEndpoints?: boolean], string>(
    "kalo.get.service_create_statement",
    { kwargs: "serviceId includeDatabaseEndpoints moduleSessionId" },
  ),
  getSchemaCreateStatement: query<[schemaId: string, includeDatabaseEndpoints?: boolean], string>(
    "kalo.get.schema_create_statement",
    { kwargs: "schemaId includeDatabaseEndpoints moduleSessionId" },
  ),
  getAuthAppCreateStatement: query<
    [authAppId: string, serviceId?: string, includeAllObjects?: boolean],
    string
  >("kalo.get.auth_app_create_statement", {
    kwargs: "authAppId serviceId includeAllObjects moduleSessionId",
  }),
  getUserCreateStatement: query<[userId: string, includeAllObjects?: boolean], string>(
    "kalo.get.user_create_statement",
    { kwargs: "userId includeAllObjects moduleSessionId" },
  ),
  getDbObjectCreateStatement: query<[dbObjectId: string], string>(
    "kalo.get.db_object_create_statement",
    { kwargs: "dbObjectId moduleSessionId" },
  ),
  getContentSetCreateStatement: query<[contentSetId: string], string>(
    "kalo.get.content_set_create_statement",
    { kwargs: "contentSetId moduleSessionId" },
  ),
  getContentFileCreateStatement: query<[contentFileId: string], string>(
    "kalo.get.content_file_create_statement",
    { kwargs: "contentFileId moduleSessionId" },
  ),
  dumpServiceSqlScript: query<
    [service: string, endpoints: string, filePath: string, overwrite?: boolean, zip?: boolean],
    string
  >("kalo.dump.service_sql_script", {
    kwargs: "service endpoints filePath overwrite zip moduleSessionId",
  }),
  dumpSchemaCreateStatement: query<
    [schemaId: string, filePath: string, overwrite?: boolean, includeDatabaseEndpoints?: boolean],
    string
  >("kalo.dump.schema_create_statement", {
    kwargs: "schemaId filePath overwrite includeDatabaseEndpoints moduleSessionId",
  }),
  dumpDbObjectCreateStatement: query<
    [dbObjectId: string, filePath: string, overwrite?: boolean],
    string
  >("kalo.dump.db_object_create_statement", {
    kwargs: "dbObjectId filePath overwrite moduleSessionId",
  }),
  dumpAuthAppCreateStatement: query<
    [
      authAppId: string,
      serviceId: string,
      filePath: string,
      overwrite?: boolean,
      includeAllObjects?: boolean,
    ],
    string
  >("kalo.dump.auth_app_create_statement", {
    kwargs: "authAppId serviceId filePath overwrite includeAllObjects moduleSessionId",
  }),
  dumpUserCreateStatement: query<
    [userId: string, filePath: string, overwrite?: boolean, includeAllObjects?: boolean],
    string
  >("kalo.dump.user_create_statement", {
    kwargs: "userId filePath overwrite includeAllObjects moduleSessionId",
  }),
  dumpContentSetCreateStatement: query<
    [contentSetId: string, filePath: string, overwrite?: boolean],
    string
  >("kalo.dump.content_set_create_statement", {
    kwargs: "contentSetId filePath overwrite moduleSessionId",
  }),
  dumpContentFileCreateStatement: query<
    [contentFileId: string, filePath: string, overwrite?: boolean],
    string
  >("kalo.dump.content_file_create_statement", {
    kwargs: "contentFileId filePath overwrite moduleSessionId",
  }),

  // Dumps and loads of schemas, objects and service projects.
  dumpSchema: action<
    [path: string, serviceId?: string, serviceName?: string, schemaId?: string, schemaName?: string]
  >("kalo.dump.schema", {
    args: "path",
    kwargs: "serviceId serviceName schemaId schemaName moduleSessionId",
  }),
  dumpObject: action<
    [
      path: string,
      serviceId?: string,
      serviceName?: string,
      schemaId?: string,
      schemaName?: string,
      objectId?: string,
      objectName?: string,
    ]
  >("kalo.dump.object", {
    args: "path",
    kwargs: "serviceId serviceName schemaId schemaName objectId objectName moduleSessionId",
  }),
  loadSchema: action<[path: string, serviceId?: string, serviceName?: string]>("kalo.load.schema", {
    args: "path",
    kwargs: "serviceId serviceName moduleSessionId",
  }),
  loadObject: action<
    [path: string, serviceId?: string, serviceName?: string, schemaId?: string, schemaName?: string]
  >("kalo.load.object", {
    args: "path",
    kwargs: "serviceId serviceName schemaId schemaName moduleSessionId",
  }),
  loadProject: action<[source: string]>("kalo.load.service_project", {
    kwargs: "source moduleSessionId",
  }),
};

const addApp = query<[], { authAppId: string }>("kalo.add.authentication_app", {
  args: "serviceId appName",
  kwargs: `authVendorId description url urlDirectAuth accessToken appId limitToRegisteredUsers
    registeredUsers defaultRoleId options moduleSessionId`,
  exempt: o,
});
const changeSchema = action<[]>("kalo.update.schema", {
  kwargs: "moduleSessionId schemaId value",
  exempt: om,
});
const dumpProject = action<[]>("kalo.dump.service_project", {
  kwargs: "services settings destination zip overwrite moduleSessionId",
});

/** The REST services of a server, in the session of the SQL editor that this belongs to. */
export class ShellInterfaceKalo extends withCommands(SessionFamily, kaloCommands) {
  constructor(private readonly backend: ShellInteractiveInterface) {
    super();
  }

  addAuthApp(
    authApp: KaloAuthApp,
    registeredUsers?: string,
    serviceId?: string,
  ): Promise<{ authAppId: string }> {
    const values = { ...authApp, appName: authApp.name, registeredUsers, serviceId };
    return this.runWith(addApp, values);
  }

  /** What is left out stays as it is. */
  updateSchema(
    schemaId: string,
    serviceId?: string,
    schemaName?: string,
    requestPath?: string,
    requiresAuth?: boolean,
    enabled?: KaloServiceAccess,
    itemsPerPage?: number | null,
    comments?: string,
    options?: FreeRecord,
    metadata?: FreeRecord,
  ): Promise<void> {
    const value = {
      serviceId,
      schemaName,
      requestPath,
      requiresAuth,
      enabled,
      itemsPerPage,
      comments,
      options,
      metadata,
    };
    return this.runWith(changeSchema, { schemaId, value });
  }

  /** Dumps a service with everything in it, over a project that may already be there. */
  dumpServiceAsProject(
    serviceName: string,
    destination: string,
    name: string,
    description?: string,
    publisher?: string,
    version?: string,
    iconPath?: string,
    zip?: boolean,
  ): Promise<void> {
    const service = {
      name: serviceName,
      includeDatabaseEndpoints: true,
      includeStaticEndpoints: true,
      includeDynamicEndpoints: true,
    };
    return this.runWith(dumpProject, {
      services: [service],
      settings: { name, description, publisher, version, iconPath },
      destination,
      zip,
      overwrite: true,
    });
  }

  protected override get prompts(): ShellInteractiveInterface {
    return this.backend;
  }
}
