import { beforeEach, expect, it } from "vitest";
import { ResponseError, SpecialRequest, setUi, sleep, ui } from "../base";
import { type BackendRequest, MessageScheduler } from "./message-scheduler";
import { requisitions } from "./requisition-hub";
import { withoutSecrets } from "./secrets";
import { ScriptedBackend } from "./testing/scripted-backend";

const scheduler = MessageScheduler.get;
let backend: ScriptedBackend;

beforeEach(async () => {
  requisitions.unregister();
  backend = await ScriptedBackend.connect();
});

const single = "gui.core.get_log_level";
const list = "gui.db.execute";
const data = (result: unknown) => ["PENDING", { result }] as const;
const end = ["OK", { result: "end" }] as const;
const final = ["OK", { done: true }] as const;

it.each([
  [single, [end, final], "end"],
  [single, [data(1), data(2), final], 1],
  [single, [final], []],
  [single, [data(1), ["CANCELLED", {}]], []],
  [list, [["PENDING", { msg: "Execution started..." }], data(1), data(2), final], [1, 2]],
  [list, [data(1), end], [1, "end"]],
] as const)(
  "%s resolves by the kinds of its replies (%#)",
  async (requestType, replies, expected) => {
    const outcome = scheduler.sendRequest({ requestType });
    for (const [type, fields] of replies) backend.reply(type, fields);
    const settled = await outcome;
    const results = Array.isArray(settled) ? settled.map(({ result }) => result) : settled.result;
    expect(results).toEqual(expected);
  },
);

it("rejects with the backend's error, and with its number", async () => {
  const outcome = scheduler.sendRequest({ requestType: single });
  const { request_id } = backend.lastRequest;
  backend.line(
    `{"request_id":"${request_id}","request_state":{"type":"ERROR","msg":"no table","code":1146}}`,
  );
  const error = await outcome.catch((reason) => reason);
  expect(error).toBeInstanceOf(ResponseError);
  expect([error.message, error.info.requestState.code]).toEqual(["no table", 1146]);
});

it.each([
  ["throws", () => Promise.reject(new Error("of the callback"))],
  ["never settles", () => new Promise<boolean>(() => {})],
])("hands on the backend's error although a callback %s", async (_, onData) => {
  const outcome = scheduler.sendRequest({ requestType: list, onData });
  backend.reply("PENDING", { result: 1 });
  backend.reply("ERROR", { msg: "no table" });
  await expect(outcome).rejects.toThrow("no table");
});

it("ends a cancelled request although a callback never settles", async () => {
  const onData = () => new Promise<boolean>(() => {});
  const outcome = scheduler.sendRequest({ requestType: list, onData });
  backend.reply("PENDING", { result: 1 });
  backend.reply("CANCELLED");
  expect(await outcome).toEqual([]);
});

it("rejects a request whose reply it cannot read", async () => {
  setUi({ ...ui, showErrorMessage: async () => {} });
  const outcome = scheduler.sendRequest({ requestType: list });
  const other = scheduler.sendRequest({ requestType: single, requestId: "other" });
  backend.reply("OK", { done: true });
  backend.line(`{"request_id":"${backend.requests[0].request_id}","result":"\\ud83d"}`);
  await expect(outcome).rejects.toThrow("Invalid unicode surrogate pair");
  expect(await other).toEqual([]);
});

it("waits for slow callbacks, and keeps what they have not dealt with in order", async () => {
  const onData: BackendRequest["onData"] = async ({ result }) => {
    await sleep(result === 1 ? 30 : 0);
    return result === 2;
  };
  const outcome = scheduler.sendRequest({ requestType: list, onData });
  for (const result of [1, 2, 3]) backend.reply("PENDING", { result });
  backend.reply("OK", { done: true });
  expect(await outcome).toMatchObject([{ result: 1 }, { result: 3 }]);
});

