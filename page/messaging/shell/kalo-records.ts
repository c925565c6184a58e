import type { KaloServiceAccess } from "../../base";

/** The REST-service records of the backend, with the fields that pages rely on. */

/** A record whose keys are the user's or the server's own; they travel as they stand. */
export type FreeRecord = Record<string, unknown>;

export interface KaloStatus {
  serviceConfigured: boolean;
  serviceEnabled: boolean;
  serviceCount: number;
  serviceUpgradeable: boolean;
  serviceUpgradeIgnored: boolean;
  serviceBeingUpgraded?: boolean;
  majorUpgradeRequired?: boolean;
  currentMetadataVersion?: string;
  availableMetadataVersion?: string;
  requiredRouterVersion?: string;
}

export interface KaloService {
  id: string;
  name: string;
  urlContextRoot: string;
  urlHostName: string;
  urlProtocol: string[];
  /** Host name and context root. */
  fullServicePath?: string;
  hostCtx: string;
  enabled: KaloServiceAccess;
  published: number;
  isCurrent: number;
  comments?: string;
  options?: FreeRecord;
  metadata?: FreeRecord;
  authPath?: string;
  authCompletedUrl?: string;
  authCompletedUrlValidation?: string;
  authCompletedPageContent?: string;
  inDevelopment?: { developers: string[] };
}

export interface KaloServiceMetadata {
  id?: string;
  hostCtx?: string;
  metadataVersion?: string;
}

export interface KaloAuthVendor {
  id: string;
  name: string;
}

export interface KaloAuthApp {
  id?: string;
  name?: string;
  authVendorId?: string;
  authVendor?: string;
  description?: string;
  url?: string;
  urlDirectAuth?: string;
  accessToken?: string;
  appId?: string;
  enabled?: boolean;
  limitToRegisteredUsers?: boolean;
  defaultRoleId?: string | null;
  options?: FreeRecord;
  serviceId?: string;
}

export interface KaloUser {
  id?: string;
  authAppId?: string;
  name?: string;
  email?: string;
  vendorUserId?: string;
  loginPermitted?: boolean;
  mappedUserId?: string;
  options?: FreeRecord;
  appOptions?: FreeRecord;
  authString?: string;
}

export interface KaloRole {
  id: string;
  caption: string;
}

export interface KaloUserRole {
  userId?: string;
  roleId: string;
  comments?: string;
}

export interface KaloSchema {
  id: string;
  serviceId: string;
  name: string;
  requestPath: string;
  requiresAuth: number;
  enabled: KaloServiceAccess;
  itemsPerPage?: number;
  comments?: string;
  options?: FreeRecord;
  metadata?: FreeRecord;
  hostCtx: string;
}

export interface KaloDbObject {
  id: string;
  name: string;
  requestPath: string;
  enabled: KaloServiceAccess;
  objectType: string;
  dbSchemaId?: string;
  schemaName?: string;
  crudOperationFormat?: string;
  requiresAuth?: number;
  itemsPerPage?: number;
  comments?: string;
  mediaType?: string;
  autoDetectMediaType?: number;
  authStoredProcedure?: string;
  options?: FreeRecord;
  metadata?: FreeRecord;
  objects?: KaloObject[];
  /** Of the service that offers it. */
  serviceId?: string;
  hostCtx?: string;
  schemaRequestPath?: string;
  crudOperations?: string[];
  rowUserOwnershipEnforced?: number;
}

export interface KaloObject {
  id: string;
  dbObjectId: string;
  name: string;
  position: number;
  kind: string;
  sdkOptions?: FreeRecord;
  comments?: string;
  options?: FreeRecord;
  rowOwnershipFieldId?: string;
  fields?: KaloObjectField[];
}

export interface KaloObjectField {
  id: string;
  objectId: string;
  representsReferenceId?: string;
  parentReferenceId?: string;
  name: string;
  position: number;
  dbColumn?: KaloDbColumn;
  enabled: boolean;
  allowFiltering: boolean;
  allowSorting: boolean;
  noCheck: boolean;
  noUpdate: boolean;
  sdkOptions?: FreeRecord;
  comments?: string;
  jsonSchemaDef?: FreeRecord;
  /** 1 for the top level. */
  lev: number;
  objectReference?: KaloObjectReference;
}

export interface KaloDbColumn {
  name: string;
  datatype: string;
  notNull: boolean;
  isPrimary: boolean;
  isUnique: boolean;
  isGenerated: boolean;
  isArray?: boolean;
  /** For parameters of routines. */
  in?: boolean;
  out?: boolean;
  charset?: string;
  collation?: string;
}

export interface KaloObjectReference {
  id: string;
  referenceMapping: KaloReferenceMapping;
  unnest: boolean;
  reduceToValueOfFieldId?: string;
  rowOwnershipFieldId?: string;
  options?: FreeRecord;
  sdkOptions?: FreeRecord;
  comments?: string;
}

export interface KaloReferenceMapping {
  kind: "1:1" | "n:1" | "1:n";
  referencedSchema: string;
  referencedTable: string;
  [member: string]: unknown;
}

/** A column of a table or view, or a relation of it through a foreign key. */
export interface KaloTableColumn {
  name: string;
  position: number;
  dbColumn?: KaloDbColumn;
  jsonSchemaDef?: FreeRecord;
  referenceMapping?: KaloReferenceMapping;
  refColumnNames?: string;
}

export interface KaloRoutineParameter {
  name: string;
  position: number;
  /** Holds "IN", "OUT" or both. */
  mode: string;
  datatype: string;
  charset?: string;
  collation?: string;
}

export interface KaloContentSet {
  id: string;
  serviceId?: string;
  requestPath: string;
  enabled: KaloServiceAccess;
  requiresAuth?: number;
  comments?: string;
  options?: FreeRecord;
}

export interface KaloContentFile {
  id: string;
  requestPath: string;
  size: number;
  enabled: KaloServiceAccess;
}

export interface KaloRouter {
  id: number;
  address: string;
  version: string;
  /** Has been heard of lately. */
  active?: boolean;
  options?: FreeRecord;
}

export interface KaloRouterService {
  serviceUrlHostName: string;
  serviceUrlContextRoot: string;
  published: number;
  inDevelopment?: { developers: string[] };
}

export interface KaloSdkOptions {
  serviceId?: string;
  dbConnectionUri?: string;
  sdkLanguage?: string;
  serviceUrl?: string;
  addAppBaseClass?: string;
  header?: string;
}

export interface KaloSdkExport {
  files: string[];
  /** What the code of some languages builds on, and nobody has here. */
  missingModule?: string;
}
