/** What the editor component's TypeScript worker exports without declaring it. */
declare module "monaco-editor/languages/features/typescript/ts.worker" {
  export class TypeScriptWorker {
    constructor(context: unknown, data: unknown);
  }
  export function initialize(create: (context: unknown, data: unknown) => object): void;
  // biome-ignore lint/suspicious/noExplicitAny: the whole compiler
  export const ts: any;
}
