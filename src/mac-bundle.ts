import { spawnSync } from "node:child_process";
import { appendDesktopLog } from "./desktop-log";

/** The application bundle that an executable lies in. */
export function getMacAppBundlePath(executable: string) {
  const inside = executable.indexOf("/Contents/MacOS/");
  const bundle = executable.slice(0, Math.max(inside, 0));
  return bundle.endsWith(".app") ? bundle : undefined;
}

export function hasValidMacCodeSignature(bundle: string) {
  const args = ["--verify", "--deep", "--strict", bundle];
  return spawnSync("/usr/bin/codesign", args, { stdio: "ignore" }).status === 0;
}

/**
 * Notes a bundle whose signature is broken. The browser is a program of its own with a signature of
 * its own, so it keeps its sandbox either way.
 */
export function reportMacSignature(platform: string, executable: string) {
  const bundle = platform === "darwin" ? getMacAppBundlePath(executable) : undefined;
  if (bundle && !hasValidMacCodeSignature(bundle)) {
    appendDesktopLog(`the code signature of ${bundle} is not valid`);
  }
}
