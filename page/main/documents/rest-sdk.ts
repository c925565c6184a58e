import {
  DBType,
  type End,
  errorText,
  Listeners,
  localRouterPort,
  MessageType,
  ui,
} from "../../base";
import type { ConnectionEntry } from "../connections/tree/cdm-entry";
import type { ExecutionContext } from "../editor/blocks/execution-context";

declare module "../../messaging/hub-events" {
  interface HubEvents {
    /** Asks the user for the password of a REST service. One of the next two events ends it. */
    requestKaloAuthentication: KaloLoginRequest;
    acceptKaloAuthentication: { request: KaloLoginRequest; password: string };
    cancelKaloAuthentication: KaloLoginRequest;
  }
}

export interface KaloLoginRequest {
  requestId: string;
  /** The service's address. */
  service?: string;
  user?: string;
  payload: {
    authPath?: string;
    authApp?: string;
    /** The block that asked. */
    contextId?: string;
    loginResult?: KaloLoginResult;
  };
}

export interface KaloLoginResult {
  authApp?: string;
  jwt?: string;
}

interface KaloServiceSdkCache {
  schemaId?: string;
  /** Without it the next refresh loads the classes again. */
  schemaMetadataVersion?: string;
  baseClasses?: string;
  /** Given by a script, in place of the service's own address. */
  serviceUrl?: string;
  code?: string;
}

const languages = ["TypeScript", true] as const;

/** The code with which the scripts of a page use the current REST service, and who has signed in there. */
export class RestSdk {
  cache: KaloServiceSdkCache = {};
  private login?: KaloLoginResult & { serviceId?: string };
  private refreshCount = 0;
  private lastRefresh = 0;
  private readonly listeners = new Listeners<[code: string]>();
  /** The blocks that have asked for a login. */
  private readonly asking = new Map<string, ExecutionContext>();

  constructor(private readonly connection: ConnectionEntry) {}

  get code(): string {
    return this.cache.code ?? "";
  }

  /** Hears the code now and whenever it changes. */
  follow(listener: (code: string) => void): End {
    const end = this.listeners.add(listener);
    if (this.code) listener(this.code);
    return end;
  }

  /** Asks whether the service has changed, and loads its code again then. */
  async refresh(): Promise<boolean> {
    const { connection } = this;
    if (connection.isOffline || !connection.isOpen) return false;
    if (connection.details.dbType !== DBType.Ostra) return false;
    const item = ui.createStatusBarItem();
    item.text = "$(loading~spin) Checking KALO status ...";
    this.lastRefresh++;
    const refresh = this.lastRefresh;
    try {
      const { kalo } = connection.backend;
      const { hostCtx, id, metadataVersion } = await kalo.getCurrentServiceMetadata();
      if (id && hostCtx && metadataVersion) {
        const { schemaId, schemaMetadataVersion } = this.cache;
        if (schemaId === id && schemaMetadataVersion === metadataVersion) return true;
        await this.load({ hostCtx, id, metadataVersion }, refresh, (text) => {
          item.text = `$(loading~spin) ${text}`;
        });
      } else if (metadataVersion) {
        item.text = "$(loading~spin) Loading KALO Management Classes ...";
        const code = await kalo.getRuntimeManagementCode();
        if (refresh !== this.lastRefresh) return true;
        this.cache = { code };
        this.changed();
        ui.setStatusBarMessage("KALO Management Classes have been loaded.");
      }
      return true;
    } catch (error) {
      void ui.showErrorMessage(`KALO SDK Error: ${errorText(error)}`);
      return false;
    } finally {
      item.dispose();
    }
  }

  /** Has the next refresh load the classes in any case. */
  reload(): Promise<boolean> {
    this.cache.schemaMetadataVersion = undefined;
    return this.refresh();
  }

  setServiceUrl(serviceUrl: string): Promise<boolean> {
    this.cache = { serviceUrl };
    return this.refresh();
  }

  /** The answer to a login goes to the block that has asked for it. */
  expectLogin(block: ExecutionContext): void {
    this.asking.set(block.id, block);
  }

  /** False when another page's script has asked. */
  async endLogin(
    { payload, service, user }: KaloLoginRequest,
    isAccepted: boolean,
  ): Promise<boolean> {
    const { contextId = "", loginResult } = payload;
    const block = this.asking.get(contextId);
    if (!block) return false;
    this.asking.delete(contextId);
    const isSignedIn = isAccepted && service !== undefined && loginResult !== undefined;
    this.login = isSignedIn ? { ...loginResult, serviceId: this.cache.schemaId } : undefined;
    await this.reload();
    const content = isSignedIn
      ? `\nUser '${user}' logged in successfully.`
      : "\nAuthentication cancelled.";
    block.addText({ type: MessageType.Info, content });
    return true;
  }

  private async load(
    service: { id: string; hostCtx: string; metadataVersion: string },
    refresh: number,
    report: (text: string) => void,
  ): Promise<void> {
    const { kalo } = this.connection.backend;
    const { hostCtx, id, metadataVersion } = service;
    const isFirst = this.cache.baseClasses === undefined;
    if (isFirst) report("Loading KALO SDK Base Classes ...");
    const baseClasses = this.cache.baseClasses ?? (await kalo.getSdkBaseClasses(...languages));
    report(`${isFirst ? "Loading" : "Refreshing"} KALO SDK for ${hostCtx}...`);
    // An address that a script has given is the one of its service.
    const isOther = this.cache.schemaId !== undefined && this.cache.schemaId !== id;
    const serviceUrl = isOther ? undefined : this.cache.serviceUrl;
    const address = serviceUrl ?? (await this.addressOf(id, hostCtx));
    const classes = await kalo.getSdkServiceClasses(id, ...languages, address);
    // A later refresh knows better.
    if (refresh !== this.lastRefresh) return;
    const { authApp, jwt, serviceId } = this.login ?? {};
    // Another service would refuse it.
    const isSignedIn = Boolean(authApp && jwt) && serviceId === id;
    const login = isSignedIn
      ? `const kaloLoginResult = ${JSON.stringify({ authApp, jwt })};\n`
      : "";
    const code = `${login}${baseClasses}\n${classes}`;
    const schema = { schemaId: id, schemaMetadataVersion: metadataVersion };
    this.cache = { ...schema, baseClasses, serviceUrl, code };
    this.refreshCount++;
    this.changed();
    if (!classes) return;
    const how = isFirst ? "loaded" : `refreshed (v${this.refreshCount})`;
    const who = isSignedIn ? " User authenticated." : "";
    ui.setStatusBarMessage(`KALO SDK for ${hostCtx} has been ${how}.${who}`);
  }

  private async addressOf(id: string, hostCtx: string): Promise<string> {
    if (/^http/i.test(hostCtx)) return hostCtx;
    const { backend, details } = this.connection;
    const { urlContextRoot } = await backend.kalo.getService(id);
    return `https://localhost:${localRouterPort(details.id)}${urlContextRoot}`;
  }

  private changed(): void {
    this.listeners.tell(this.code);
  }
}

/** As a script prints it: with numbers, and without secrets. */
export function listedCode(code: string): string {
  return code
    .split("\n")
    .map((line, index) => {
      const shown = line.replace(/("jwt":|^KaloBaseSession.notebookKey = )"[^"]*"/, '$1"****"');
      return `${`${index + 1} `.padStart(5)}${shown.replaceAll("\t", "  ")}\n`;
    })
    .join("");
}
