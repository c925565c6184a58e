import { createHash } from "node:crypto";
import {
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
  writeFileSync,
} from "node:fs";
import { dirname, join, relative, resolve } from "node:path";

export const root = resolve(import.meta.dirname, "..");

/**
 * What the build makes, in order. A target is made again only when a file it reads has changed or
 * a file it writes is gone.
 */
export const targets = [
  {
    name: "grammars",
    reads: ["page/parsing"],
    only: /\.(g4|g4part|mjs)$/,
    writes: [
      "page/parsing/ostra/generated/OstraKaloParser.ts",
      "page/parsing/sqlite/generated/SQLiteParser.ts",
    ],
    make: async () => (await import("../page/parsing/grammars.mjs")).generateAll(),
  },
  {
    name: "host",
    reads: ["src", "windowing", "protocol"],
    writes: [
      "windowing/generated/page-script.ts",
      "dist/host.mjs",
      "dist/page-bridge.js",
      "dist/file-viewer-bridge.js",
    ],
    make: async () => {
      await embedScript("windowing/page/index.ts", "windowing/generated/page-script.ts");
      await bundle({ host: "src/main.ts" }, "dist", "node");
      await bundleScript("src/page-bridge.ts", "dist/page-bridge.js");
      await bundleScript("src/file-viewer-bridge.ts", "dist/file-viewer-bridge.js");
    },
  },
  {
    name: "backend",
    reads: ["shell/lib/ostrash", "protocol"],
    writes: ["shell/lib/ostrash/dist/main.mjs"],
    make: () => bundle({ main: "shell/lib/ostrash/main.ts" }, "shell/lib/ostrash/dist", "node"),
  },
  {
    name: "page",
    reads: ["page", "protocol", "frontend/src", "vite.config.ts"],
    writes: ["frontend/build/index.html", "frontend/build/script-frame-workers.js"],
    make: async () => {
      const { build } = await import("vite");
      const { NODE_ENV } = process.env;
      const { output } = await build({
        configFile: join(root, "vite.config.ts"),
        logLevel: "warn",
      });
      // The build leaves "production" behind, which whatever is started next would inherit.
      if (NODE_ENV === undefined) delete process.env.NODE_ENV;
      else process.env.NODE_ENV = NODE_ENV;
      dropOldAssets(output.map(({ fileName }) => fileName));
      // A frame without origin can load no module.
      const frame = "page/main/workspaces/scripts/worker-frame.ts";
      await bundleScript(frame, "frontend/build/script-frame-workers.js");
    },
  },
];

/** Makes the named targets, or all, as far as they are out of date. */
export async function buildTargets(names = targets.map((target) => target.name)) {
  for (const target of targets.filter(({ name }) => names.includes(name))) {
    const stamp = join(root, ".cache", `${target.name}.stamp`);
    const fingerprint = fingerprintOf(target);
    const complete = target.writes.every((file) => existsSync(join(root, file)));
    if (complete && existsSync(stamp) && readFileSync(stamp, "utf8") === fingerprint) continue;
    const start = performance.now();
    await target.make();
    mkdirSync(dirname(stamp), { recursive: true });
    writeFileSync(stamp, fingerprint);
    console.error(`built ${target.name} in ${((performance.now() - start) / 1000).toFixed(1)} s`);
  }
}

/**
 * A window that is open still loads parts of the build it has started with. So the files of the former
 * build stay, and go with the next one.
 */
function dropOldAssets(built) {
  const folder = join(root, "frontend/build");
  const list = join(root, ".cache", "former-assets.json");
  const wasFormer = existsSync(list) ? JSON.parse(readFileSync(list, "utf8")) : [];
  const former = readdirSync(join(folder, "assets"))
    .map((name) => `assets/${name}`)
    .filter((file) => !built.includes(file));
  for (const file of former) if (wasFormer.includes(file)) rmSync(join(folder, file));
  mkdirSync(dirname(list), { recursive: true });
  writeFileSync(list, JSON.stringify(former.filter((file) => !wasFormer.includes(file))));
}

async function bundle(input, folder, platform) {
  const { build } = await import("rolldown");
  await build({
    cwd: root,
    input,
    platform,
    // Packages stay outside: native modules cannot be bundled, and the start is quick without them.
    external: /^(?![./]|[a-zA-Z]:)/,
    output: {
      dir: folder,
      format: "esm",
      entryFileNames: "[name].mjs",
      chunkFileNames: "[name]-[hash].mjs",
      sourcemap: true,
      cleanDir: true,
    },
    logLevel: "warn",
  });
}

/** A script that stands alone: the host puts its text into a page. */
async function bundleScript(input, file) {
  const { build } = await import("rolldown");
  await build({ cwd: root, input, platform: "browser", output: { file, format: "iife" } });
}

/** The same as a text in a module, for a host that brings its script along. */
async function embedScript(input, file) {
  const { build } = await import("rolldown");
  const output = { format: "iife", name: "shellPage" };
  const made = await build({ cwd: root, input, platform: "browser", output, write: false });
  const notice = `// Made from ${input} by scripts/targets.mjs.\n`;
  const script = `export const pageScript = ${JSON.stringify(made.output[0].code)};\n`;
  mkdirSync(dirname(join(root, file)), { recursive: true });
  writeFileSync(join(root, file), notice + script);
}

function fingerprintOf(target) {
  const hash = createHash("sha256").update(process.version);
  hash.update(readFileSync(join(root, "package-lock.json")));
  hash.update(readFileSync(import.meta.filename));
  for (const file of target.reads.flatMap((path) => filesBelow(join(root, path)))) {
    if (target.only && !target.only.test(file)) continue;
    hash.update(relative(root, file)).update("\0").update(readFileSync(file));
  }
  return hash.digest("hex");
}

const skipped = /^(node_modules|generated|dist|build|\..*)$|\.test\.tsx?$/;

function filesBelow(path) {
  if (!existsSync(path)) return [];
  if (!statSync(path).isDirectory()) return [path];
  return readdirSync(path)
    .filter((name) => !skipped.test(name))
    .sort()
    .flatMap((name) => filesBelow(join(path, name)));
}
