import { type ChildProcess, spawn } from "node:child_process";
import { randomUUID } from "node:crypto";
import type { SessionServices } from "../sessions/database-session";
import type { SessionLeases } from "../sessions/leases";
import type { Credentials } from "../store/credentials";
import { passwordName, restUser } from "./grants";
import {
  type LendingAnswer,
  restServiceFlag,
  type ServiceMessage,
  type ServiceStart,
} from "./http/lending";
import type { RestMetadata } from "./metadata/metadata";
import { SessionLender } from "./session-lender";

/** The first port that is tried. Later ones are odd, too: pages count on that. */
const firstPort = 8443;

export interface HttpServices {
  leases: SessionLeases;
  sessions: SessionServices;
  credentials: Credentials;
}

/**
 * The process that serves what one server publishes: whatever strangers send there, the user's own work
 * goes on. It starts when somebody is told the address of a service.
 */
export class RestHttp {
  private starting?: Promise<void>;
  private process?: ChildProcess;
  /** Opens the service to scripts of notebooks. */
  readonly notebookKey = randomUUID();
  /** Undefined until it runs. */
  port?: number;

  constructor(private readonly services: HttpServices) {}

  /** The address below which all services stand, without a "/" at its end. */
  async address(metadata: RestMetadata): Promise<string> {
    this.starting ??= this.start(metadata).catch((error) => {
      this.starting = undefined;
      throw error;
    });
    await this.starting;
    return `http://localhost:${this.port}`;
  }

  end(): void {
    this.process?.removeAllListeners("exit").kill("SIGKILL");
  }

  private async start(metadata: RestMetadata): Promise<void> {
    await metadata.upgrade();
    const { account_owner: owner, port: remembered } = await metadata.config();
    const { dataFolder, target } = metadata.session;
    const { dbType } = target;
    const options = { ...target.options, user: restUser.user, schema: undefined };
    const password = this.services.credentials.get(Number(owner), passwordName(metadata.session));
    await this.launch(
      {
        port: Number(remembered ?? firstPort),
        notebookKey: this.notebookKey,
        dataFolder,
        target: { dbType, options },
      },
      password,
    );
    // Exported code names the port. Where another program has it now, the next start tries it again.
    if (remembered === null) await metadata.changeConfig({ port: this.port });
  }

  /** Resolves once requests are answered. */
  private launch(start: ServiceStart, password?: string): Promise<void> {
    const child = spawn(process.execPath, [process.argv[1], restServiceFlag], {
      stdio: ["ignore", "ignore", "inherit", "ipc"],
      serialization: "advanced",
      windowsHide: true,
    });
    this.process = child;
    const tell = (message: LendingAnswer | ServiceStart) =>
      new Promise<void>((resolve) => child.send(message, () => resolve()));
    const { leases, sessions } = this.services;
    const lender = new SessionLender({ ...start.target, password }, sessions, leases, tell);
    return new Promise((resolve, reject) => {
      child.on("message", (message: ServiceMessage) => {
        if (!("port" in message)) return void lender.answer(message);
        this.port = message.port;
        // One that a request was too much for begins anew, where its clients look for it.
        child.once("exit", () => {
          void this.launch({ ...start, port: message.port }, password).catch(() => {});
        });
        resolve();
      });
      child.once("error", reject);
      child.once("exit", () => {
        lender.end();
        reject(new Error("The REST service has ended unexpectedly."));
      });
      void tell(start);
    });
  }
}
