import { type ChildProcess, spawn } from "node:child_process";
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { dirname, join } from "node:path";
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

/** Starts the program and waits for its verdict, or for the reason why it has none. */
async function start(userData: string) {
  const child = spawn(process.execPath, [program, userData], {
    env: { ...process.env, TMPDIR: folder },
    stdio: ["ignore", "pipe", "pipe"],
  });
  running.push(child);
  let output = "";
  const verdict = await new Promise<string>((resolve) => {
    child.stdout.on("data", (data) => {
      output += data;
      const found = /first|later/.exec(output);
      if (found) resolve(found[0]);
    });
    child.stderr.on("data", (data) => resolve(String(data)));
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

it.each<[string, (holder: ChildProcess, socket: string) => void]>([
  ["is suspended", (holder) => holder.kill("SIGSTOP")],
  ["has lost its temporary files", (_, socket) => rmSync(dirname(socket), { recursive: true })],
])("leaves the lock to an instance that %s, and tells it of the start", async (_, disturb) => {
  const userData = mkdtempSync(join(folder, "data-"));
  const { child, timesTold } = await start(userData);
  const lock = readFileSync(join(userData, "instance.lock"), "utf8");
  disturb(child, JSON.parse(lock).socket);
  expect((await start(userData)).verdict).toBe("later");
  expect(readFileSync(join(userData, "instance.lock"), "utf8")).toBe(lock);
  child.kill("SIGCONT");
  await expect.poll(timesTold).toBe(1);
});

it("begins anew after the machine has, and names another one that uses the folder", async () => {
  const userData = mkdtempSync(join(folder, "data-"));
  const file = join(userData, "instance.lock");
  const first = await start(userData);
  first.child.kill("SIGKILL");
  // Its number may belong to another process by now.
  const lock = { ...JSON.parse(readFileSync(file, "utf8")), boot: "earlier", pid: process.pid };
  writeFileSync(file, JSON.stringify({ ...lock, machine: "other", host: "desk" }));
  expect((await start(userData)).verdict).toContain('The program runs on "desk"');
  writeFileSync(file, JSON.stringify(lock));
  expect((await start(userData)).verdict).toBe("first");
});
