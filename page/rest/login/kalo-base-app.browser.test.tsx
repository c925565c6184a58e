import { beforeEach, expect, it } from "vitest";
import { render } from "vitest-browser-react";
import {
  type IAppState,
  KaloBaseApp,
} from "../../../shell/lib/ostrash/plugins/kalo_plugin/sdk/typescript/kalo-base-app";
import { KaloBaseService } from "../../../shell/lib/ostrash/plugins/kalo_plugin/sdk/typescript/service";

/** Says whom the service knows by the token that it is asked with. */
class ShopApp extends KaloBaseApp<object, IAppState & { user?: string }> {
  constructor(props: object) {
    const service = new KaloBaseService("http://localhost:8445/shop");
    service.session.getAuthenticationStatus = async () =>
      service.session.accessToken === "token of eve"
        ? { status: "authorized", user: { name: "eve", email: "" } }
        : { status: "unauthorized" };
    super(props, service, "Shop");
  }

  protected override async afterHandleLogin({ user }: { user?: { name?: string } }) {
    this.setState({ authenticating: false, user: user?.name });
  }

  protected override async afterLogout() {
    this.setState({ user: undefined });
  }

  override render() {
    const { authenticating, user } = this.state;
    return (
      <>
        <p>{authenticating ? "..." : (user ?? "nobody")}</p>
        <button type="button" onClick={() => this.startLogin("Web & Co")}>
          Log in
        </button>
        <button type="button" onClick={() => void this.logout()}>
          Log out
        </button>
      </>
    );
  }
}

const open = async (address: string) => {
  window.history.replaceState({}, "", address);
  return render(<ShopApp />);
};

beforeEach(() => {
  const { href } = window.location;
  return () => window.history.replaceState({}, "", href);
});

it("signs a user in by way of the service, and nobody by a stranger's link", async () => {
  const first = await open("/app/?page=2#list");
  const left = new Promise<URL>((resolve) => {
    const stay = (event: NavigateEvent) => {
      event.preventDefault();
      resolve(new URL(event.destination.url));
    };
    window.navigation.addEventListener("navigate", stay, { once: true });
  });
  await first.getByText("Log in").click();
  const login = await left;
  expect(login.searchParams.get("app")).toBe("Web & Co");
  const back = new URL(login.searchParams.get("onCompletionRedirect") ?? "");
  expect([...back.searchParams]).toEqual([["authApp", "Web & Co"]]);
  await first.unmount();

  back.searchParams.set("accessToken", "token of eve");
  const second = await open(back.href);
  await expect.element(second.getByText("eve")).toBeVisible();
  expect(window.location.href).toBe(`${window.location.origin}/app/#list`);
  await second.unmount();

  const third = await open("/app/?accessToken=stolen");
  await expect.element(third.getByText("eve")).toBeVisible();
  expect(window.location.search).toBe("");
  await third.getByText("Log out").click();
  await expect.element(third.getByText("nobody")).toBeVisible();
  await third.unmount();
  const fourth = await open("/app/?accessToken=token+of+eve");
  await expect.element(fourth.getByText("nobody")).toBeVisible();
});
