/*
 * Settles configurations from a folder, arguments and an environment that are all passed in, and
 * compares the resulting paths, flags and page addresses. Only the packaged layout exists on disk,
 * in a temporary folder that is removed at the end.
 */
import { mkdirSync, mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join, resolve } from "node:path";
import { afterAll, expect, it } from "vitest";
import { buildRendererUrl, pageEntries, settleConfiguration } from "./configuration";

const root = mkdtempSync(join(tmpdir(), "host-layout-"));
afterAll(() => rmSync(root, { recursive: true }));
const packagedApp = join(root, "packaged");
mkdirSync(join(packagedApp, "frontend", "build"), { recursive: true });
mkdirSync(join(packagedApp, "shell", "bin"), { recursive: true });

const settle = (folder: string, args: string[] = [], environment = {}) =>
  settleConfiguration(["host", ...args], environment, folder);

it("finds page and backend in the app folder, or two folders above in development", () => {
  expect(settle(join(packagedApp, "src"))).toMatchObject({
    packaged: true,
    pageBuildFolder: join(packagedApp, "frontend", "build"),
    shellRuntimeFolder: join(packagedApp, "shell"),
  });
  // Nothing named "work" has been created: these paths follow from the position of the source
  // folder alone, and no runtime folder is assumed.
  expect(settle(join(root, "work", "desktop", "src"))).toMatchObject({
    packaged: false,
    pageBuildFolder: join(root, "work", "frontend", "build"),
    adminPagesFile: join(root, "work", "frontend", "src", "data-models", "admin-pages.json"),
    shellRuntimeFolder: undefined,
  });
});

// Both sources also beat the "shell" folder of the packaged app. A relative option is resolved
// against the working directory.
it.each([
  [["--ostrash-runtime-dir=opt"], { DESKTOP_OSTRASH_RUNTIME_DIR: "/env" }, resolve("opt")],
  [[], { DESKTOP_OSTRASH_RUNTIME_DIR: "/env" }, "/env"],
])("takes the runtime folder of %j before %j", (args, environment, folder) => {
  expect(settle(join(packagedApp, "src"), args, environment).shellRuntimeFolder).toBe(folder);
});

// The option counts only without a value or as "true", the variable only as "1". Either is enough,
// so an option of "false" does not cancel the variable.
it.each([
  [[], {}, false],
  [["--desktop-e2e-background"], {}, true],
  [["--desktop-e2e-background=1"], {}, false],
  [["--desktop-e2e-background=false"], { DESKTOP_E2E_BACKGROUND: "1" }, true],
  [[], { DESKTOP_E2E_BACKGROUND: "yes" }, false],
])("hides the main window with %j and %j: %s", (args, environment, hidden) => {
  expect(settle(packagedApp, args, environment).hideMainWindow).toBe(hidden);
});

it("resolves the pages against the development address, where the environment wins", () => {
  const development = settle(packagedApp, ["--renderer-url=http://a:1"], {
    DESKTOP_RENDERER_URL: "http://localhost:5173/deep/page",
  });
  // Entries start at the root of the address, so "/deep/page" disappears.
  expect(Object.values(pageEntries).map((path) => buildRendererUrl(development, path))).toEqual([
    "http://localhost:5173/",
    "http://localhost:5173/index.html?view=fileViewer",
    "http://localhost:5173/index.html?subApp=migration",
  ]);
  // Without a development address, the pages come from the app's own scheme.
  expect(buildRendererUrl({}, pageEntries.migration)).toBe(
    "app://renderer/index.html?subApp=migration",
  );
});
