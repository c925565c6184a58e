/** What every page folder builds on. `statement-kinds` and `data-types` serve the workers too. */

// The page and its surroundings.
export * from "./app-parameters";
// Helpers.
export * from "./class-names";
// Enums and records shared with the backend, the dialog host and the controls.
export * from "./connection-details";
export * from "./data-types";
export * from "./dialogs";
export * from "./element-children";
export * from "./files";
export * from "./help-link-list";
export * from "./ids-and-bytes";
export * from "./key-case";
export * from "./lifetime";
export * from "./listeners";
export * from "./numbers";
export * from "./platform";
export * from "./protocol-enums";
export * from "./result-values";
export * from "./script-frame";
export * from "./settings-source";
export * from "./sql-names";
export * from "./statement-kinds";
export * from "./ui";
export * from "./ui-enums";
export * from "./values";
export * from "./waiting";
