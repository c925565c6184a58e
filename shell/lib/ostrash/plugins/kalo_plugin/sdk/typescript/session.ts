import { type Challenge, clientProof, newNonce } from "./client-proof";

export interface IFetchInput {
  /** The path below the service's address. */
  input: string;
  errorMsg?: string | undefined;
  method?: string | undefined;
  body?: unknown;
  /** In milliseconds. */
  timeout?: number | undefined;
}

export interface IKaloAuthUser {
  name: string;
  email: string;
}

export interface IKaloAuthStatus {
  status: string;
  user?: IKaloAuthUser;
}

/** A login has succeeded when there is no message. */
export interface IKaloLoginResult {
  authApp?: string | undefined;
  /** The access token. */
  jwt?: string;
  errorCode?: number;
  errorMessage?: string;
}

export interface IKaloErrorResponse {
  status: number;
  message?: string;
  what?: string;
}

interface LoginState {
  clientFirst?: string;
  serverFirst?: string;
  clientFinal?: string;
  challenge?: Challenge;
}

// --- exportOnly Begin
declare const kaloLoginResult: IKaloLoginResult | undefined;
// --- exportOnly End

/** What the service takes, less some room for headers. */
const longestAddress = 1_000_000;

const refused = "The sign in failed. Please check your username and password.";

/** Speaks HTTP with one REST service, on behalf of whoever has signed in. */
export class KaloBaseSession {
  readonly authPath: string;
  readonly deauthPath: string;
  accessToken?: string | undefined;
  authApp?: string | undefined;
  /** The transaction of the last write. */
  gtid?: string | undefined;
  loginState: LoginState = {};
  // --- notebookOnly Begin
  /** Scripts of a notebook belong to no page, so that they show by this who they are. */
  static notebookKey?: string;
  // --- notebookOnly End

  constructor(
    readonly serviceUrl: string,
    authPath = "/authentication",
    readonly defaultTimeout = 8000,
  ) {
    this.authPath = `${authPath}/login`;
    this.deauthPath = `${authPath}/logout`;
    // --- notebookOnly Begin
    // Whoever has signed in through the application's dialog stays so.
    if (typeof kaloLoginResult !== "undefined" && kaloLoginResult) {
      this.accessToken = kaloLoginResult.jwt;
      this.authApp = kaloLoginResult.authApp;
    }
    // --- notebookOnly End
  }

  /** Fails unless the service answers with success, or `autoResponseCheck` is false. */
  async doFetch(
    input: string | IFetchInput,
    errorMsg?: string,
    method?: string,
    body?: unknown,
    autoResponseCheck = true,
    timeout?: number,
  ): Promise<Response> {
    const request =
      typeof input === "string" ? { input, errorMsg, method, body, timeout } : { ...input };
    const { errorMsg: failure = "Failed to fetch data.", input: path } = request;
    const url = `${this.serviceUrl}${path}`;
    // Behind some URLs a path leads to another server, which would get the password.
    if (serverOf(url) !== serverOf(this.serviceUrl)) {
      throw new Error(`"${path}" is no path of ${this.serviceUrl}.`);
    }
    // Browsers would only say that the service cannot be reached.
    if (url.length > longestAddress) throw new Error(`${failure}\n\nThe filter is too long.`);
    const response = await this.send(url, request).catch((error: unknown) => {
      throw new Error(`${failure}\n\n${requestFailure(url, error)}`, { cause: error });
    });
    if (!response.ok && autoResponseCheck) {
      if (response.status === 401 && !path.endsWith(this.authPath)) {
        throw new Error(
          `Not authenticated. Please authenticate first before accessing the path ${url}.`,
        );
      }
      throw new Error(await refusalOf(response, failure));
    }
    return response;
  }

  /** Never fails: who cannot be asked about is not signed in. */
  async getAuthenticationStatus(): Promise<IKaloAuthStatus> {
    try {
      const response = await this.doFetch("/authentication/status", "Failed to authenticate.");
      return (await response.json()) as IKaloAuthStatus;
    } catch {
      return { status: "unauthorized" };
    }
  }

  /** Signs in with the password itself, as all vendors but the built-in one expect it. */
  verifyCredentials(login: {
    username: string;
    password?: string;
    authApp: string;
  }): Promise<IKaloLoginResult> {
    const { authApp, password = "", username } = login;
    const body = { username, password, authApp, sessionType: "bearer" };
    return this.signIn(authApp, body, {
      authApp,
      errorCode: 401,
      errorMessage: "Authentication failed. The authentication app is of a different vendor.",
    });
  }

