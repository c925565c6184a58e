import { encodedPath, type IKaloLoginResult, KaloBaseSession } from "./session";

export interface IKaloAuthApp {
  name: string;
  vendorId: string;
}

export interface IAuthenticateOptions {
  /** The name of the authentication app. */
  app: string;
  username: string;
  password?: string;
  /** The app's vendor, where it is known. */
  vendor?: string;
}

/** One login, in the way that the vendor of the authentication app expects. */
export class KaloAuthenticate {
  /** The service's own accounts. Their passwords never travel. */
  static readonly kaloVendorId = "0x30000000000000000000000000000000";

  constructor(
    private readonly service: KaloBaseService,
    private readonly authApp: string,
    private readonly userName: string,
    private readonly password = "",
    private vendorId?: string,
  ) {}

  async submit(): Promise<IKaloLoginResult> {
    const { authApp, password, service, userName } = this;
    this.vendorId ??= await this.findVendor();
    if (this.vendorId !== KaloAuthenticate.kaloVendorId) {
      return service.session.verifyCredentials({ username: userName, password, authApp });
    }
    await service.session.sendClientFirst(authApp, userName);
    return service.session.sendClientFinal(password);
  }

  private async findVendor(): Promise<string> {
    const apps = await this.service.getAuthApps();
    const app = apps.find(({ name }) => name === this.authApp);
    if (!app) {
      throw new Error("Authentication failed. The authentication app does not exist.");
    }
    return app.vendorId;
  }
}

/** The root of a REST service, from which the classes of each service are made. */
export class KaloBaseService {
  session: KaloBaseSession;

  constructor(
    readonly serviceUrl: string,
    protected readonly authPath = "/authentication",
    protected readonly defaultTimeout = 8000,
  ) {
    this.session = new KaloBaseSession(serviceUrl, authPath, defaultTimeout);
  }

  async getAuthApps(): Promise<IKaloAuthApp[]> {
    const errorMsg = "Failed to fetch Authentication Apps.";
    const input = `${this.authPath}/authApps`;
    const response = await this.session.doFetch(input, errorMsg, "GET", undefined, false, 3000);
    if (response.ok) return (await response.json()) as IKaloAuthApp[];
    const details = await response.json().then(
      (body) => `\n\n${JSON.stringify(body, undefined, 4)}\n`,
      () => "",
    );
    throw new Error(
      `${errorMsg}\n\nPlease ensure Ostra Router is running and the REST endpoint ${this.serviceUrl}${input} is accessible. (${response.status}:${response.statusText})${details}`,
    );
  }

  // --- exportOnly Begin
  authenticate(options: IAuthenticateOptions): Promise<IKaloLoginResult> {
    const { app, password, username, vendor } = options;
    return new KaloAuthenticate(this, app, username, password, vendor).submit();
  }
  // --- exportOnly End

  deauthenticate(): Promise<void> {
    return this.session.logout();
  }

  getMetadata(): Promise<object> {
    return metadataBelow(this, "");
  }
}

export class KaloBaseSchema {
  constructor(
    readonly service: KaloBaseService,
    readonly requestPath: string,
  ) {}

  getMetadata(): Promise<object> {
    return metadataBelow(this.service, this.requestPath);
  }
}

export class KaloBaseObject {
  constructor(
    protected readonly schema: KaloBaseSchema,
    protected readonly requestPath: string,
  ) {}

  getMetadata(): Promise<object> {
    const { requestPath, schema } = this;
    return metadataBelow(schema.service, `${schema.requestPath}${requestPath}`);
  }
}

async function metadataBelow(service: KaloBaseService, path: string): Promise<object> {
  const response = await service.session.doFetch(`${encodedPath(path)}/_metadata`);
  return (await response.json()) as object;
}
