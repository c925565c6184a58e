import { expect, it } from "vitest";
import { channels } from "./channels";
import { FakeShell, FakeWindow } from "./testing/fake-shell";
import { TrustedWindows } from "./trust";

const developmentAddress = "http://localhost:5173/";

it.each([
  ["app://renderer/index.html?x=1", true, true],
  ["app://renderer", true, true],
  ["app://other/", false, false],
  ["http://localhost:5173/any", false, true],
  ["http://localhost:5174/", false, false],
  ["https://renderer/", false, false],
  ["about:srcdoc", false, false],
  ["", false, false],
])("trusts %j: %s, in development %s", (address, trusted, inDevelopment) => {
  const shell = new FakeShell();
  const trusts = [undefined, developmentAddress].map((development) =>
    new TrustedWindows(shell, development).isTrustedRendererUrl(address),
  );
  expect(trusts).toEqual([trusted, inDevelopment]);
});

it("serves a registered window only while the sending frame shows a page of the app", () => {
  const trust = new TrustedWindows(new FakeShell());
  const [known, unknown] = [0, 1].map(() => new FakeWindow({} as never));
  trust.registerPrivilegedRendererWindow(known);
  const serves = (window: FakeWindow, frameUrl: string) =>
    trust.getTrustedMessageWindow(
      { window, frameUrl, mainFrame: true },
      channels.hostMessageFromPage,
    ) === window;
  expect(serves(known, "app://renderer/")).toBe(true);
  expect(serves(known, "https://elsewhere.example/")).toBe(false);
  expect(serves(unknown, "app://renderer/")).toBe(false);
});

it.each([
  ["https://example.org", ["https://example.org/"]],
  ["mailto:someone@example.org", ["mailto:someone@example.org"]],
  ["file:///etc/passwd", []],
  ["javascript:alert(1)", []],
  ["no address", []],
])("a page that goes to %j stays and opens %j outside", (address, opened) => {
  const shell = new FakeShell();
  const guards = new TrustedWindows(shell).navigationGuards;
  expect(guards.allowNavigation(address, false)).toBe(false);
  expect(shell.opened).toEqual(opened);
});
