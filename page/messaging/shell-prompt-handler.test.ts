import { beforeEach, expect, it } from "vitest";
import { type DialogRequest, DialogResponseClosure, sleep } from "../base";
import { requisitions } from "./requisition-hub";
import { ShellInteractiveInterface } from "./shell-interactive-interface";
import { type ShellPrompt, ShellPromptHandler } from "./shell-prompt-handler";
import { ScriptedBackend } from "./testing/scripted-backend";

const { Accept, Decline, Alternative, Cancel } = DialogResponseClosure;

let backend: ScriptedBackend;
let shown: DialogRequest | undefined;

/** As the dialog host does, refuses a dialog while another one is open. */
function showDialog(request: DialogRequest): boolean {
  if (shown) return false;
  shown = request;
  return true;
}

function close(closure: DialogResponseClosure, input?: string): void {
  const { id, type, data } = shown!;
  shown = undefined;
  void requisitions.execute("dialogResponse", { id, type, closure, values: { input }, data });
}

beforeEach(async () => {
  backend = await ScriptedBackend.connect();
  shown = undefined;
  requisitions.unregister();
  requisitions.register("dialogResponse", ShellPromptHandler.handleDialogResponse);
  requisitions.register("showDialog", showDialog);
});

/** Lets the backend ask during a request that stays open. */
function ask(prompt: ShellPrompt): void {
  const request = { requestType: "vesk.get.regions" } as const;
  new ShellInteractiveInterface().sendInteractiveRequest(request).catch(() => {});
  backend.reply("PENDING", { result: prompt });
}

it.each([
  [{ type: "confirm", prompt: "Go?", no: "&No" }, Accept, undefined, "OK", "Yes"],
  [{ type: "confirm", prompt: "Go?", no: "&No" }, Decline, undefined, "OK", "&No"],
  [{ type: "confirm", prompt: "Go?" }, Alternative, undefined, "CANCEL", ""],
  [{ type: "confirm", prompt: "Go?" }, Cancel, undefined, "CANCEL", ""],
  [{ type: "select", prompt: "Which?", options: ["a", "b"] }, Accept, "b", "OK", "b"],
  [{ prompt: "Name?" }, Accept, "", "OK", ""],
  [{ prompt: "Name?" }, Decline, "ann", "CANCEL", ""],
])("answers %j closed with %i", async (prompt, closure, input, type, reply) => {
  ask(prompt);
  const asking = backend.lastRequest.request_id;
  await expect.poll(() => shown).toBeDefined();
  close(closure, input);
  await expect.poll(() => backend.requests).toHaveLength(2);
  expect(backend.lastRequest).toEqual({ request_id: asking, request: "prompt_reply", type, reply });
});

it("shows a second question when the first is answered", async () => {
  ask({ prompt: "First?" });
  ask({ prompt: "Second?" });
  await expect.poll(() => shown?.values?.prompt).toBe("First?");
  await sleep(0);
  close(Accept, "1");
  await expect.poll(() => shown?.values?.prompt).toBe("Second?");
});

it.each([
  ["Please provide the password for 'ann@db:3306': ", "ann@db:3306", "ann"],
  ["Password for ssh://bob@tunnel:22: ", "ssh://bob@tunnel:22", "bob"],
  ["Password: ", "", ""],
])("reads from %j for whom the password is", (prompt, service, user) => {
  const request = ShellPromptHandler.splitAndBuildPasswdRequest({ prompt }, "r", {});
  expect([request.service, request.user]).toEqual([service, user]);
});
