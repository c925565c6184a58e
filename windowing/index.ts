export type * from "./shell";
