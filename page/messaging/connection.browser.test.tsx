import { expect, it } from "vitest";
import { MessageScheduler } from "./message-scheduler";
import { requisitions } from "./requisition-hub";
import { connectTestBackend } from "./testing/connect-test-backend";

it("reaches the real backend from a page", async () => {
  const sessions: unknown[] = [];
  requisitions.register("webSessionStarted", (session) => sessions.push(session) > 0);
  await connectTestBackend();
  expect(sessions).toMatchObject([{ localUserMode: true, activeProfile: { id: 1 } }]);

  const request = { requestType: "gui.core.get_backend_information" };
  expect(await MessageScheduler.get.sendRequest(request)).toMatchObject({
    result: { major: expect.anything(), platform: expect.any(String) },
  });
});
