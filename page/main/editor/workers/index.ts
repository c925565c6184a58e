/** Background workers, and how the page talks with them. */

export * from "./execution-worker-pool";
export * from "./language-worker-pool";
export * from "./worker-callback";
export * from "./worker-pool";
