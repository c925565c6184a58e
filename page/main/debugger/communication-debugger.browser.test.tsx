import { expect, it } from "vitest";
import { page, userEvent } from "vitest/browser";
import { render } from "vitest-browser-react";
import { requisitions } from "../../messaging";
import { signIn } from "../connections/testing/sign-in";
import { CommunicationDebugger } from "./communication-debugger";

it("writes down what came while another workspace was shown", async () => {
  await signIn();
  const shown = (place: boolean) => (
    <div style={{ width: 900, height: 700 }}>
      {place && <div id="place" style={{ display: "flex", height: 700 }} />}
      <CommunicationDebugger contentPortalTargetId="place" sidebarPortalTargetId="none" />
    </div>
  );
  const { container, rerender, unmount } = await render(shown(false));
  for (const isConnected of [false, true]) {
    await requisitions.execute("socketStateChanged", isConnected);
  }
  await rerender(shown(true));
  const text = () => container.querySelector(".debuggerPane .view-lines")?.textContent;
  await expect.poll(text).toMatch(/ws.isConnected.=.false;.*ws.isConnected.=.true;/);
  await unmount();
});

it("runs what is typed into the console, and opens all scripts of one name", async () => {
  await signIn();
  const { container, unmount } = await render(
    <div style={{ display: "flex", width: 900, height: 700 }}>
      <CommunicationDebugger />
    </div>,
  );
  const [output, input] = container.querySelectorAll<HTMLElement>(".debuggerPane .editorHost");
  await expect.poll(() => input.clientHeight).toBeGreaterThan(200);
  await userEvent.click(input);
  await userEvent.keyboard("ws.log(6 * 7)");
  await page.getByRole("button", { name: "Execute Script" }).click();
  await expect.poll(() => output.textContent).toMatch(/ws\.log.*42/);
  for (const [thrown, shown] of [
    ["Error(5)", "ERROR:.5."],
    ["[[new Date(0)]", "1970-01-01T"],
  ]) {
    await userEvent.click(input);
    await userEvent.keyboard(`{Control>}a{/Control}throw ${thrown}`);
    await page.getByRole("button", { name: "Execute Script" }).click();
    await expect.poll(() => output.textContent).toMatch(new RegExp(shown));
  }

  // There is one of this name in each of two folders.
  const scripts = page.getByRole("row", { name: "WebDebuggerTestScripts.js" });
  await scripts.first().dblClick();
  await scripts.last().dblClick();
  const tabs = page.getByRole("tab", { name: "WebDebuggerTestScripts.js" });
  await expect.poll(() => tabs.elements()).toHaveLength(2);
  await unmount();
});
