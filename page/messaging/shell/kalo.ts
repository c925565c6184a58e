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
  getAvailableMetadataVersions: query<[], string[]>("kalo.get.available_metadata_versions"),
  configure: action<
    [
      enableKalo: boolean,
      updateIfAvailable?: boolean,
      options?: FreeRecord | string,
      version?: string,
      edition?: string,
    ]
  >("kalo.configure", { exempt: o }),
  status: query<[], KaloStatus>("kalo.status"),
  getConfigurationOptions: query<[], FreeRecord>("kalo.get.configuration_options", {
    exempt: ["result"],
  }),
  ignoreVersionUpgrade: action<[]>("kalo.ignore_version_upgrade"),

  // Services.
  listServices: query<[], KaloService[]>("kalo.list.services", { exempt: om }),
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
    defaults: { published: false },
    exempt: om,
  }),
  updateService: action<
    [serviceId: string, urlContextRoot: string, urlHostName: string, value: FreeRecord]
  >("kalo.update.service", { exempt: om }),
  deleteService: action<[serviceId: string]>("kalo.delete.service", {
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
  >("kalo.get.service", { exempt: om }),
  setCurrentService: action<[serviceId: string]>("kalo.set.current_service"),
  getCurrentServiceMetadata: query<[], KaloServiceMetadata>("kalo.get.current_service_metadata"),
  getServiceRequestPathAvailability: query<[serviceId: string, requestPath: string], boolean>(
    "kalo.get.service_request_path_availability",
  ),

  // Authentication apps.
  getAuthVendors: query<[], KaloAuthVendor[]>("kalo.get.authentication_vendors"),
  listAuthApps: query<[serviceId?: string], KaloAuthApp[]>("kalo.list.authentication_apps", {
    exempt: o,
  }),
  getAuthApp: query<[appId: string], KaloAuthApp>("kalo.get.authentication_app", { exempt: o }),
  linkAuthAppToService: action<[appId: string, serviceId: string]>(
    "kalo.add.authentication_app_link",
  ),
  unlinkAuthAppFromService: action<[appId: string, serviceId: string]>(
    "kalo.delete.authentication_app_link",
  ),
  deleteAuthApp: action<[appId: string]>("kalo.delete.authentication_app"),
  updateAuthApp: action<[appId: string, value: FreeRecord]>("kalo.update.authentication_app", {
    exempt: o,
  }),
  listAppServices: query<[appId: string], KaloService[]>("kalo.list.authentication_app_services", {
    exempt: om,
  }),

  // Users and roles.
  listUsers: query<[serviceId?: string, authAppId?: string], KaloUser[]>("kalo.list.users", {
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
  >("kalo.add.user", { exempt: oa }),
  updateUser: action<[userId: string, value: FreeRecord, userRoles?: KaloUserRole[]]>(
    "kalo.update.user",
    { exempt: oa },
  ),
  deleteUser: action<[userId: string]>("kalo.delete.user"),
  listRoles: query<[serviceId?: string], KaloRole[]>("kalo.list.roles", { exempt: o }),
  listUserRoles: query<[userId: string], KaloUserRole[]>("kalo.list.user_roles", { exempt: o }),

  // Schemas.
  listSchemas: query<[serviceId?: string], KaloSchema[]>("kalo.list.schemas", { exempt: om }),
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
  >("kalo.add.schema", { exempt: om }),
  deleteSchema: action<[schemaId: string, serviceId: string]>("kalo.delete.schema", {
    defaults: { schemaName: null },
  }),

  // Database objects.
  listDbObjects: query<[schemaId: string], KaloDbObject[]>("kalo.list.db_objects", { exempt: oms }),
  getDbObject: query<
    [dbObjectId?: string, schemaId?: string, schemaName?: string, absoluteRequestPath?: string],
    KaloDbObject
  >("kalo.get.db_object", { exempt: oms }),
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
  >("kalo.update.db_object", { exempt: oms }),
  deleteDbObject: action<[dbObjectId: string]>("kalo.delete.db_object"),
  getObjects: query<[dbObjectId: string], KaloObject[]>("kalo.get.objects", { exempt: oms }),
  getObjectFieldsWithReferences: query<[objectId: string], KaloObjectField[]>(
    "kalo.get.object_fields_with_references",
    { exempt: osj },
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
  >("kalo.get.table_columns_with_references", { exempt: j }),
  getDbObjectParameters: query<
    [dbObjectName?: string, dbSchemaName?: string, dbObjectId?: string, dbType?: string],
    KaloRoutineParameter[]
  >("kalo.get.db_object_parameters"),
  getDbFunctionReturnType: query<[dbObjectName: string, dbSchemaName: string], string>(
    "kalo.get.db_function_return_type",
  ),

  // Content sets, content files and scripts.
  getContentSetCount: query<[serviceId?: string], number>("kalo.get.content_set_count"),
  listContentSets: query<[serviceId: string, requestPath?: string], KaloContentSet[]>(
    "kalo.list.content_sets",
    { exempt: o },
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
    order: `contentDir requestPath requiresAuth options serviceId comments enabled
      replaceExisting ignoreList onData`,
    exempt: o,
  }),
  deleteContentSet: action<[contentSetId: string]>("kalo.delete.content_set"),
  listContentFiles: query<[contentSetId: string, includeEnableState?: boolean], KaloContentFile[]>(
    "kalo.list.content_files",
    { exempt: o },
  ),
  getFileKaloScriptDefinitions: query<[path: string, language: string], BackendRecord>(
    "kalo.get.file_kalo_script_definitions",
  ),
  getFolderKaloScriptLanguage: query<[path: string, ignoreList?: string], string | undefined>(
    "kalo.get.folder_kalo_script_language",
  ),
  getFolderKaloScriptDefinitions: query<
    [path: string, language: string, ignoreList?: string, onData?: DataCallback],
    BackendRecord
  >("kalo.get.folder_kalo_script_definitions", { order: "path language ignoreList onData" }),

  // Routers.
  listRouterIds: query<[seenWithin?: number], number[]>("kalo.list.router_ids"),
  listRouters: query<[activeWhenSeenWithin?: number], KaloRouter[]>("kalo.list.routers", {
    exempt: o,
  }),
  deleteRouter: action<[routerId: number]>("kalo.delete.router"),
  getRouterServices: query<[routerId: number], KaloRouterService[]>("kalo.get.router_services"),

  // SDK.
  getSdkBaseClasses: query<[sdkLanguage: string, prepareForRuntime?: boolean], string>(
    "kalo.get.sdk_base_classes",
  ),
  getSdkServiceClasses: query<
    [serviceId: string, sdkLanguage: string, prepareForRuntime?: boolean, serviceUrl?: string],
    string
  >("kalo.get.sdk_service_classes"),
  getRuntimeManagementCode: query<[], string>("kalo.get.runtime_management_code"),
  dumpSdkServiceFiles: query<[directory: string, options: FreeRecord], KaloSdkExport>(
    "kalo.dump.sdk_service_files",
  ),
  getSdkOptions: query<[directory: string], KaloSdkOptions | undefined>("kalo.get.sdk_options"),

  // Create statements and their dumps.
  getServiceCreateStatement: query<[serviceId: string, includeDatabaseEndpoints?: boolean], string>(
    "kalo.get.service_create_statement",
  ),
  getSchemaCreateStatement: query<[schemaId: string, includeDatabaseEndpoints?: boolean], string>(
    "kalo.get.schema_create_statement",
  ),
  getAuthAppCreateStatement: query<
    [authAppId: string, serviceId?: string, includeAllObjects?: boolean],
    string
  >("kalo.get.auth_app_create_statement"),
  getUserCreateStatement: query<[userId: string, includeAllObjects?: boolean], string>(
    "kalo.get.user_create_statement",
  ),
  getDbObjectCreateStatement: query<[dbObjectId: string], string>(
    "kalo.get.db_object_create_statement",
  ),
  getContentSetCreateStatement: query<[contentSetId: string], string>(
    "kalo.get.content_set_create_statement",
  ),
  getContentFileCreateStatement: query<[contentFileId: string], string>(
    "kalo.get.content_file_create_statement",
  ),
  dumpServiceSqlScript: query<
    [service: string, endpoints: string, filePath: string, overwrite?: boolean, zip?: boolean],
    string
  >("kalo.dump.service_sql_script"),
  dumpSchemaCreateStatement: query<
    [schemaId: string, filePath: string, overwrite?: boolean, includeDatabaseEndpoints?: boolean],
    string
  >("kalo.dump.schema_create_statement"),
  dumpDbObjectCreateStatement: query<
    [dbObjectId: string, filePath: string, overwrite?: boolean],
    string
  >("kalo.dump.db_object_create_statement"),
  dumpAuthAppCreateStatement: query<
    [
      authAppId: string,
      serviceId: string,
      filePath: string,
      overwrite?: boolean,
      includeAllObjects?: boolean,
    ],
    string
  >("kalo.dump.auth_app_create_statement"),
  dumpUserCreateStatement: query<
    [userId: string, filePath: string, overwrite?: boolean, includeAllObjects?: boolean],
    string
  >("kalo.dump.user_create_statement"),
  dumpContentSetCreateStatement: query<
    [contentSetId: string, filePath: string, overwrite?: boolean],
    string
  >("kalo.dump.content_set_create_statement"),
  dumpContentFileCreateStatement: query<
    [contentFileId: string, filePath: string, overwrite?: boolean],
    string
  >("kalo.dump.content_file_create_statement"),

  // Dumps and loads of schemas, objects and service projects.
  dumpSchema:
    action<
      [
        path: string,
        serviceId?: string,
        serviceName?: string,
        schemaId?: string,
        schemaName?: string,
      ]
    >("kalo.dump.schema"),
  dumpObject:
    action<
      [
        path: string,
        serviceId?: string,
        serviceName?: string,
        schemaId?: string,
        schemaName?: string,
        objectId?: string,
        objectName?: string,
      ]
    >("kalo.dump.object"),
  loadSchema: action<[path: string, serviceId?: string, serviceName?: string]>("kalo.load.schema"),
  loadObject:
    action<
      [
        path: string,
        serviceId?: string,
        serviceName?: string,
        schemaId?: string,
        schemaName?: string,
      ]
    >("kalo.load.object"),
  loadProject: action<[source: string]>("kalo.load.service_project"),
};

const addApp = query<[], { authAppId: string }>("kalo.add.authentication_app", { exempt: o });
const changeSchema = action<[]>("kalo.update.schema", { exempt: om });
const dumpProject = action<[]>("kalo.dump.service_project");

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
