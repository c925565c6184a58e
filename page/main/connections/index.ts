/** The user's connections: kept, found and opened. */

export * from "./editor/connection-editor";
// Screens.
export * from "./home/connection-browser";
export * from "./home/menu-entries";
export * from "./opened/connections-page";
// Storing.
export * from "./storing/connection-processor";
export * from "./storing/router-interface";
export * from "./tags/connection-tags";
// The tree of connections, and what they hold.
export * from "./tree/administration";
export * from "./tree/cdm-entry";
export * from "./tree/connection-data-model";
export * from "./tree/connection-entry";
export * from "./tree/rest-service";
export * from "./tree/schema-objects";
