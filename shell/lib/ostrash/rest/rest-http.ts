import { type ChildProcess, spawn } from "node:child_process";
import { randomUUID } from "node:crypto";
import { setTimeout } from "node:timers/promises";
import type { SessionServices, SessionTarget } from "../sessions/database-session";
import type { SessionLeases } from "../sessions/leases";
import type { Credentials } from "../store/credentials";
import { passwordName, restUser, serverAddress } from "./grants";
import {
  type LendingAnswer,
  restServiceFlag,
  type ServiceMessage,
  type ServiceStart,
} from "./http/lending";
import { RestMetadata } from "./metadata/metadata";
import { metadataVersion } from "./metadata/tables";
import { SessionLender } from "./session-lender";

/** The first port that is tried. Later ones are odd, too: pages count on that. */
const firstPort = 8443;

export interface HttpServices {
  leases: SessionLeases;
  sessions: SessionServices;
  credentials: Credentials;
}

/** After this time a service that did not start again is tried once more, in milliseconds. */
const pauses = { first: 1000, longest: 60_000 };

/**
 * The process that serves what one server publishes: whatever strangers send there, the user's own work
 * goes on.
 */
export class RestHttp {
  private resuming?: Promise<void>;
  private starting?: Promise<void>;
  private process?: ChildProcess;
  private hasEnded = false;
  /** Opens the service to scripts of notebooks. */
  readonly notebookKey = randomUUID();
  /** Undefined until it runs. */
  port?: number;

  constructor(
    readonly dataFolder: string,
    private readonly services: HttpServices,
  ) {}

  /** Serves what was published before, also to those who come before the first page. */
  resume(): void {
    const { credentials, leases } = this.services;
    const name = passwordName(this);
    const tryAs = async (userId: number) => {
      const target = this.target(credentials.get(userId, name));
      const config = await leases.use(target, async (session) => {
        const metadata = new RestMetadata(session);
        const found = await metadata.config();
        const isReady = found.version === metadataVersion;
        return isReady && (await metadata.list("service")).length > 0 ? found : undefined;
      });
      if (!config) return;
      await this.launch(Number(config.port ?? firstPort), target);
      this.starting = Promise.resolve();
    };
    const tried = credentials.holders(name).map((userId) => tryAs(userId).catch(() => {}));
    this.resuming = Promise.all(tried).then(() => {});
  }

  /** The address below which all services stand, without a "/" at its end. Starts them when need be. */
  async address(metadata: RestMetadata): Promise<string> {
    await this.resuming;
    this.starting ??= this.start(metadata).catch((error) => {
      this.starting = undefined;
      throw error;
    });
    await this.starting;
    return `http://localhost:${this.port}`;
  }

  end(): void {
    this.hasEnded = true;
    this.process?.kill("SIGKILL");
  }

  private target(password?: string): SessionTarget {
    const host = serverAddress(this);
    const options = { scheme: "ostra", host, port: 3306, user: restUser.user };
    return { dbType: "Ostra", options, password };
  }

  private async start(metadata: RestMetadata): Promise<void> {
    await metadata.upgrade();
    const { account_owner: owner, port } = await metadata.config();
    const password = this.services.credentials.get(Number(owner), passwordName(this));
    await this.launch(Number(port ?? firstPort), this.target(password));
    // Exported code names the port. Where another program has it now, the next start tries it again.
    if (port === null) await metadata.changeConfig({ port: this.port });
  }

  /** Resolves once requests are answered. */
  private launch(port: number, target: SessionTarget): Promise<void> {
    const child = spawn(process.execPath, [process.argv[1], restServiceFlag], {
      stdio: ["ignore", "ignore", "inherit", "ipc"],
      serialization: "advanced",
      windowsHide: true,
    });
    this.process = child;
    const tell = (message: LendingAnswer | ServiceStart) =>
      new Promise<void>((resolve) => child.send(message, () => resolve()));
    const { leases, sessions } = this.services;
    const lender = new SessionLender(target, sessions, leases, tell);
    return new Promise((resolve, reject) => {
      child.on("message", (message: ServiceMessage) => {
        if (!("port" in message)) return void lender.answer(message);
        this.port = message.port;
        child.once("exit", () => this.launchAgain(message.port, target));
        resolve();
      });
      child.once("error", reject);
      child.once("exit", () => {
        lender.end();
        reject(new Error("The REST service has ended unexpectedly."));
      });
      const { dataFolder, notebookKey } = this;
      const { password: _, ...rest } = target;
      void tell({ port, notebookKey, dataFolder, target: rest });
    });
  }

  /** One that a request was too much for begins anew, where its clients look for it. */
  private async launchAgain(port: number, target: SessionTarget): Promise<void> {
    for (let pause = pauses.first; !this.hasEnded; pause = Math.min(2 * pause, pauses.longest)) {
      const isServing = await this.launch(port, target).then(
        () => true,
        () => false,
      );
      if (isServing) return;
      await setTimeout(pause, undefined, { ref: false });
    }
  }
}
