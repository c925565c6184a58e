import { createServer, type IncomingMessage, type Server, type ServerResponse } from "node:http";
import type { SessionLeases } from "../../sessions/leases";
import type { RestMetadata } from "../metadata/metadata";

/** The first port that is tried. Later ones are odd, too: pages count on that. */
const firstPort = 8443;

/**
 * Serves what is published, on this machine alone. It starts when somebody is told the address of a
 * service.
 */
export class RestHttp {
  private server?: Server;
  private starting?: Promise<string>;

  constructor(readonly leases: SessionLeases) {}

  get isRunning(): boolean {
    return this.server !== undefined;
  }

  /** The address below which all services stand, without a "/" at its end. */
  address(metadata: RestMetadata): Promise<string> {
    this.starting ??= this.start(metadata).catch((error) => {
      this.starting = undefined;
      throw error;
    });
    return this.starting;
  }

  private async start(metadata: RestMetadata): Promise<string> {
    const { port: remembered } = await metadata.config();
    const server = createServer((request, response) => void this.answer(request, response));
    let port = Number(remembered ?? firstPort);
    while (!(await listens(server, port))) port += 2;
    // Exported code names the port. Where another program has it now, the next start tries it again.
    if (remembered === null) await metadata.changeConfig({ port });
    server.unref();
    this.server = server;
    return `http://localhost:${port}`;
  }

  private async answer(_request: IncomingMessage, response: ServerResponse): Promise<void> {
    response.writeHead(404, { "content-type": "application/json" });
    response.end(JSON.stringify({ status: 404, message: "There is nothing at this address." }));
  }
}

/** False when another program has the port. */
function listens(server: Server, port: number): Promise<boolean> {
  return new Promise((resolve, reject) => {
    const refused = (error: NodeJS.ErrnoException) => {
      if (error.code === "EADDRINUSE") resolve(false);
      else reject(error);
    };
    server.once("error", refused);
    server.listen(port, "127.0.0.1", () => {
      server.off("error", refused);
      resolve(true);
    });
  });
}
