import { existsSync, mkdirSync, readdirSync, readFileSync, rmSync, statSync } from "node:fs";
import { basename, join } from "node:path";
import { userFile, writeWhole } from "../files";
import { sharedPath } from "../user-path";
import { type Files, unzip, zip } from "./zip";

export const projectFile = "project.json";

/** In bytes, packed and unpacked. */
const largestProject = 50 << 20;

/** A project is a folder or a ZIP file, and lies on this machine or behind an address. */
export async function readProject(source: string): Promise<Files> {
  const github = /^github\/([\w.-]+)\/([\w.-]+)(?:\|([\w./-]+))?$/i.exec(source);
  if (github) {
    const [, user, repository, branch] = github;
    const archive = branch ? `refs/heads/${branch}` : "HEAD";
    const url = `https://github.com/${user}/${repository}/archive/${archive}.zip`;
    return inFrontFolder(unzip(await download(url), largestProject));
  }
  if (/^[a-z][a-z\d+.-]+:\/\//i.test(source)) {
    return inFrontFolder(unzip(await download(source), largestProject));
  }
  const path = sharedPath(source);
  const found = statSync(path, { throwIfNoEntry: false });
  if (!found) throw new Error(`There is no file or folder "${path}".`);
  if (found.isDirectory()) {
    const names = readdirSync(path).filter((name) => name.endsWith(".json"));
    return new Map(names.map((name) => [name, readFileSync(join(path, name))]));
  }
  if (found.size > largestProject) throw new Error(tooLarge);
  return inFrontFolder(unzip(readFileSync(path), largestProject));
}

const tooLarge = "The REST project is larger than 50 MB.";

/** Archives of repositories hold everything in one folder more. */
function inFrontFolder(files: Files): Files {
  const place = [...files.keys()].find((name) => basename(name) === projectFile) ?? "";
  const folder = place.slice(0, -projectFile.length);
  const inside = [...files].filter(([name]) => name.startsWith(folder));
  return new Map(inside.map(([name, content]) => [name.slice(folder.length), content]));
}

async function download(source: string): Promise<Buffer> {
  checkAddress(source);
  const response = await fetch(source, { signal: AbortSignal.timeout(60_000) }).catch((error) => {
    throw new Error(`${source} cannot be reached: ${(error.cause ?? error).message}`);
  });
  // It may have led on to another one.
  checkAddress(response.url);
  if (!response.ok) throw new Error(`${source} answers ${response.status}.`);
  const parts: Uint8Array[] = [];
  let size = 0;
  for await (const part of response.body ?? []) {
    size += part.length;
    if (size > largestProject) throw new Error(tooLarge);
    parts.push(part);
  }
  return Buffer.concat(parts);
}

function checkAddress(url: string): void {
  if (/^https:/i.test(url)) return;
  throw new Error("REST projects are loaded from addresses with https:// alone.");
}

export interface Destination {
  path: string;
  isZip: boolean;
  mayReplace: boolean;
}

export function writeProject(files: Files, { isZip, mayReplace, path }: Destination): void {
  const target = isZip ? path : join(path, projectFile);
  if (existsSync(target) && !mayReplace) throw new Error(`"${path}" exists already.`);
  if (isZip) {
    writeWhole(path, zip(files), userFile);
    return;
  }
  mkdirSync(path, { recursive: true });
  if (existsSync(target)) removeFormer(path);
  else if (readdirSync(path).length > 0) {
    throw new Error(`The folder "${path}" holds other things than a REST project.`);
  }
  for (const [name, content] of files) writeWhole(join(path, name), content, userFile);
}

/** Files of services that are no longer part of it. */
function removeFormer(folder: string): void {
  for (const name of readdirSync(folder)) {
    if (/^service-\d+\.json$/.test(name)) rmSync(join(folder, name));
  }
}
