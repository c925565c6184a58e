import { createHash, createHmac, randomBytes, timingSafeEqual } from "node:crypto";
import { loginName } from "../login-name";
import type { MetadataRow, RestMetadata } from "../metadata/metadata";
import { isPassword, type StoredPassword } from "../stored-password";
import { vendors } from "../vendors";
import type { Catalog, ServedService } from "./catalog";
import { LoginAttempts } from "./login-attempts";
import { Refusal } from "./refusal";
import type { WorkSessions } from "./work-sessions";

/** The service's own accounts. Clients can prove their passwords without sending them. */
const ownVendor = "MAAAAAAAAAAAAAAAAAAAAA==";
/** Accounts of the server. */
const serverVendor = "MQAAAAAAAAAAAAAAAAAAAA==";

/** For how long an unanswered challenge holds. */
const challengeTime = 60_000;

interface Challenge {
  user?: MetadataRow;
  account: string;
  serviceId: string;
  /** All that both sides have told each other. */
  message: string;
  expires: number;
}

interface Login {
  userId: string;
  serviceId: string;
  /** Another one ends the login. Accounts of the server have none here. */
  password?: unknown;
  /** For an account of the server: asks whether its password still holds. */
  holds?(): Promise<boolean>;
  /** When that was last asked. */
  time: number;
}

/** Nobody tells when a password of the server changes, so that is asked every so often. */
const askingTime = 60_000;

const accountOf = ({ id }: MetadataRow, name: unknown) => `${id} ${name}`;

/** Why a password is of no use for an app: its users belong to a vendor in the cloud. */
export function loginProblem({ auth_vendor_id: id, name }: MetadataRow): string {
  if (id === ownVendor || id === serverVendor) return "";
  const vendor = vendors.find((one) => one.id === id)?.name ?? "another vendor";
  return `"${name}" leaves the login to ${vendor}, which cannot be reached from here.`;
}

const refused = () => new Refusal(401, "The user name or the password is wrong.");

/** Who has signed in to which service. Nothing of it outlives the client. */
export class Logins {
  private readonly challenges = new Map<string, Challenge>();
  private readonly tokens = new Map<string, Login>();
  private readonly attempts = new LoginAttempts();
  /** So that a name that nobody has gets the same salt each time, as one that exists. */
  private readonly secret = randomBytes(32);

  /** The user whose token a request bears. */
  userOf(token: string | undefined, { apps, row }: ServedService, { users }: Catalog) {
    const login = token === undefined ? undefined : this.tokens.get(token);
    if (login?.serviceId !== row.id) return undefined;
    if (login.holds && Date.now() - login.time > askingTime) void this.askAgain(token!, login);
    const user = users.find(({ id }) => id === login.userId);
    // The app may have been taken away since, or the password changed.
    const isKnown =
      user?.login_permitted &&
      user.stored_key === (login.password ?? null) &&
      apps.some(({ id }) => id === user.auth_app_id);
    return isKnown ? user : undefined;
  }

  private async askAgain(token: string, login: Login): Promise<void> {
    login.time = Date.now();
    if (!(await login.holds!())) this.tokens.delete(token);
  }

  /** One step of a login. */
  async login(
    body: Record<string, unknown>,
    service: ServedService,
    catalog: Catalog,
    metadata: RestMetadata,
    work: WorkSessions,
  ): Promise<object> {
    if (Array.isArray(body.clientProof)) return this.prove(body, service, catalog);
    const app = service.apps.find(({ name }) => name === (body.authApp ?? body.app));
    if (!app) throw refused();
    if (typeof body.nonce === "string") {
      if (app.auth_vendor_id !== ownVendor) throw refused();
      return this.challenge(String(body.user), body.nonce, app, service, catalog);
    }
    // Without a token, clients know that the app is of another vendor.
    if (loginProblem(app)) return {};
    return this.signIn(body, app, service, catalog, metadata, work);
  }

