import { playwright } from "@vitest/browser-playwright";
import { defineConfig } from "vitest/config";
import { testBackend } from "./page/messaging/testing/test-backend.ts";
import { buildBackend } from "./shell/lib/ostrash/testing/build-backend.ts";
import { findChromium } from "./windowing/chromium.ts";

/** What takes a second can take a minute where several people's tests share a machine. */
const patience = process.env.CI ? 10 : 1;
const wait = 10_000 * patience;
const patient = {
  testTimeout: 30_000 * patience,
  hookTimeout: 30_000 * patience,
  expect: { poll: { timeout: wait } },
};
/** What happens to processes takes its time on any machine. */
const morePatient = {
  testTimeout: 300_000,
  hookTimeout: 300_000,
  expect: { poll: { timeout: 60_000 } },
};

/** Three kinds of tests: logic in Node, components in a real browser, the whole application. */
export default defineConfig({
  test: {
    // The browser's first page can wait long on a busy machine.
    browser: { connectTimeout: 300_000 },
    projects: [
      {
        test: {
          name: "logic",
          // One kind after the other: each takes the whole machine.
          sequence: { groupOrder: 0 },
          include: ["{protocol,windowing,src,page,shell,scripts}/**/*.test.ts"],
          // Node.js reads the editor's compiler in a second. Taken apart first, it costs twenty.
          server: { deps: { external: [/monaco-editor.*typescript\/lib\//] } },
          ...patient,
        },
      },
      {
        test: {
          // What depends on clocks, names and habits holds in other countries, too.
          name: "elsewhere",
          sequence: { groupOrder: 0 },
          include: [
            "page/**/{account-search,cell-values,date-text,relative-time}.test.ts",
            "shell/**/{functions,jobs,names,schedules,settings,time-zone}.test.ts",
          ],
          env: { TZ: "America/Sao_Paulo", LC_ALL: "de_DE.UTF-8" },
          ...patient,
        },
      },
      {
        plugins: [testBackend({ program: buildBackend })],
        test: {
          name: "page",
          sequence: { groupOrder: 1 },
          include: ["page/**/*.browser.test.tsx"],
          setupFiles: ["page/controls/testing/page-of-controls.ts"],
          ...patient,
          browser: {
            enabled: true,
            headless: true,
            screenshotFailures: false,
            provider: playwright({
              launchOptions: { executablePath: findChromium() },
              // A click that finds nothing would else use up the time of its whole test.
              actionTimeout: wait,
            }),
            instances: [{ browser: "chromium", viewport: { width: 1200, height: 800 } }],
          },
        },
        // Libraries met only while the tests run would be bundled then, and reload the page.
        optimizeDeps: {
          include: [
            "react",
            "react-dom",
            "react-dom/client",
            "react/jsx-runtime",
            "react/jsx-dev-runtime",
            "vitest-browser-react",
            "antlr4ng",
            "axe-core",
            "monaco-editor",
            "monaco-editor/platform/configuration/common/configuration",
            "monaco-editor/editor/standalone/browser/standaloneServices",
            "monaco-editor/languages/features/typescript/ts.worker",
            "tabulator-tables",
            "dompurify",
            "d3-array",
            "d3-axis",
            "d3-interpolate",
            "d3-scale",
            "d3-selection",
            "d3-shape",
          ],
        },
      },
      {
        test: {
          name: "application",
          sequence: { groupOrder: 2 },
          include: ["e2e/**/*.test.ts"],
          ...morePatient,
          // Each starts a client with a browser of its own.
          maxWorkers: 2,
        },
      },
    ],
  },
});
