import type { Engine } from "../engine";
import { OstraSession } from "./ostra-session";
import { sampleConnection } from "./sample/sample";
import { addedServer } from "./session/added-server";
import { finishCommits } from "./storage/joint-commit";

/** The Ostra server that comes with the client, so that its pages work without any other. */
export const engine: Engine = {
  open: (connection, host) => new OstraSession(connection, host),
  prepare: finishCommits,
  sample: sampleConnection,
  serverName: ({ host }) => addedServer(host) ?? "",
};
