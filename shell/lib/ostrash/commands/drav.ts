import { randomUUID } from "node:crypto";
import type { CommandFamily } from "./command";

/** The manager of schema projects. */
export const drav: CommandFamily<"drav"> = {
  /** Diagrams are filed under their id. The page draws each of them as the same sample. */
  get_schema_diagram: () => ({ id: randomUUID(), caption: "Sample Diagram" }),
};
