import { expect, it } from "vitest";
import { codeWithoutSecrets } from "../../messaging/secrets";
import { signIn } from "../connections/testing/sign-in";
import { CommunicationDebuggerEnvironment } from "./script-environment";
import { runScript } from "./script-runs";
import { transcriptOf } from "./transcript";

it("lets scripts ask the backend, and compares what it answers", async () => {
  await signIn();
  const printed: string[] = [];
  const scripts = new Map([
    [
      "info",
      `ws.tokens.request = {
        request_id: ws.generateRequestId(),
        request: "execute",
        command: "gui.core.get_backend_information",
        args: {},
      };`,
    ],
    ["broken", "missing();"],
  ]);
  const environment = new CommunicationDebuggerEnvironment(scripts, (text) => printed.push(text));
  const reply = (platform: string) =>
    `await ws.execute("info");
     const { result } = await ws.send(ws.tokens.request);
     ws.validateResponse(result.platform, ${platform});`;

  await runScript(reply("ws.matchRegexp(/LIN|darwin/i)"), environment);
  await runScript(reply('"none"'), environment);
  expect(printed).toEqual([
    "/* Validation successful. */",
    '/* WARNING: values differ.\nActual:\n"linux"\nExpected:\n"none"\n*/',
  ]);
  await runScript(
    "await ws.sendAndValidate({ ...ws.tokens.request, command: 'none' }, [1])",
    environment,
  );
  expect(printed.at(-1)).toBe("/* WARNING: At least one validation failed. */");
  await expect(runScript('await ws.execute("broken")', environment)).rejects.toThrow(
    /missing.*\(broken\)/,
  );
});

it("prints what was sent without its secrets", () => {
  const request = { command: "login", args: { password: "geheim", user: "ann" } };
  const { text } = transcriptOf({ request });
  expect(text).toContain("ann");
  expect(text).not.toContain("geheim");
  const code = `ws.send({ args: { user: "ann", password: "it's \\"geheim" }, 'password': 'geheim' })`;
  expect(codeWithoutSecrets(code)).toBe(
    `ws.send({ args: { user: "ann", password: "********" }, 'password': '********' })`,
  );
});
