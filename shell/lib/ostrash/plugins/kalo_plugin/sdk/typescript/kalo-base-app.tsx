import { Component } from "react";
import type { KaloBaseService } from "./service";
import type { IKaloAuthStatus } from "./session";

export interface IAppState {
  /** While a token is being checked; an app shows a loading message then. */
  authenticating: boolean;
  restarting: boolean;
  error?: Error | undefined;
}

/** What the browser remembers of a login, each name behind that of the app. */
const storedNames = ["JwtAccessToken", "AuthApp", "BuiltInAuth"] as const;

/** Here a login that this page has begun leaves its mark until the browser comes back. */
const pendingLogin = "PendingLogin";

/** The base of web apps whose users sign in at a REST service. */
export class KaloBaseApp<
  Properties = object,
  State extends IAppState = IAppState,
> extends Component<Properties, State> {
  private isMounted = false;

  constructor(
    props: Properties,
    protected readonly kaloService: KaloBaseService,
    protected readonly appName: string,
    state: Partial<State> = {},
  ) {
    super(props);
    this.state = { authenticating: false, restarting: false, ...state } as State;
    window.addEventListener("hashchange", () => this.forceUpdate());
    void this.handleLogin();
  }

  static getUrlWithNewSearchString(search = ""): string {
    const { hash, host, pathname, protocol } = window.location;
    return `${protocol}//${host}${pathname}${search && `?${search}`}${hash}`;
  }

  /** Leaves the page for the service's login. Without an app it only forgets the page's parameters. */
  startLogin(authApp?: string): void {
    if (authApp === undefined) {
      window.location.href = KaloBaseApp.getUrlWithNewSearchString();
      return;
    }
    sessionStorage.setItem(`${this.appName}${pendingLogin}`, "true");
    const back = KaloBaseApp.getUrlWithNewSearchString(`authApp=${encodeURIComponent(authApp)}`);
    const query = `app=${encodeURIComponent(authApp)}&sessionType=bearer&onCompletionRedirect=${encodeURIComponent(back)}`;
    window.location.href = `${this.kaloService.serviceUrl}/authentication/login?${query}`;
  }

  async logout(): Promise<void> {
    for (const name of storedNames) localStorage.removeItem(`${this.appName}${name}`);
    window.history.pushState({}, document.title, window.location.pathname);
    this.setState({ authenticating: false, error: undefined });
    await this.afterLogout();
  }

  async handleLogin(
    authApp?: string,
    accessToken?: string,
    kaloBuiltInAuth = false,
  ): Promise<void> {
    const { session } = this.kaloService;
    const parameters = new URLSearchParams(window.location.search);
    const app = authApp ?? parameters.get("authApp") ?? undefined;
    const token = accessToken ?? this.expectedToken(parameters);
    if (token) this.remember("JwtAccessToken", token);
    if (token || parameters.has("accessToken")) {
      window.history.replaceState({}, document.title, KaloBaseApp.getUrlWithNewSearchString());
    }
    session.accessToken = token ?? this.recall("JwtAccessToken");
    if (app) {
      this.remember("AuthApp", app);
      this.remember("BuiltInAuth", String(kaloBuiltInAuth));
    }

    const authenticating = session.accessToken !== undefined;
    this.showAuthenticating(authenticating);
    if (!authenticating) return;
    const status = await session.getAuthenticationStatus();
    try {
      if (status.status !== "authorized") throw new Error("The login has expired.");
      await this.afterHandleLogin(status);
    } catch {
      await this.logout();
    }
  }

  // For the app itself.

  protected async afterLogout(): Promise<void> {}

  protected async afterHandleLogin(_status: IKaloAuthStatus): Promise<void> {}

  /** A link of somebody else could bring his token, and the user would work in his name. */
  private expectedToken(parameters: URLSearchParams): string | undefined {
    const mark = `${this.appName}${pendingLogin}`;
    const isExpected = sessionStorage.getItem(mark) !== null;
    sessionStorage.removeItem(mark);
    return isExpected ? (parameters.get("accessToken") ?? undefined) : undefined;
  }

  private showAuthenticating(authenticating: boolean): void {
    // The first login begins before the component is on the page, where only the state itself can be set.
    if (this.isMounted) this.setState({ authenticating });
    else this.state = { ...this.state, authenticating };
  }

  override componentDidMount(): void {
    this.isMounted = true;
  }

  private remember(name: (typeof storedNames)[number], value: string): void {
    localStorage.setItem(`${this.appName}${name}`, value);
  }

  private recall(name: (typeof storedNames)[number]): string | undefined {
    return localStorage.getItem(`${this.appName}${name}`) ?? undefined;
  }
}