it("changes the case of keys, but not below the exempt ones", async () => {
  const outcome = scheduler.sendRequest({
    requestType: single,
    requestId: "r1",
    parameters: {
      args: { dbConnectionId: 3, extraOptions: { myKey: 1, a_b: 2 }, list: [{ aB: 1 }] },
    },
    caseConversionIgnores: ["extraOptions", "extra_options"],
  });
  expect(backend.lastRequest).toEqual({
    request_id: "r1",
    request: "execute",
    command: single,
    args: { db_connection_id: 3, extra_options: { myKey: 1, a_b: 2 }, list: [{ a_b: 1 }] },
  });
  backend.reply("OK", {
    result: { module_session_id: "m", extra_options: { a_b: 5 } },
  });
  expect(await outcome).toMatchObject({
    result: { moduleSessionId: "m", extraOptions: { a_b: 5 } },
  });
});

it("rejects what is pending when the connection closes", async () => {
  const outcome = scheduler.sendRequest({ requestType: single });
  const states: boolean[] = [];
  requisitions.register("socketStateChanged", (open) => states.push(open) > 0);
  backend.end();
  await expect(outcome).rejects.toThrow(ResponseError);
  await expect(scheduler.sendRequest({ requestType: single })).rejects.toThrow(ResponseError);
  expect([states, scheduler.isConnected]).toEqual([[false], false]);
});

it("announces the session after the opening, even when its line comes earlier", async () => {
  const events: string[] = [];
  requisitions.register("socketStateChanged", (open) => events.push(`open ${open}`) > 0);
  requisitions.register(
    "webSessionStarted",
    ({ sessionUuid }) => events.push(`${sessionUuid}`) > 0,
  );
  const line = (id: string) =>
    `{"request_state":{"type":"OK","msg":""},"session_uuid":"${id}","local_user_mode":true}`;

  const other = new ScriptedBackend([line("first")]);
  other.connect = async () => {
    other.line(line("second"));
    return [line("first")];
  };
  scheduler.disconnect();
  await expect.poll(() => events).toEqual(["open false"]);
  Object.assign(window, { backendBridge: other });
  await scheduler.connect();
  expect(events).toEqual(["open false", "open true", "first", "second"]);
});

it("masks secrets in the trace alone", async () => {
  const seen: unknown[] = [];
  requisitions.register("debugger", (record) => {
    const [message] = Object.values(record) as object[];
    return seen.push(withoutSecrets(message)) > 0;
  });
  scheduler.traceEnabled = true;
  const parameters = {
    username: "ann",
    password: "geheim",
    url: "ostra://ann:geheim@host",
    sql: "alter user ann identified by 'x\\'geheim'; set password for 'ann' = 'geheim'; alter rest auth app a app secret 'geheim'",
  };
  const login = { requestType: SpecialRequest.UserAuthenticate, parameters };
  void scheduler.sendRequest(login, false).catch(() => {});
  const answer = { requestId: "r", type: "OK", reply: "geheim" };
  const reply = { requestType: SpecialRequest.PromptReply, parameters: answer };
  void scheduler.sendRequest(reply, false);
  scheduler.traceEnabled = false;
  const columns = [{ name: "user" }, { name: "generated password" }];
  seen.push(withoutSecrets({ result: { columns, rows: [["tom", "geheim"]] } }));
  expect(JSON.stringify(seen)).toContain("tom");
  expect(JSON.stringify(seen)).toContain("ann");
  expect(JSON.stringify(seen)).not.toContain("geheim");
  expect(backend.requests).toMatchObject([
    { password: "geheim" },
    { request_id: "r", reply: "geheim" },
  ]);
});

it("tells the user why there is no connection, and nothing else", async () => {
  const messages: string[] = [];
  const states: boolean[] = [];
  requisitions.register("socketStateChanged", (open) => states.push(open) > 0);
  setUi({ ...ui, showErrorMessage: async (text) => messages.push(text) });
  const other = new ScriptedBackend();
  other.connect = async () => {
    other.end();
    throw new Error("ostrash is missing");
  };
  scheduler.disconnect();
  await expect.poll(() => states.splice(0)).toEqual([false]);
  Object.assign(window, { backendBridge: other });
  await expect(scheduler.connect()).rejects.toThrow("ostrash is missing");
  expect(states).toEqual([]);
  backend = await ScriptedBackend.connect();
  backend.line("{]");
  expect(messages).toEqual([
    "Could not establish a connection to the Davenloft backend: ostrash is missing",
    "Could not parse JSON response from Ostra Shell (Expected a string key.).",
  ]);
});
