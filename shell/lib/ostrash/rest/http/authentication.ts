import { type MetadataRow, RestMetadata } from "../metadata/metadata";
import { type Answer, redirect } from "./answers";
import type { Catalog, ServedService } from "./catalog";
import { completedPage, completionAddress, loginPage } from "./login-page";
import { type Logins, loginProblem } from "./logins";
import { notFound, Refusal } from "./refusal";
import type { Asked } from "./requests";
import type { WorkSessions } from "./work-sessions";

/** Lets users sign in, by a program or by the page of the service, and out. */
export class Authentication {
  constructor(
    private readonly logins: Logins,
    private readonly work: WorkSessions,
    /** Of the server, without a "/" at its end. */
    private readonly address: string,
  ) {}

  /** One of the addresses below the service's authentication path. */
  async answer(
    step: string,
    { login, method, query, token }: Asked,
    service: ServedService,
    catalog: Catalog,
  ): Promise<Answer> {
    if (method === "GET" && step === "/completed") return completedPage(service);
    if (method === "GET" && step === "/login") {
      // Whoever would be refused afterwards need not type a password.
      completionAddress(service, query, this.address);
      const app = service.apps.find(({ name }) => name === query.get("app"));
      return loginPage(problemOf(app));
    }
    if (method === "GET" && step === "/status") {
      const user = this.logins.userOf(token, service, catalog);
      return JSON.stringify(
        user
          ? { status: "authorized", user: { name: user.name, email: user.email ?? "" } }
          : { status: "unauthorized" },
      );
    }
    if (method === "GET" && step === "/authApps") {
      return JSON.stringify(
        service.apps.map(({ auth_vendor_id: vendor, name }) => ({
          name,
          vendorId: `0x${Buffer.from(String(vendor), "base64").toString("hex")}`,
        })),
      );
    }
    if (method === "POST" && step === "/login") {
      const { body, isForm } = await login();
      const fields = (body ?? {}) as Record<string, string>;
      if (isForm) return this.signInByForm(fields, query, service, catalog);
      const result = await this.work.forRequest((session) =>
        this.logins.login(fields, service, catalog, new RestMetadata(session), this.work),
      );
      return JSON.stringify(result);
    }
    if (method === "POST" && step === "/logout") {
      this.logins.logout(token);
      return "{}";
    }
    throw notFound();
  }

  private async signInByForm(
    form: Record<string, string>,
    query: URLSearchParams,
    service: ServedService,
    catalog: Catalog,
  ): Promise<Answer> {
    const app = service.apps.find(({ name }) => name === query.get("app"));
    const problem = problemOf(app);
    if (!app || problem) return loginPage(problem);
    try {
      const { accessToken } = await this.work.forRequest((session) =>
        this.logins.signIn(form, app, service, catalog, new RestMetadata(session), this.work),
      );
      const address = completionAddress(service, query, this.address, accessToken);
      const completed = `${this.address}${service.path}${service.authPath}/completed`;
      return redirect(address ?? `${completed}?login=success&onCompletionClose=manual`);
    } catch (error) {
      if (error instanceof Refusal && [401, 429].includes(error.status)) {
        return loginPage(error.message, error.status, form.username);
      }
      throw error;
    }
  }
}

const problemOf = (app?: MetadataRow) =>
  app ? loginProblem(app) : "This service has no such authentication app.";
