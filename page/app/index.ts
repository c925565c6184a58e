/** What the application shell offers to the modules that it shows. */

// The page as a whole.
export * from "./about/about-box";
// What trees, tabs and pages hold.
export * from "./admin-pages/admin-page-table";
export * from "./admin-pages/administration-page-body";
export * from "./connections/connection-constants";
export * from "./connections/connection-endpoints";
export * from "./dialogs/dialog-host";
export * from "./dialogs/value-dialog-base";
export * from "./entries/document-context";
export * from "./entries/entity-types";
export * from "./entries/entry-icons";
export * from "./features/cloud-types";
export * from "./features/cogna-languages";
export * from "./features/kalo-types";
export * from "./profile/profile-state";
export * from "./results/application-db";
// Running code.
export * from "./scripting/console-texts";
export * from "./scripting/scripting-api";
export * from "./scripting/statement-results";
export * from "./settings/settings";
export * from "./settings/sql-settings";
export * from "./start/error-boundary";
export * from "./start/on-demand";
export * from "./start/window-closing";
export * from "./theme/theme-manager";
