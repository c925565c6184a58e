import { onDemand } from "../../app";
import type { Feature } from "../feature";

/** For developers: the traffic with the backend. */
export const communicationDebugger: Feature = {
  debugger: onDemand(async () => (await import("./communication-debugger")).CommunicationDebugger, {
    part: "The communication debugger",
  }),
};
