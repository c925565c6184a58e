import { spawn } from "node:child_process";
import { randomUUID } from "node:crypto";
import { mkdtempSync, rmSync } from "node:fs";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { Plugin } from "vite";

/**
 * Lets any page run in plain Chromium against the real backend, for development and tests only.
 *
 * This half runs in the Vite server, as its plugin: it starts an `ostrash` for each page that
 * connects. The other half, `test-bridge.ts`, is what the page otherwise gets from the desktop
 * host.
 *
 * - `npm run dev` serves the whole page with both halves in place.
 * - A browser test calls `await connectTestBackend()` from `connect-test-backend.ts`; from then on
 *   everything that asks the backend gets real answers.
 *
 * Build the backend first: `node scripts/build.mjs backend`.
 */
export function testBackend({
  injectBridge = false,
  program = async () => installedProgram,
} = {}): Plugin {
  const running = new Set<() => void>();
  return {
    name: "test-backend",
    configureServer(server) {
      server.middlewares.use(testBackendPath, (request, response) => {
        if (request.method !== "POST") {
          response.writeHead(405).end();
          return;
        }
        startBackend(running, program()).then(
          (backend) => response.end(JSON.stringify(backend)),
          (error) => response.writeHead(500).end(String(error)),
        );
      });
      server.httpServer?.once("close", () => {
        for (const stop of running) stop();
      });
    },
    transformIndexHtml: () =>
      injectBridge
        ? [
            {
              tag: "script",
              attrs: { type: "module", src: "/messaging/testing/install-test-bridge.ts" },
              injectTo: "head-prepend",
            },
          ]
        : [],
  };
}

const testBackendPath = "/test-backend";
const installedProgram = join(import.meta.dirname, "../../../shell/bin/ostrash");

/** What the page learns of its backend. */
export interface TestBackendAddress {
  /** Reading it gives the backend's lines, posting to it sends lines. Only this page knows it. */
  url: string;
  /** A folder that goes away with the backend, with its configuration and room for databases. */
  folder: string;
}

async function startBackend(
  running: Set<() => void>,
  program: Promise<string>,
): Promise<TestBackendAddress> {
  const folder = mkdtempSync(join(tmpdir(), "ostra-test-"));
  const child = spawn(process.execPath, [await program], {
    env: {
      ...process.env,
      LOG_LEVEL: "NONE",
      OSTRASH_TERM_COLOR_MODE: "nocolor",
      OSTRASH_USER_CONFIG_HOME: join(folder, "config"),
    },
    stdio: ["pipe", "pipe", "inherit"],
  });

  // A port for each backend: browsers open only six connections to one, and this one stays busy.
  const path = `/${randomUUID()}`;
  const server = createServer((request, response) => {
    response.setHeader("Access-Control-Allow-Origin", "*");
    if (request.url !== path) {
      response.writeHead(404).end();
    } else if (request.method === "POST") {
      request.pipe(child.stdin, { end: false });
      request.on("end", () => response.writeHead(204).end());
    } else {
      response.writeHead(200, { "Content-Type": "text/plain; charset=utf-8" });
      child.stdout.pipe(response);
      response.on("close", stop);
    }
  });

  const stop = () => {
    child.stdin.end();
    child.kill();
  };
  const cleanUp = () => rmSync(folder, { recursive: true, force: true, maxRetries: 5 });
  process.once("exit", cleanUp);
  running.add(stop);
  child.stdin.on("error", () => {});
  child.on("close", () => {
    running.delete(stop);
    server.close();
    process.off("exit", cleanUp);
    cleanUp();
  });
  await new Promise<void>((resolve, reject) => {
    child.on("error", reject);
    server.listen(0, "127.0.0.1", resolve);
  });
  return { url: `http://127.0.0.1:${(server.address() as AddressInfo).port}${path}`, folder };
}
