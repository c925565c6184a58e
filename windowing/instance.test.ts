import { type ChildProcess, spawn } from "node:child_process";
import { mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { build } from "rolldown";
import { afterAll, beforeAll, expect, it } from "vitest";

const folder = mkdtempSync(join(tmpdir(), "instance-test-"));
const program = join(folder, "start.mjs");
const running: ChildProcess[] = [];

beforeAll(async () => {
  await build({
    input: join(import.meta.dirname, "instance.ts"),
    platform: "node",
    output: { file: join(folder, "instance.mjs") },
    logLevel: "silent",
  });
  writeFileSync(
    program,
    `import { claim } from "./instance.mjs";
    const claimed = await claim(process.argv[2], () => console.log("told"));
    console.log(claimed ? "first" : "later");
    if (claimed) setInterval(() => {}, 1000);
    else process.exit(0);`,
  );
});

afterAll(() => {
  for (const child of running) child.kill("SIGKILL");
  rmSync(folder, { recursive: true, force: true });
});

/** Starts the program and waits for its verdict. */
async function start(userData: string) {
  const child = spawn(process.execPath, [program, userData], {
    env: { ...process.env, TMPDIR: folder },
    stdio: ["ignore", "pipe", "inherit"],
  });
  running.push(child);
  let output = "";
  const verdict = await new Promise<string>((resolve) => {
    child.stdout.on("data", (data) => {
      output += data;
      const found = /first|later/.exec(output);
      if (found) resolve(found[0]);
    });
  });
  return { child, verdict, timesTold: () => output.split("told").length - 1 };
}

it("lets one of many simultaneous starts win, also over the lock of a killed one", async () => {
  const userData = join(folder, "data");
  for (let round = 0; round < 3; round++) {
    const starts = await Promise.all(Array.from({ length: 12 }, () => start(userData)));
    const winners = starts.filter(({ verdict }) => verdict === "first");
    expect(winners).toHaveLength(1);
    const [winner] = winners;
    await expect.poll(winner.timesTold).toBe(11);
    // Killed, it leaves its lock behind.
    winner.child.kill("SIGKILL");
  }
});
