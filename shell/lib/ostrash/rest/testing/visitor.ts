import { readJson } from "../../../../../protocol/exact-json";
import type { TestConnection } from "../../testing";

const app = "Own accounts";
const password = "Käse 7";

/** Lets accounts with these names and all rights sign in to a service. Answers their ids, in base64. */
export async function addUsers(
  root: TestConnection,
  serviceId: string,
  names: string[],
): Promise<string[]> {
  const { auth_app_id } = await root.run("kalo.add.authentication_app", {
    app_name: app,
    auth_vendor_id: "MAAAAAAAAAAAAAAAAAAAAA==",
    default_role_id: "MQAAAAAAAAAAAAAAAAAAAA==",
    service_id: serviceId,
  });
  for (const name of names) {
    const user = { auth_app_id, name, login_permitted: true, auth_string: password };
    await root.run("kalo.add.user", user);
  }
  const users: Array<{ id: string; name: string }> = await root.run("kalo.list.users", {
    auth_app_id,
  });
  return names.map((name) => users.find((one) => one.name === name)!.id);
}

export interface Answered {
  status: number;
  text: string;
}

/** Who sends requests to a service: one of its users, or somebody who has not signed in. */
export class Visitor {
  constructor(
    /** Of the service. */
    readonly url: string,
    private readonly token?: string,
  ) {}

  /** For a name of `addUsers`. */
  static async signIn(url: string, username: string): Promise<Visitor> {
    const body = { authApp: app, username, password };
    const { status, text } = await new Visitor(url).ask("POST", "/authentication/login", body);
    if (status !== 200) throw new Error(text);
    return new Visitor(url, (readJson(text) as { accessToken: string }).accessToken);
  }

  /** `path` begins below the service. */
  async ask(method: string, path: string, body?: unknown): Promise<Answered> {
    const answer = await fetch(this.url + path, {
      method,
      headers: this.token === undefined ? {} : { authorization: `Bearer ${this.token}` },
      ...(body !== undefined && { body: JSON.stringify(body) }),
    });
    return { status: answer.status, text: await answer.text() };
  }
}
