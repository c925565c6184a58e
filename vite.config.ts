import { defineConfig } from "vite";

/** The page as the host serves it, from frontend/build. */
export default defineConfig({
  root: "page",
  publicDir: "public",
  build: {
    outDir: "../frontend/build",
    // The build drops what no window can use any more.
    emptyOutDir: false,
    target: "chrome130",
    chunkSizeWarningLimit: 20000,
  },
  worker: { format: "es" },
});
