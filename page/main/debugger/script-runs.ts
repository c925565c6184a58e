import { evaluateExpression } from "../../base";

/** Runs a developer's text as the body of a function that knows the environment as `ws`. */
export async function runScript(code: string, environment: object): Promise<void> {
  const script = (await evaluateExpression(`async (ws) => {\n${code}\n}`)) as (
    environment: object,
  ) => Promise<void>;
  await script(environment);
}

/** The scripts that a text runs, by path, in their order. */
export function referencedScripts(code: string): string[] {
  return Array.from(code.matchAll(/\bws\.execute\("(.*)"\)/g), ([, path]) => path);
}
