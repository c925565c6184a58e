import { readFileSync, statSync } from "node:fs";
import { homedir } from "node:os";
import { isAbsolute, join, normalize, relative, sep } from "node:path";
import { isInside, realPlace } from "./files";
import { clientFolder, configurationFolder } from "./store/store";

/** A path as the user typed it. Others would depend on the folder that the client was started in. */
export function userPath(text: string): string {
  const path = withHome(text);
  if (isAbsolute(path)) return normalize(path);
  throw new Error(`"${text}" is no full path: begin with "/" or "~/".`);
}

/** Reads "~" as the user's own folder, as a shell does. */
export function withHome(text: string): string {
  return /^~(?=$|[/\\])/.test(text) ? join(homedir(), text.slice(1)) : text;
}

/** The same, for a file or folder whose content goes elsewhere. The client's own ones stay where they are. */
export function sharedPath(text: string): string {
  const path = userPath(text);
  if (isOwnPlace(path)) throw new Error(`"${path}" belongs to the client itself.`);
  return path;
}

const ownNames = /^(credentials\.key|ostrash\.|engines$|plugin_data$|backup-homes\.)/;

/** Whether a path leads to the client's passwords, settings, servers or pages. */
export function isOwnPlace(path: string): boolean {
  const place = realPlace(path);
  const [name] = relative(realPlace(configurationFolder()), place).split(sep);
  if (name === "..") return isInside(place, realPlace(clientFolder()));
  return name === "" || ownNames.test(name);
}

/** The file at such a path. */
export function readNamed(text: string): Buffer {
  const path = sharedPath(text);
  if (statSync(path, { throwIfNoEntry: false })?.isFile()) return readFileSync(path);
  throw new Error(`There is no file "${path}".`);
}
