import { defineConfig, type Plugin } from "vite";

/** The editor component names a TypeScript worker of its own, which never starts here: 7 MB. */
const withoutSpareWorker: Plugin = {
  name: "without-spare-worker",
  enforce: "pre",
  transform: (code, id) =>
    id.includes("features/typescript/workerManager")
      ? code.replace(/new Worker\(new URL\('ts\.worker\.js'.*?\{.*?\}\)/, "undefined")
      : undefined,
};

/** The page as the host serves it, from frontend/build. */
export default defineConfig({
  root: "page",
  publicDir: "public",
  plugins: [withoutSpareWorker],
  build: {
    outDir: "../frontend/build",
    // The build drops what no window can use any more.
    emptyOutDir: false,
    target: "chrome130",
    chunkSizeWarningLimit: 20000,
  },
  worker: { format: "es" },
  // What workers alone use, the development server would find late, and load the page anew.
  optimizeDeps: { include: ["antlr4ng", "monaco-editor/languages/features/typescript/ts.worker"] },
});
