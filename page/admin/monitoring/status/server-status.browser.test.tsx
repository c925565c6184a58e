import { expect, it, vi } from "vitest";
import { page } from "vitest/browser";
import { render } from "vitest-browser-react";
import type { ConnectionDetails } from "../../../base";
import { ShellInterface } from "../../../messaging";
import { ServerStatus } from "./server-status";

it("shows what was kept of a server that does not answer, and doesn't call it running", async () => {
  vi.spyOn(ShellInterface.dbConnections, "getServerStatusCache").mockResolvedValue({
    sysvars: [{ name: "hostname", value: "attic" }],
    updatedAt: Date.now(),
  } as never);
  const executeService = async () => {
    throw new Error("Can't connect");
  };
  const details = { id: 1, dbType: "Ostra", options: { host: "localhost", port: 3306 } };
  await render(
    <ServerStatus
      backend={{ executeService }}
      connectionDetails={details as unknown as ConnectionDetails}
      runStatus="running"
    />,
  );
  await expect.element(page.getByText("attic").first()).toBeVisible();
  await expect.element(page.getByText("offline", { exact: true })).toBeVisible();
  expect(page.getByText("not installed").elements()).toEqual([]);
});
