import { ScriptingApi } from "../../../../app/scripting/scripting-api";
import type { IGraphOptions } from "../../../results/graphs/graph-options";
import { PieGraphLayout, pieGraph } from "./pie-graph";
import type { Run } from "./run";
import { sendableGraph } from "./sendable-graph";
import { shownText } from "./shown-text";

type AnswerHandler = (result: unknown) => void;

/** What a script finds in scope beside the names of every worker. */
export function scriptingNames(run: Run): Record<string, unknown> {
  const { RunSql, RunSqlIterative } = ScriptingApi;
  const setGlobal = (name: string, value: unknown) =>
    run.send(ScriptingApi.SetGlobalObjectProperty, { name, value });
  return {
    print: (value: unknown) => run.send(ScriptingApi.Print, { value: shownText(value) }),
    runSql: (code: string, params?: unknown[]) =>
      new Promise((resolve, reject) => {
        run.request(RunSql, code, params, resolve, reject);
      }),
    runSqlWithCallback: (code: string, onAnswer?: AnswerHandler, params?: unknown[]) =>
      run.request(RunSql, code, params, onAnswer),
    runSqlIterative: (code: string, onAnswer?: AnswerHandler, params?: unknown[]) =>
      run.request(RunSqlIterative, code, params, onAnswer),
    Graph: {
      render: (options: IGraphOptions) =>
        run.send(ScriptingApi.Graph, { options: sendableGraph(options) }),
    },
    PieGraph: {
      render: (...values: Parameters<typeof pieGraph>) =>
        run.send(ScriptingApi.Graph, { options: sendableGraph(pieGraph(...values)) }),
    },
    PieGraphLayout,
    ...restFunctions(run),
    setGlobalScriptingObjectProperty: setGlobal,
    $: new Proxy(run.globals, {
      get: (all, name) =>
        typeof name === "string" && Object.hasOwn(all, name) ? all[name] : undefined,
      set: (all, name, value) => {
        if (typeof name !== "string") return true;
        all[name] = value;
        setGlobal(name, value);
        return true;
      },
    }),
  };
}

/** What the code for REST services calls. */
function restFunctions(run: Run): Record<string, (...values: never[]) => void> {
  const send =
    (api: ScriptingApi, ...names: string[]) =>
    (...values: unknown[]) =>
      run.send(api, Object.fromEntries(names.map((name, index) => [name, values[index]])));
  const authenticate = send(
    ScriptingApi.KaloAuthenticate,
    ...["serviceUrl", "authPath", "authApp", "userName"],
  );
  return {
    kaloPrintSdkCode: send(ScriptingApi.KaloPrintSdkCode),
    kaloSetCurrentService: send(ScriptingApi.KaloSetCurrentService, "serviceId"),
    kaloEditService: send(ScriptingApi.KaloEditService, "serviceId"),
    kaloExportServiceSdk: send(ScriptingApi.KaloExportServiceSdk, "serviceId"),
    kaloAddContentSet: send(ScriptingApi.KaloAddContentSet, "serviceId", "directory"),
    kaloSetServiceUrl: send(ScriptingApi.KaloSetServiceUrl, "serviceUrl"),
    kaloAuthenticate: (...values) => {
      run.send(ScriptingApi.Print, { value: "Starting KALO authentication ..." });
      authenticate(...values);
    },
    kaloEditSchema: send(ScriptingApi.KaloEditSchema, "schemaId"),
    kaloEditDbObject: send(ScriptingApi.KaloEditDbObject, "dbObjectId"),
    kaloRefreshSdkCode: send(ScriptingApi.KaloRefreshSdkCode),
  };
}
