/** What is open in the main window, and what all models of trees have in common. */

export * from "./data-model";
export * from "./open-document-data-model";
export * from "./open-document-entry";
