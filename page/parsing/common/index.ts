/** What the language services of both dialects build on. The page imports `service-enums` alone. */

export * from "./character-stream";
export * from "./completion-candidates";
export * from "./completion-context";
export * from "./language-service";
export * from "./parsing-services";
export * from "./qualifiers";
export * from "./scanner";
export * from "./service-enums";
export * from "./token-position";
export * from "./token-reader";
export * from "./tree-search";