  /** Asks for the challenge that `sendClientFinal` answers. */
  async sendClientFirst(authApp: string, userName: string): Promise<void> {
    this.authApp = authApp;
    this.loginState = {};
    const nonce = newNonce();
    const body = { authApp, user: userName, nonce, sessionType: "bearer" };
    const response = await this.doFetch({ input: this.authPath, method: "POST", body });
    const challenge = (await response.json()) as Challenge;
    // Anybody could have sent another.
    if (!challenge.nonce.startsWith(nonce)) {
      throw new Error("The service has answered the login of somebody else.");
    }
    const salt = btoa(String.fromCharCode(...challenge.salt));
    this.loginState = {
      clientFirst: `n=${userName},r=${nonce}`,
      serverFirst: `r=${challenge.nonce},s=${salt},i=${challenge.iterations}`,
      clientFinal: `r=${challenge.nonce}`,
      challenge,
    };
  }

  /** Shows that the user knows the password, without telling it. */
  async sendClientFinal(password?: string): Promise<IKaloLoginResult> {
    const { authApp } = this;
    const { challenge, clientFinal, clientFirst, serverFirst } = this.loginState;
    if (!password || !authApp || !challenge || !clientFinal || !clientFirst || !serverFirst) {
      return { authApp, errorCode: 1, errorMessage: "No password given." };
    }
    const message = [clientFirst, serverFirst, clientFinal].join(",");
    const body = clientProof(password, challenge, message).then((proof) => ({
      clientProof: proof,
      nonce: challenge.nonce,
      state: "response",
    }));
    return this.signIn(authApp, body, { authApp, errorCode: 401, errorMessage: refused });
  }

  async logout(): Promise<void> {
    if (!this.accessToken) throw new Error("No user is currently authenticated.");
    await this.doFetch({ input: this.deauthPath, method: "POST" });
    this.accessToken = undefined;
  }

  /** The last step of each login. It never fails, but tells what has gone wrong. */
  private async signIn(
    authApp: string,
    body: object | Promise<object>,
    withoutToken: IKaloLoginResult,
  ): Promise<IKaloLoginResult> {
    try {
      const response = await this.doFetch(this.authPath, undefined, "POST", await body, false);
      if (!response.ok) {
        this.accessToken = undefined;
        const { status } = response;
        const errorMessage = status === 401 ? refused : `The sign in failed. Error code: ${status}`;
        return { authApp, errorCode: status, errorMessage };
      }
      const { accessToken } = (await response.json()) as { accessToken?: string };
      if (!accessToken) return withoutToken;
      this.accessToken = accessToken;
      return { authApp, jwt: accessToken };
    } catch (error) {
      const errorMessage = `The sign in failed. Server Error: ${error}`;
      return { authApp, errorCode: 2, errorMessage };
    }
  }

  private send(url: string, { body, method = "GET", timeout }: IFetchInput): Promise<Response> {
    return fetch(url, {
      method,
      headers: {
        ...(this.accessToken && { Authorization: `Bearer ${this.accessToken}` }),
        // --- notebookOnly Begin
        ...(KaloBaseSession.notebookKey && { "X-Auth-Token": KaloBaseSession.notebookKey }),
        // --- notebookOnly End
      },
      ...(body !== undefined && { body: typeof body === "string" ? body : JSON.stringify(body) }),
      signal: AbortSignal.timeout(timeout ?? this.defaultTimeout),
    });
  }
}

/** An exported SDK can be used with a path alone, below the address of its own page. */
const serverOf = (url: string): string => new URL(url, "http://page").host;

/** Request paths below each other, as they stand in an address, where "?" and "#" would end them. */
export const encodedPath = (...paths: string[]): string =>
  encodeURI(paths.join("")).replaceAll("?", "%3F").replaceAll("#", "%23");

function requestFailure(url: string, error: unknown): string {
  if ((error as Error).name === "TimeoutError") return `Request to endpoint ${url} timed out.`;
  if (String(error).includes("Failed to fetch")) {
    return `Network error during request to endpoint ${url}.\nPlease check if Ostra Router is running and its SSL certificates are valid.\n\n${error}`;
  }
  return `Error during request to endpoint ${url}.\n\n${error}`;
}

/** The service's own words, where it has some. */
async function refusalOf(response: Response, errorMsg: string): Promise<string> {
  const line = `${response.status}. ${errorMsg} (${response.statusText})`;
  const body = (await response.json().catch(() => undefined)) as IKaloErrorResponse | undefined;
  if (body === undefined) return line;
  if (typeof body?.message === "string") return body.message;
  return `${line}\n\n${JSON.stringify(body, undefined, 4)}\n`;
}
