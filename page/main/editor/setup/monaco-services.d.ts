/** Where the code editor component keeps what all editors share; it has no types of its own. */
declare module "monaco-editor/editor/standalone/browser/standaloneServices" {
  export const StandaloneServices: { initialize(services: Record<string, object>): void };
}
