import type { HostCommand, HostMessage, HostNews } from "../../protocol/host-messages";
import type { End } from "../base";
import { cutOrCopy, pasteText, writeToClipboard } from "./clipboard";
import { desktopCommandRegistry } from "./desktop-command-registry";
import type { HubEventArguments, HubEventName, HubHandler, HubHandlers } from "./hub-events";

/** Where messages leave the page: the desktop host, or another hub. */
export type RemoteTarget = RequisitionHub | { postMessage(message: HostMessage): void };

type AnyHandler = (data: unknown) => boolean | Promise<boolean>;

/**
 * The page's bus for named events, and its channel to the desktop host. Whoever raises an event
 * learns whether somebody handled it, but never who.
 */
export class RequisitionHub {
  private readonly registry = new Map<string, AnyHandler[]>();
  private remoteTarget?: RemoteTarget;

  constructor(readonly source = "app") {
    this.setRemoteTarget();
  }

  /** Makes a new hub; the page's own is `requisitions`. */
  static get instance(): RequisitionHub {
    return new RequisitionHub();
  }

  /** The handler registered last is called first. */
  register<Name extends HubEventName>(name: Name, handler: HubHandler<Name>): End {
    const handlers = this.registry.get(name) ?? [];
    const added = handler as AnyHandler;
    if (!handlers.includes(added)) this.registry.set(name, [added, ...handlers]);
    return () => this.unregister(name, handler);
  }

  /** Serves several events until the answer is called. */
  registerAll(handlers: HubHandlers): End {
    const ends = Object.entries(handlers).map(([name, handler]) =>
      this.register(name as HubEventName, handler as HubHandler<HubEventName>),
    );
    return () => {
      for (const end of ends) end();
    };
  }

  /** Without a name, drops every registration. */
  unregister<Name extends HubEventName>(name?: Name, handler?: HubHandler<Name>): void {
    if (name === undefined) {
      this.registry.clear();
      return;
    }
    const others = (this.registry.get(name) ?? []).filter((registered) => registered !== handler);
    if (others.length > 0) this.registry.set(name, others);
    else this.registry.delete(name);
  }

  registrations(name: HubEventName): number {
    return this.registry.get(name)?.length ?? 0;
  }

  /** Raises an event in the page. Resolves with true when a handler has dealt with it. */
  async execute<Name extends HubEventName>(
    name: Name,
    ...[data]: HubEventArguments<Name>
  ): Promise<boolean> {
    return this.raise(name, data);
  }

  private async raise(name: string, data: unknown): Promise<boolean> {
    const answers = (this.registry.get(name) ?? []).map((handler) => handler(data));
    return (await Promise.all(answers)).includes(true);
  }

  /** Sends a message to the host. False when there is none. */
  executeRemote<Name extends HubEventName & (HostCommand | HostNews)>(
    command: Name,
    ...[data]: HubEventArguments<Name>
  ): boolean {
    return this.send(command, data);
  }

  private send(command: HubEventName, data: unknown): boolean {
    const { remoteTarget } = this;
    if (!remoteTarget) return false;
    if (remoteTarget instanceof RequisitionHub) {
      void remoteTarget.broadcastRequest(
        undefined,
        command,
        ...([data] as HubEventArguments<HubEventName>),
      );
    } else {
      remoteTarget.postMessage({ source: this.source, command, data });
    }
    return true;
  }

  /** Raises an event in the page, unless it has a target, and offers it to the host if nobody handles it. */
  async broadcastRequest<Name extends HubEventName>(
    target: unknown,
    command: Name,
    ...data: HubEventArguments<Name>
  ): Promise<boolean> {
    const handled = target === undefined && (await this.execute(command, ...data));
    if (this.remoteTarget instanceof RequisitionHub) {
      await this.remoteTarget.broadcastRequest(target, command, ...data);
      return true;
    }
    return handled || this.send(command, data[0]);
  }

  /** Without a target, messages go to the desktop host the page runs in, if any. */
  setRemoteTarget(target?: RemoteTarget): void {
    this.remoteTarget = target;
    if (target || typeof window === "undefined" || !window.hostBridge) return;
    const { hostBridge } = window;
    this.remoteTarget = { postMessage: (message) => hostBridge.postMessage(message) };
    hostBridge.setMessageHandler((message) => this.handleRemoteMessage(message));
  }

  handleRemoteMessage({ command, data }: HostMessage): void {
    const serve = hostCommands[command];
    if (serve) serve((data ?? {}) as Record<string, unknown>);
    else this.raise(command, data).catch((error) => console.error(error));
  }

  writeToClipboard(text: string): Promise<void> {
    return writeToClipboard(text);
  }

  handleCutCopy(cut: boolean): Promise<void> {
    return cutOrCopy(cut);
  }
}

/** The host's messages that the hub serves itself. */
const hostCommands: Record<string, (data: Record<string, unknown>) => void> = {
  getDesktopCommandState: () => desktopCommandRegistry.notifyHostStateChanged(),
  executeDesktopCommand: ({ id }) => {
    if (typeof id === "string") void desktopCommandRegistry.execute(id);
  },
  paste: (data) => pasteText(String(data["text/plain"] ?? "")),
  cut: () => void cutOrCopy(true),
  copy: () => void cutOrCopy(false),
};

/** The page's one hub. */
export const requisitions = RequisitionHub.instance;
