/** What the application shell offers to the modules that it shows. */

// What trees, tabs and pages hold.
export * from "./admin-pages/admin-page-table";
export * from "./admin-pages/administration-page-body";
export * from "./connections/connection-constants";
export * from "./connections/connection-endpoints";
export * from "./documents/document-captions";
export * from "./documents/workspace-ids";
export * from "./entries/document-context";
export * from "./entries/entity-types";
export * from "./entries/entry-icons";
export * from "./features/cloud-types";
export * from "./features/kalo-types";
// Running code.
export * from "./scripting/console-texts";
export * from "./scripting/scripting-api";
export * from "./scripting/statement-results";
