import { type ChildProcess, spawn } from "node:child_process";
import { randomUUID } from "node:crypto";
import { once } from "node:events";
import { setTimeout } from "node:timers/promises";
import type { DatabaseSession, SessionServices } from "../sessions/database-session";
import type { SessionLeases } from "../sessions/leases";
import { queryRows } from "../sessions/query-rows";
import type { Credentials } from "../store/credentials";
import { type Grants, grantsIn } from "./grants";
import {
  type LendingAnswer,
  portDistance,
  restServiceFlag,
  type ServiceMessage,
  type ServiceStart,
} from "./http/lending";
import { RestMetadata } from "./metadata/metadata";
import { metadataVersion } from "./metadata/tables";
import { ServiceAccount } from "./service-account";
import { SessionLender } from "./session-lender";

/** The first one of the first server. All are odd: pages count on that. */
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
  private hasNotedPort = false;
  private readonly account: ServiceAccount;
  private readonly firstPort: number;
  /** Opens the service to scripts of notebooks. */
  readonly notebookKey = randomUUID();
  /** Undefined until it runs. */
  port?: number;

  constructor(
    readonly dataFolder: string,
    private readonly services: HttpServices,
  ) {
    this.account = new ServiceAccount(dataFolder, services);
    // Folders of further servers end with their address, from 127.0.0.2 on.
    this.firstPort = firstPort + 2 * (Number(/\d+$/.exec(dataFolder)?.[0] ?? 1) - 1);
  }

  /** Serves what was published before, also to those who come before the first page. */
  resume(): void {
    // Where it cannot, the next one who signs in helps.
    this.resuming = this.serveAgain().catch(() => {});
  }

  private async serveAgain(): Promise<void> {
    const { target } = this.account;
    if (target.password === undefined) return;
    const found = await this.services.leases.use(target, async (session) => {
      const metadata = new RestMetadata(session);
      const { port, version } = await metadata.config();
      const isReady = version === metadataVersion;
      return isReady && (await metadata.list("service")).length > 0 ? { port } : undefined;
    });
    if (!found) return;
    await this.launch(found.port);
    this.starting = Promise.resolve();
    this.account.isKept = true;
  }

  /** Goes on with a server that has come from elsewhere, as soon as somebody signs in who may do so. */
  async takeOver(metadata: RestMetadata<DatabaseSession>, userId: number): Promise<void> {
    await this.resuming;
    if (!this.account.isKept && (await metadata.isConfigured())) await this.keep(metadata, userId);
  }

  /** Sees to it that what is published is served, with the rights of the given session. */
  async keep(metadata: RestMetadata<DatabaseSession>, userId: number): Promise<void> {
    await this.account.keep(metadata, userId);
    if ((await metadata.list("service")).length > 0) await this.address(metadata);
    this.account.isKept = true;
  }

  /** The address below which all services stand, without a "/" at its end. Starts them when need be. */
  async address(metadata: RestMetadata): Promise<string> {
    await this.resuming;
    this.starting ??= this.start(metadata).catch((error) => {
      this.starting = undefined;
      throw error;
    });
    await this.starting;
    this.hasNotedPort ||= await this.notePort(metadata).then(
      () => true,
      // A copy that still follows its source takes no notes yet.
      () => false,
    );
    return `http://localhost:${this.port}`;
  }

  /** What the services can reach. Anybody could write into their own tables, but the server knows. */
  reached(): Promise<Grants> {
    return this.services.leases.use(this.account.target, async (session) => {
      const rows = await queryRows(session, "SHOW GRANTS");
      return grantsIn(rows.flatMap((row) => Object.values(row).map(String)));
    });
  }

  /** Resolves when its port is free. */
  async end(): Promise<void> {
    this.hasEnded = true;
    const { process } = this;
    if (!process?.kill("SIGKILL")) return;
    await once(process, "exit");
  }

  private async start(metadata: RestMetadata): Promise<void> {
    const { port } = await metadata.config();
    await this.launch(port);
  }

  /** Exported code names the port. Where another program has it now, the next start tries it again. */
  private async notePort(metadata: RestMetadata): Promise<void> {
    const { port } = await metadata.config();
    if (!this.isOwn(port)) await metadata.changeConfig({ port: this.port });
  }

  /** A copy of another server names the port of that one. The first server is no copy, whatever it has noted. */
  private isOwn(port: unknown): boolean {
    if (this.firstPort === firstPort) return Boolean(port);
    return (Number(port) - this.firstPort) % portDistance === 0;
  }

  /** Resolves once requests are answered. */
  private async launch(notedPort: unknown): Promise<void> {
    // Another one may have taken its place while it was getting ready.
    if (this.hasEnded) throw new Error("The REST service has ended.");
    const child = spawn(process.execPath, [process.argv[1], restServiceFlag], {
      stdio: ["ignore", "ignore", "inherit", "ipc"],
      serialization: "advanced",
      windowsHide: true,
    });
    this.process = child;
    const tell = (message: LendingAnswer | ServiceStart) =>
      new Promise<void>((resolve) => child.send(message, () => resolve()));
    const { leases, sessions } = this.services;
    const lender = new SessionLender(this.account, sessions, leases, tell);
    return new Promise((resolve, reject) => {
      child.on("message", (message: ServiceMessage) => {
        if (!("port" in message)) return void lender.answer(message);
        this.port = message.port;
        child.once("exit", () => this.launchAgain(message.port));
        resolve();
      });
      child.once("error", reject);
      child.once("exit", () => {
        lender.end();
        reject(new Error("The REST service has ended unexpectedly."));
      });
      const { dataFolder, notebookKey } = this;
      const { password: _, ...target } = this.account.target;
      const port = this.isOwn(notedPort) ? Number(notedPort) : this.firstPort;
      void tell({ port, notebookKey, dataFolder, target });
    });
  }

  /** One that a request was too much for begins anew, where its clients look for it. */
  private async launchAgain(port: number): Promise<void> {
    for (let pause = pauses.first; !this.hasEnded; pause = Math.min(2 * pause, pauses.longest)) {
      const isServing = await this.launch(port).then(
        () => true,
        () => false,
      );
      if (isServing) return;
      await setTimeout(pause, undefined, { ref: false });
    }
  }
}