  /** With the password itself, as the form of the service and simple programs send it. */
  async signIn(
    { password, username }: Record<string, unknown>,
    app: MetadataRow,
    service: ServedService,
    catalog: Catalog,
    metadata: RestMetadata,
    work: WorkSessions,
  ): Promise<{ accessToken: string }> {
    this.attempts.enter(accountOf(app, username), catalog.options);
    if (app.auth_vendor_id === serverVendor) {
      return this.signInAtServer({ password, username }, app, service, metadata, work);
    }
    const user = catalog.users.find(
      (one) => one.auth_app_id === app.id && loginName(one) === username && one.login_permitted,
    );
    const stored = user as unknown as StoredPassword | undefined;
    if (!user || !stored?.stored_key || !(await isPassword(String(password), stored))) {
      throw refused();
    }
    return this.admit({ userId: user.id, serviceId: service.row.id, password: user.stored_key });
  }

  logout(token: string | undefined): void {
    if (token !== undefined) this.tokens.delete(token);
  }

  private challenge(
    name: string,
    clientNonce: string,
    app: MetadataRow,
    { row }: ServedService,
    { users }: Catalog,
  ): object {
    const user = users.find((one) => one.auth_app_id === app.id && loginName(one) === name);
    const salt = user?.salt
      ? Buffer.from(String(user.salt), "base64")
      : createHmac("sha256", this.secret).update(name).digest().subarray(0, 16);
    const iterations = Number(user?.iterations ?? 5000);
    const nonce = `${clientNonce}${randomBytes(12).toString("hex")}`;
    const first = `n=${name},r=${clientNonce}`;
    const answer = `r=${nonce},s=${salt.toString("base64")},i=${iterations}`;
    const now = Date.now();
    for (const [old, { expires }] of this.challenges) {
      if (expires < now) this.challenges.delete(old);
    }
    const message = `${first},${answer},r=${nonce}`;
    const expires = now + challengeTime;
    const account = accountOf(app, name);
    this.challenges.set(nonce, { user, account, serviceId: row.id, message, expires });
    return { nonce, iterations, salt: [...salt] };
  }

  private prove(
    { clientProof, nonce }: Record<string, unknown>,
    { row }: ServedService,
    { options, users }: Catalog,
  ): object {
    const challenge = this.challenges.get(String(nonce));
    // One proof for each challenge.
    this.challenges.delete(String(nonce));
    if (!challenge || challenge.expires < Date.now() || challenge.serviceId !== row.id) {
      throw refused();
    }
    this.attempts.enter(challenge.account, options);
    const user = users.find(({ id }) => id === challenge.user?.id);
    const proof = Buffer.from(clientProof as number[]);
    if (!user?.stored_key || !user.login_permitted || proof.length !== 32) throw refused();
    const storedKey = Buffer.from(String(user.stored_key), "base64");
    const signature = createHmac("sha256", storedKey).update(challenge.message).digest();
    const clientKey = Buffer.from(proof.map((byte, index) => byte ^ signature[index]));
    const shown = createHash("sha256").update(clientKey).digest();
    if (!timingSafeEqual(shown, storedKey)) throw refused();
    return this.admit({ userId: user.id, serviceId: row.id, password: user.stored_key });
  }

  private async signInAtServer(
    { password, username }: Record<string, unknown>,
    app: MetadataRow,
    { row }: ServedService,
    metadata: RestMetadata,
    work: WorkSessions,
  ): Promise<{ accessToken: string }> {
    if (typeof username !== "string" || typeof password !== "string") throw refused();
    const holds = () => work.isAccount(username, password);
    if (!(await holds())) throw refused();
    const where = { auth_app_id: app.id, name: username };
    const [known] = await metadata.list("user", where);
    if (known && !known.login_permitted) throw refused();
    if (!known && app.limit_to_registered_users) throw refused();
    const userId =
      known?.id ??
      (await metadata.change(async () => {
        const id = await metadata.insert("user", { ...where, login_permitted: true });
        const role = app.default_role_id;
        if (role) await metadata.insert("user_role", { user_id: id, role_id: role });
        return id;
      }));
    return this.admit({ userId, serviceId: row.id, password: known?.stored_key, holds });
  }

  private admit(login: Omit<Login, "time">): { accessToken: string } {
    const accessToken = randomBytes(32).toString("base64url");
    this.tokens.set(accessToken, { ...login, time: Date.now() });
    return { accessToken };
  }
}
