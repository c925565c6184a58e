import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { masked } from "./masked-log";
import { waitForPromise } from "./retry";

beforeEach(() => {
  vi.useFakeTimers();
  for (const level of ["log", "warn", "debug"] as const) {
    vi.spyOn(console, level).mockImplementation(() => {});
  }
});
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

it("hides secrets wherever they stand, and nothing else", () => {
  const ssh = { PassPhrase: ["x"], pass_phrase: 1, port: 22 };
  expect(masked([{ user: "ann", "database.adminPassword": "x", ssh }])).toEqual([
    {
      user: "ann",
      "database.adminPassword": "[[redacted]]",
      ssh: { PassPhrase: "[[redacted]]", pass_phrase: "[[redacted]]", port: 22 },
    },
  ]);
});

it("tries one after the other until it succeeds", async () => {
  const attempt = vi
    .fn<() => Promise<string>>()
    .mockRejectedValueOnce(new Error("not yet"))
    .mockResolvedValue("done");
  const result = waitForPromise(attempt, "openProfile", 10, 5000);
  await vi.advanceTimersByTimeAsync(4999);
  expect(attempt).toHaveBeenCalledOnce();
  await vi.advanceTimersByTimeAsync(1);
  expect(await result).toBe("done");
});

it("gives up after its attempts, or when one takes for ever", async () => {
  const failing = waitForPromise(() => Promise.reject(new Error("no")), "signIn", 1, 600_000);
  await expect(failing).rejects.toThrow(
    "waitForPromise signIn failed after 1 attempts, last error: no",
  );
  const hanging = waitForPromise(() => new Promise(() => {}), "signIn", 1, 90_000);
  const rejected = expect(hanging).rejects.toThrow("timed out after 1.5 minutes");
  await vi.advanceTimersByTimeAsync(90_000);
  await rejected;
});
