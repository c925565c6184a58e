/** The user's connections: kept, found and opened. */

// Screens.
export * from "./editor/connection-editor";
export * from "./home/connection-browser";
// Commands for a connection, as menus and features share them.
export * from "./home/menu-entries";
export * from "./opened/connections-page";
// Storing connections and tags.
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
