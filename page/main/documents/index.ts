/** What is open in the main window. */

export * from "./open-document-data-model";
export * from "./open-document-entry";
