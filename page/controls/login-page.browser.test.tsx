import { expect, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import { render } from "vitest-browser-react";
import { requisitions, ShellInterface, webSession } from "../messaging";
import { LoginPage } from "./login-page";

test("a refused login keeps the form and says why; the next one hands on the profile", async () => {
  const profile = { id: 1, userId: 1, name: "Default" };
  const authenticate = vi
    .spyOn(ShellInterface.users, "authenticate")
    .mockRejectedValueOnce(new Error("Access denied", { cause: new Error("Unknown user") }))
    .mockResolvedValueOnce(profile as never);
  const encrypt = vi.spyOn(webSession, "encryptCredentials").mockResolvedValue();
  const authenticated = vi.fn(() => true);
  requisitions.register("userAuthenticated", authenticated);

  const screen = await render(<LoginPage />);
  await userEvent.keyboard("ada");
  await userEvent.type(screen.getByPlaceholder("Password"), "secret{Enter}");
  await expect.element(screen.getByText("Access denied")).toHaveTextContent("Unknown user");
  expect(encrypt).not.toHaveBeenCalled();

  await screen.getByRole("button", { name: "Log in" }).click();
  await expect.poll(() => authenticated.mock.calls).toEqual([[profile]]);
  expect(authenticate.mock.calls).toEqual([
    ["ada", "secret"],
    ["ada", "secret"],
  ]);
  expect(screen.getByText("Access denied").query()).toBeNull();
  requisitions.unregister("userAuthenticated", authenticated);
});
