/**
 * The user's connections: `home` shows them, `editor` changes them, `storing`
 * and `tags` keep them, and `tree` is the model of all that they hold.
 */

export * from "./editor/connection-editor";
export * from "./home/connection-browser";
export * from "./storing/connection-processor";
export * from "./storing/router-interface";
export * from "./tags/connection-tags";
export * from "./tree/administration";
export * from "./tree/catalogue-entries";
export * from "./tree/cdm-entry";
export * from "./tree/connection-data-model";
export * from "./tree/connection-entry";
export * from "./tree/rest-service";
export * from "./tree/schema-objects";
