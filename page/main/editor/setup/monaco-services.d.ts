/** Where the code editor component keeps what all editors share. Its inner parts have no types of their own. */
declare module "monaco-editor/editor/standalone/browser/standaloneServices" {
  export const StandaloneServices: {
    initialize(services: Record<string, object>): void;
    get<Service>(name: { type: Service }): Service;
  };
}

declare module "monaco-editor/platform/configuration/common/configuration" {
  export const IConfigurationService: {
    type: { updateValue(key: string, value: unknown): unknown };
  };
}
