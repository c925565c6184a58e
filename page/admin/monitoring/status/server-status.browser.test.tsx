import { expect, it, vi } from "vitest";
import { page } from "vitest/browser";
import { render } from "vitest-browser-react";
import { type ConnectionDetails, ResponseError } from "../../../base";
import { ShellInterface } from "../../../messaging";
import { ServerStatus } from "./server-status";

async function show(code: number, msg: string): Promise<void> {
  vi.spyOn(ShellInterface.dbConnections, "getServerStatusCache").mockResolvedValue({
    sysvars: [{ name: "hostname", value: "attic" }],
    updatedAt: Date.now(),
  } as never);
  const executeService = async () => {
    throw new ResponseError({ requestState: { type: "ERROR", msg, code } });
  };
  const details = { id: 1, dbType: "Ostra", options: { host: "localhost", port: 3306 } };
  await render(
    <ServerStatus
      backend={{ executeService }}
      connectionDetails={details as unknown as ConnectionDetails}
      runStatus="running"
    />,
  );
}

it("shows what was kept of a server that does not answer, and doesn't call it running", async () => {
  await show(2003, "Can't connect");
  await expect.element(page.getByText("attic").first()).toBeVisible();
  await expect.element(page.getByText("offline", { exact: true })).toBeVisible();
  expect(page.getByText("not installed").elements()).toEqual([]);
});

it("says what a server has refused, and doesn't call it offline", async () => {
  await show(1045, "Access denied");
  await expect.element(page.getByText("Access denied")).toBeVisible();
  expect(page.getByText(/offline|running|not installed/i).elements()).toEqual([]);
});
