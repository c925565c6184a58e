import { afterEach, expect, it, vi } from "vitest";
import { requisitions } from "../../messaging";
import { Settings } from "../settings/settings";
import { answerCloseRequest } from "./window-closing";

afterEach(() => vi.restoreAllMocks());

it("answers the host whatever fails, since its window could never be closed otherwise", async () => {
  const answers: unknown[] = [];
  vi.spyOn(requisitions, "executeRemote").mockImplementation((...answer) => !!answers.push(answer));
  vi.spyOn(Settings, "saveSettings").mockRejectedValue(new Error("The backend has ended."));
  vi.spyOn(console, "error").mockReturnValue();
  const request = { requestId: "1" };
  await answerCloseRequest(request, () => Promise.reject(new Error("No dialog")));
  await answerCloseRequest(request);
  expect(answers).toEqual([
    ["desktopWindowCloseResponse", { ...request, isAsking: true }],
    ["desktopWindowCloseResponse", { ...request, allow: false, failure: "No dialog" }],
    ["desktopWindowCloseResponse", { ...request, allow: true }],
  ]);
});
