import { readFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { createShell } from "../windowing";
import {
  type AdminPage,
  appName,
  readAdminPages,
  resolveDesktopIconPath,
  settleConfiguration,
} from "./configuration";
import { DesktopHost } from "./desktop-host";
import { appendDesktopLog, describeError, errorMessage, openDesktopLog } from "./desktop-log";
import { missingDisplay } from "./display";
import { reportMacSignature } from "./mac-bundle";
import { createPrivateFiles } from "./private-files";
import { showStartFailure } from "./start-failure";
import { handleVersionCommand } from "./version-command";

const hostFolder = import.meta.dirname;
const argv = [process.execPath, ...process.argv.slice(2)];
const manifest = JSON.parse(readFileSync(join(dirname(hostFolder), "package.json"), "utf8"));
if (handleVersionCommand(argv, manifest)) process.exit(0);

process.on("uncaughtException", (error) => {
  appendDesktopLog(`escaped exception: ${describeError(error)}`);
});
process.on("unhandledRejection", (reason) => {
  appendDesktopLog(`unhandled rejection: ${describeError(reason)}`);
});

let hasWindows = false;
try {
  await start();
} catch (error) {
  appendDesktopLog(`start failed: ${describeError(error)}`);
  process.stderr.write(`${errorMessage(error)}\n`);
  if (hasWindows) await showStartFailure(appName, errorMessage(error));
  else process.exit(1);
}

async function start() {
  const privateFiles = createPrivateFiles();
  const configuration = settleConfiguration(argv, process.env, hostFolder);
  const { appFolder, packaged, userDataFolder, shellUserConfigFolder } = configuration;
  const adminPages = adminPagesOf(configuration.adminPagesFile);
  hasWindows = !configuration.hideMainWindow;

  const ensureFolder = (folder: string) => {
    try {
      privateFiles.ensurePrivateDirectory(folder);
    } catch (error) {
      throw new Error(`The user-data folder ${folder} cannot be used: ${errorMessage(error)}`);
    }
  };
  // The lock of the single instance lies in the user-data folder, so that comes first.
  ensureFolder(userDataFolder);
  const icon = resolveDesktopIconPath(appFolder, process.platform);
  const shell = createShell({ name: appName, icon });
  if (!(await shell.claimInstance(userDataFolder))) {
    process.stderr.write(`${appName} is already running.\n`);
    process.exit(0);
  }

  openDesktopLog(configuration.logFile, privateFiles.privateFileMode);
  if (packaged) reportMacSignature(process.platform, process.execPath);
  appendDesktopLog(
    `startup packaged=${packaged} shellRuntime=${configuration.shellRuntimeFolder ?? ""} ` +
      `pageBuild=${configuration.pageBuildFolder}`,
  );
  ensureFolder(shellUserConfigFolder);

  if (!configuration.hideMainWindow) {
    const missing = await missingDisplay(process.env);
    if (missing) {
      configuration.hideMainWindow = true;
      const advice = 'To see the window, start from a desktop session or over "ssh -X".';
      process.stderr.write(`${missing}: running hidden. ${advice}\n`);
    }
  }

  const bridgeOf = (name: string) => readFileSync(join(hostFolder, `${name}.js`), "utf8");
  const bridges = { page: bridgeOf("page-bridge"), fileViewer: bridgeOf("file-viewer-bridge") };
  const host = new DesktopHost({ shell, configuration, adminPages, privateFiles, bridges });
  // Browser and backend end with this process in any case.
  for (const signal of ["SIGINT", "SIGTERM", "SIGHUP"]) process.on(signal, () => host.quit());
  await host.start();
}

/** Without the table the Database menu is short, but all else works. */
function adminPagesOf(file: string): AdminPage[] {
  try {
    return readAdminPages(file);
  } catch (error) {
    process.stderr.write(`${file} cannot be used: ${errorMessage(error)}\n`);
    return [];
  }
}
