import { createServer } from "vite";

/** Hands a TypeScript module of the checkout to `use`, which may work with it until it returns. */
export async function withModule(path, use) {
  const server = await createServer({
    configFile: false,
    logLevel: "silent",
    optimizeDeps: { noDiscovery: true },
    server: { middlewareMode: true, ws: false },
  });
  try {
    return await use(await server.ssrLoadModule(path));
  } finally {
    await server.close();
  }
}
