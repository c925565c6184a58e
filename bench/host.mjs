import { spawn } from "node:child_process";
import { chmodSync, mkdirSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { createInterface } from "node:readline";
import { withModule } from "./shared/with-module.mjs";

/**
 * Result packets on their way from the backend's output to the page, a very long line, and reports of
 * the page's commands.
 */
export function run() {
  return withModule("/e2e/host-application.ts", async (application) => {
    const packets = await measure(application, `[await ask({ kind: "packets" })]`);
    const plain = await timeOfPlainReader();
    const lines = await measure(
      application,
      `[await ask({ kind: "line", megabytes: 16 }), await ask({ kind: "line", megabytes: 64 })]`,
    );
    const reports = await measure(application, "[await report(true), await report(false)]");
    const [short, long] = lines.times;
    const [different, alike] = reports.times;
    return [
      {
        name: "rows to the page, 20 columns",
        value: 2e8 / packets.times[0],
        unit: "rows/s",
        ratio: packets.times[0] / plain,
      },
      { name: "the same rows to a plain reader", value: 2e8 / plain, unit: "rows/s" },
      { name: "peak memory of the host, rows", value: packets.host, unit: "MB" },
      { name: "peak memory of the page, rows", value: packets.page, unit: "MB" },
      // The ratio is 1 when the time grows in step with the length.
      { name: "one line of 64 MB", value: long, unit: "ms", ratio: long / short / 4 },
      { name: "1000 command reports, all different", value: different, unit: "ms" },
      {
        name: "1000 command reports, all alike",
        value: alike,
        unit: "ms",
        ratio: alike / different,
      },
    ];
  });
}

/**
 * Times in ms, taken by the page itself and read from the host log: a test browser that listens in
 * would slow down what is measured.
 */
async function measure({ HostApplication, createAppFolder, removeAppFolder }, times) {
  const folder = createAppFolder(`${page}\nconsole.log("times " + JSON.stringify(${times}));`);
  const runtime = join(folder, "runtime");
  mkdirSync(join(runtime, "bin"), { recursive: true });
  writeFileSync(join(runtime, "bin", "ostrash"), `#!${process.execPath}\n${backend}`);
  chmodSync(join(runtime, "bin", "ostrash"), 0o755);
  const application = new HostApplication(folder, { args: [`--ostrash-runtime-dir=${runtime}`] });
  try {
    const result = () => /times (\[.*\])/.exec(application.log());
    await application.until(result);
    return {
      times: JSON.parse(result()[1]),
      host: peakMemory(application.process.pid),
      page: Math.max(...application.processes("--type=renderer").map(peakMemory)),
    };
  } finally {
    await application.end();
    removeAppFolder(folder);
  }
}

/** The same packets, read and parsed by a process without window: what the machine can do now. */
async function timeOfPlainReader() {
  const child = spawn(process.execPath, ["--input-type=module", "--eval", backend]);
  const lines = createInterface({ input: child.stdout });
  let start = 0;
  for await (const text of lines) {
    const line = JSON.parse(text);
    if (line.event === "ready") {
      start = performance.now();
      child.stdin.write('{"request_id":"1","kind":"packets"}\n');
    } else if (line.request_state.type === "OK") break;
  }
  child.kill();
  return performance.now() - start;
}

function peakMemory(id) {
  const [, kilobytes] = /VmHWM:\s+(\d+)/.exec(readFileSync(`/proc/${id}/status`, "utf8")) ?? [];
  return Number(kilobytes) / 1024;
}

const page = `
  let done;
  backendBridge.onMessage((text) => {
    const line = JSON.parse(text);
    if (line.request_state?.type === "OK") done();
  });
  const connected = backendBridge.connect();
  window.ask = async (request) => {
    await connected;
    const finished = new Promise((resolve) => { done = resolve; });
    const start = performance.now();
    backendBridge.send(JSON.stringify({ request_id: crypto.randomUUID(), ...request }));
    await finished;
    return performance.now() - start;
  };
  window.report = async (changing) => {
    const start = performance.now();
    for (let round = 0; round < 1000; ++round) {
      const commands = Array.from({ length: 60 }, (_, index) => ({
        id: "command." + index, label: "Command " + index, enabled: (changing && round % 2) > 0,
      }));
      hostBridge.postMessage({ source: "app", command: "desktopCommandStateChanged", data: { commands } });
    }
    await hostBridge.canStartMigrationAssistant();
    return performance.now() - start;
  };`;

// The lines are made before the clock runs, and written as bytes: only their way is measured.
const backend = `
import { createInterface } from "node:readline";
const row = (id) => Array.from({ length: 20 }, (_, column) => column % 4 ? "text " + (id + column) : id * column);
const packets = Array.from({ length: 200 }, (_, packet) =>
  Buffer.from(JSON.stringify(Array.from({ length: 1000 }, (_, index) => row(packet * 1000 + index))) + "}}\\n"));
process.stdout.write('{"event":"ready"}\\n');
createInterface({ input: process.stdin }).on("line", (line) => {
  const { request_id, kind, megabytes } = JSON.parse(line);
  const head = (type) => Buffer.from('{"request_id":"' + request_id + '","request_state":{"type":"' + type + '"},"result":');
  const pending = Buffer.concat([head("PENDING"), Buffer.from('{"rows":')]);
  if (kind === "packets") for (const rows of packets) process.stdout.write(Buffer.concat([pending, rows]));
  const text = Buffer.alloc((megabytes ?? 0) * 1e6, "x");
  process.stdout.write(Buffer.concat([head("OK"), Buffer.from('"'), text, Buffer.from('"}\\n')]));
}).on("close", () => process.exit());
`;
