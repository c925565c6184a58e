import { afterEach, expect, it, vi } from "vitest";
import { Logins } from "./logins";

afterEach(() => vi.useRealTimers());

it("ends the login of a server's account once its password no longer holds", async () => {
  vi.useFakeTimers();
  const app = { id: "app", auth_vendor_id: "MQAAAAAAAAAAAAAAAAAAAA==", name: "Server" };
  const user = { id: "ann", auth_app_id: "app", login_permitted: 1, stored_key: null };
  const service = { apps: [app], row: { id: "service" } } as never;
  const catalog = { options: {}, users: [user] } as never;
  let password = "old";
  const work = { isAccount: async (_: string, given: string) => given === password } as never;
  const metadata = { list: async () => [user] } as never;

  const logins = new Logins();
  const request = { authApp: "Server", username: "ann", password };
  const answer = await logins.login(request, service, catalog, metadata, work);
  const { accessToken } = answer as { accessToken: string };
  const isKnown = () => logins.userOf(accessToken, service, catalog) !== undefined;
  password = "new";
  expect(isKnown()).toBe(true);
  await vi.advanceTimersByTimeAsync(61_000);
  isKnown();
  await vi.advanceTimersByTimeAsync(0);
  expect(isKnown()).toBe(false);
});
