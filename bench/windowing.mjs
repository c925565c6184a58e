/*
 * Bundles the shell library into a temporary folder and starts two programs by turns: a host that
 * uses the library, and the browser alone. Each start is timed from just before the process is
 * spawned until a script in its page reads the clock. The host goes on to time messages to its
 * page and prints its figures as JSON, which the parent reads when it has ended. Medians of the
 * starts go into the result, the message figures come from the last turn.
 */
import { spawn } from "node:child_process";
import { mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { createServer } from "node:http";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { build } from "rolldown";

const root = join(import.meta.dirname, "..");

/**
 * The desktop shell: how long the first window takes, against the same browser with an empty page, and
 * how fast the page gets what the host says.
 */
export async function run() {
  const folder = mkdtempSync(join(tmpdir(), "bench-windowing-"));
  try {
    const library = join(folder, "windowing.mjs");
    await build({
      input: join(root, "windowing/index.ts"),
      platform: "node",
      output: { file: library },
      logLevel: "silent",
    });
    // Without a display on Linux no window can open, so both browsers then run hidden.
    const hidden = !process.env.DISPLAY && !process.env.WAYLAND_DISPLAY;
    const ours = [];
    const theirs = [];
    // By turns, so that a busy machine hits both alike. The first start makes the profiles.
    for (let turn = 0; turn < 6; turn++) {
      ours.push(await startOurs(library, join(folder, "ours"), hidden));
      theirs.push(await startPlain(library, join(folder, "plain"), hidden));
    }
    // The first of the six starts is left out because it also creates the profile, which leaves
    // five to take the median of.
    const start = median(ours.slice(1).map((each) => each.start));
    const plain = median(theirs.slice(1));
    const { longLine, lines } = ours.at(-1);
    return [
      {
        name: "process start to first page script",
        value: start,
        unit: "ms",
        ratio: start / plain,
      },
      { name: "the same browser with an empty page", value: plain, unit: "ms" },
      { name: "one line of 64 MB, host to page", value: longLine, unit: "ms" },
      { name: "small lines, host to page", value: lines, unit: "lines/s" },
    ];
  } finally {
    // Tries again for a while, since files of a process that has just ended can still be held.
    rmSync(folder, { recursive: true, force: true, maxRetries: 5, retryDelay: 200 });
  }
}

/** A whole host in a process of its own, as a user starts it. */
async function startOurs(library, userData, hidden) {
  // Lies beside the profile folder, and is written anew at each turn. The function goes in as its
  // source text, so `host` can use only its parameter and Node's globals: an import of this
  // module, such as `join`, would be undefined there.
  const program = join(userData, "..", "host.mjs");
  writeFileSync(
    program,
    `import { createShell } from ${JSON.stringify(library)};\n(${host})(createShell)`,
  );
  // Wall clock time, because the other end is read in the page of another process, and
  // `performance.now()` counts from a different origin in each.
  const from = Date.now();
  const child = spawn(process.execPath, [program, userData, hidden ? "hidden" : ""], {
    stdio: ["ignore", "pipe", "inherit"],
  });
  let output = "";
  child.stdout.on("data", (data) => {
    output += data;
  });
  await new Promise((resolve) => child.once("exit", resolve));
  const { firstScript, longLine, lines } = JSON.parse(output);
  return { start: firstScript - from, longLine, lines };
}

/** Runs in the process of the host, as text. */
async function host(createShell) {
  const [userData, hidden] = process.argv.slice(2);
  const shell = createShell({ name: "Bench" });
  const page = `<!doctype html><script>host.post("first", Date.now())</script><title>Bench</title>`;
  // Registered before the window loads, so that the page's first message finds its handler.
  const first = new Promise((resolve) => shell.handle("first", (_, time) => resolve(time)));
  await shell.start({
    userData,
    hidden: hidden === "hidden",
    serve: async () => ({
      status: 200,
      headers: { "content-type": "text/html" },
      body: Buffer.from(page),
    }),
  });
  // The bridge provides the `host` that the page's script calls. It counts the lines that arrive,
  // and answers "end" with the count.
  const window = await shell.openWindow({
    title: "Bench",
    ...{ width: 1000, height: 700, minWidth: 300, minHeight: 200, background: "#ffffff" },
    bridge: `
      globalThis.host = port;
      let got = 0;
      port.on("line", () => got++);
      port.on("end", (id) => port.post("got", got));`,
    onNewWindow() {},
    allowNavigation: () => true,
  });
  await window.load("app://renderer/");
  const firstScript = await first;

  // "end" is posted after everything else, so the answer to it shows that the page has got the
  // lines before it as well.
  const measure = async (send) => {
    const from = performance.now();
    const got = new Promise((resolve) => shell.handle("got", () => resolve()));
    send();
    window.post("end");
    await got;
    return performance.now() - from;
  };
  // 16 characters × 4 × 1024 × 1024 are 67,108,864, or 64 MB at a byte each.
  const long = "AbCdEf0123456789".repeat(4 * 1024 * 1024);
  const longLine = await measure(() => window.post("line", long));
  const small = JSON.stringify({ rows: Array(3).fill(Array(20).fill("2024-05-01 09")) });
  const count = 50_000;
  const time = await measure(() => {
    for (let line = 0; line < count; line++) window.post("line", small);
  });
  // `time` is in milliseconds: 50,000 lines in 400 ms make 125,000 lines/s.
  process.stdout.write(JSON.stringify({ firstScript, longLine, lines: (count / time) * 1000 }));
  shell.exit(0);
}

/** The browser alone: its first page tells a small server that its script has run. */
async function startPlain(library, profile, hidden) {
  const { findChromium } = await import(library);
  const server = createServer((request, response) => {
    if (request.url === "/") {
      response.writeHead(200, { "content-type": "text/html" });
      response.end(`<!doctype html><script>fetch("/first?" + Date.now())</script>`);
    } else {
      response.end();
      told(Number(request.url.split("?")[1]));
    }
  }).listen(0, "127.0.0.1");
  // Assigned just below, which is early enough: the server calls it only when a request comes in.
  let told;
  const first = new Promise((resolve) => {
    told = resolve;
  });
  // Port 0 lets the system choose a free one, so the address can be read only once the server is
  // listening. Waiting here also keeps the server's start out of the measured time.
  await new Promise((resolve) => server.once("listening", resolve));
  const from = Date.now();
  // Chromium refuses to run as root with its sandbox on, hence the extra switches for user 0.
  const child = spawn(
    findChromium(),
    [
      ...(hidden ? ["--headless=new"] : []),
      ...(process.getuid?.() === 0 ? ["--no-sandbox", "--test-type"] : []),
      `--user-data-dir=${profile}`,
      "--no-first-run",
      `--app=http://127.0.0.1:${server.address().port}/`,
    ],
    { stdio: "ignore" },
  );
  const time = (await first) - from;
  child.kill();
  // The next turn uses the same profile, so this browser has to be gone first.
  await new Promise((resolve) => child.once("exit", resolve));
  server.close();
  return time;
}

/**
 * The middle value, or the upper of the two middle ones: 3 for 1, 2, 3, 4. `toSorted` leaves the
 * caller's array as it is.
 */
function median(values) {
  return values.toSorted((a, b) => a - b)[Math.floor(values.length / 2)];
}
