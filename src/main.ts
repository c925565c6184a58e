import { readFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { createShell } from "../windowing";
import {
  type AdminPage,
  appName,
  type HostConfiguration,
  readAdminPages,
  resolveDesktopIconPath,
  settleConfiguration,
} from "./configuration";
import { DesktopHost } from "./desktop-host";
import { appendDesktopLog, describeError, errorMessage, openDesktopLog } from "./desktop-log";
import { createPrivateFiles } from "./private-files";
import { handleVersionCommand } from "./version-command";

const hostFolder = import.meta.dirname;
const argv = [process.execPath, ...process.argv.slice(2)];
const manifest = JSON.parse(readFileSync(join(dirname(hostFolder), "package.json"), "utf8"));
if (handleVersionCommand(argv, manifest)) process.exit(0);

const privateFiles = createPrivateFiles();
const configuration = settleConfiguration(argv, process.env, hostFolder);
const { appFolder, userDataFolder, shellUserConfigFolder, logFile } = configuration;
const adminPages = adminPagesOf(configuration);

// The lock of the single instance lies in the user-data folder, so that comes first.
orExit(`The user-data folder ${userDataFolder} cannot be used`, () =>
  privateFiles.ensurePrivateDirectory(userDataFolder),
);
const shell = createShell({
  name: appName,
  icon: resolveDesktopIconPath(appFolder, process.platform),
});
if (!(await shell.claimInstance(userDataFolder))) process.exit(0);

openDesktopLog(logFile, privateFiles.privateFileMode);
process.on("uncaughtException", (error) => {
  appendDesktopLog(`escaped exception: ${describeError(error)}`);
});
process.on("unhandledRejection", (reason) => {
  appendDesktopLog(`unhandled rejection: ${describeError(reason)}`);
});
appendDesktopLog(
  `startup packaged=${configuration.packaged} ` +
    `shellRuntime=${configuration.shellRuntimeFolder ?? ""} ` +
    `pageBuild=${configuration.pageBuildFolder}`,
);
orExit(`The folder ${shellUserConfigFolder} cannot be used`, () =>
  privateFiles.ensurePrivateDirectory(shellUserConfigFolder),
);
if (isWithoutDisplay()) {
  process.stderr.write(
    "No display: running hidden. To see the window, start from a desktop session, over " +
      '"ssh -X", or set DISPLAY.\n',
  );
}
// The browser and the backend end with this process.
for (const signal of ["SIGINT", "SIGTERM", "SIGHUP"]) process.on(signal, () => shell.exit(0));

const bridgeOf = (name: string) => readFileSync(join(hostFolder, `${name}.js`), "utf8");
const host = new DesktopHost({
  shell,
  configuration,
  adminPages,
  privateFiles,
  bridges: { page: bridgeOf("page-bridge"), fileViewer: bridgeOf("file-viewer-bridge") },
});
try {
  await host.start();
} catch (error) {
  appendDesktopLog(`start failed: ${describeError(error)}`);
  process.stderr.write(`${errorMessage(error)}\n`);
  shell.exit(1);
}

/** Does what the start cannot go on without. */
function orExit(failure: string, work: () => void) {
  try {
    work();
  } catch (error) {
    process.stderr.write(`${failure}: ${errorMessage(error)}\n`);
    process.exit(1);
  }
}

/** Without the table the Database menu is short, but all else works. */
function adminPagesOf({ adminPagesFile }: HostConfiguration): AdminPage[] {
  try {
    return readAdminPages(adminPagesFile);
  } catch (error) {
    process.stderr.write(`${adminPagesFile} cannot be used: ${errorMessage(error)}\n`);
    return [];
  }
}

function isWithoutDisplay() {
  const { DISPLAY, WAYLAND_DISPLAY } = process.env;
  return (
    process.platform === "linux" && !configuration.hideMainWindow && !DISPLAY && !WAYLAND_DISPLAY
  );
}
