import type { DataCallback } from "../message-scheduler";
import { ShellInteractiveInterface } from "../shell-interactive-interface";
import {
  action,
  type BackendRecord,
  query,
  repliesOf,
  SessionFamily,
  withCommands,
} from "./command-family";
import { ShellInterfaceQuor } from "./quor";

const startSession = query<[], { moduleSessionId?: string } | undefined>("gui.shell.start_session");
const closeSession = action<[]>("gui.shell.close_session");

/** A shell console. Without a session it still gives access to the cloud services. */
export class ShellInterfaceShellSession extends withCommands(SessionFamily, {
  /** Rows keep their keys, which are the names of columns. */
  execute: query<
    [command: string, requestId?: string, onData?: DataCallback],
    BackendRecord | undefined
  >("gui.shell.execute", {
    order: "command requestId onData",
    exempt: ["rows"],
    withoutSession: () => undefined,
  }),
  /** Ends the command that runs. Its names stay as far as they can. */
  killTask: action<[]>("gui.shell.kill_task", { withoutSession: () => undefined }),
  getCompletionItems: query<[data: string, offset: number], BackendRecord[]>("gui.shell.complete", {
    withoutSession: () => [],
    returns: (outcome) =>
      repliesOf(outcome)
        .map(({ result }) => result)
        .filter(Boolean),
  }),
}) {
  readonly interactive = new ShellInteractiveInterface();
  readonly quor = new ShellInterfaceQuor(this.interactive);

  /** Takes over a module session that is already open. */
  constructor(moduleSessionId?: string) {
    super();
    if (!moduleSessionId) return;
    this.moduleSessionLookupId = "shellSession.temporary";
    this.setModuleSessionId(moduleSessionId);
  }

  /** Opens a console; resolves with nothing when one is open under this id already. */
  async startShellSession(
    id: string,
    dbConnectionId?: number,
    shellArgs?: string[],
    requestId?: string,
    onData?: DataCallback,
  ): Promise<BackendRecord | undefined> {
    this.moduleSessionLookupId = `shellSession.${id}`;
    if (this.hasSession) return undefined;
    const values = { dbConnectionId, shellArgs, requestId, onData };
    const result = await this.runWith(startSession, values, this.interactive);
    this.setModuleSessionId(result?.moduleSessionId);
    return result;
  }

  async closeShellSession(): Promise<void> {
    await this.forgetAfter(() => this.runWith(closeSession, {}));
  }
}
