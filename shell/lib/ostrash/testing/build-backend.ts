import { createHash } from "node:crypto";
import { existsSync, mkdirSync, renameSync, rmSync, symlinkSync, writeFileSync } from "node:fs";
import { join, resolve } from "node:path";
import { rolldown } from "rolldown";

const root = resolve(import.meta.dirname, "../../../..");

let program: Promise<string> | undefined;

/**
 * Builds the backend from its sources and returns the program's file. Every state of the sources
 * gets a folder of its own, so tests can run beside each other and beside a new build.
 */
export function buildBackend(): Promise<string> {
  program ??= build();
  return program;
}

async function build(): Promise<string> {
  const bundle = await rolldown({
    cwd: root,
    input: { main: join(import.meta.dirname, "../main.ts") },
    platform: "node",
    external: /^(?![./]|[a-zA-Z]:)/,
    logLevel: "warn",
  });
  const { output } = await bundle.generate({ format: "esm", entryFileNames: "[name].mjs" });
  const hash = createHash("sha256");
  const files = output.map((file) => ({
    name: file.fileName,
    content: file.type === "chunk" ? file.code : file.source,
  }));
  for (const { name, content } of files) hash.update(name).update(content);
  const place = join(root, ".cache", "backend");
  const folder = join(place, hash.digest("hex").slice(0, 16));
  if (!existsSync(folder)) {
    const unfinished = `${folder}.${process.pid}`;
    mkdirSync(unfinished, { recursive: true });
    for (const { name, content } of files) writeFileSync(join(unfinished, name), content);
    // The program reads them from beside its folder, as it does where it is installed.
    const plugins = join(place, "plugins");
    if (!existsSync(plugins)) linkOnce(join(import.meta.dirname, "../plugins"), plugins);
    try {
      renameSync(unfinished, folder);
    } catch {
      // Another test was quicker.
      rmSync(unfinished, { recursive: true });
    }
  }
  return join(folder, "main.mjs");
}

function linkOnce(target: string, path: string): void {
  try {
    symlinkSync(target, path, "junction");
  } catch (error) {
    // Another test was quicker.
    if ((error as NodeJS.ErrnoException).code !== "EEXIST") throw error;
  }
}
