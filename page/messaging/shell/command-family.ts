import type { WordsIn } from "../../../protocol/commands";
import type { ShellReply } from "../../base";
import { allCommands, type ShellCommand } from "../command-names";
import {
  type BackendRequest,
  type DataCallback,
  MessageScheduler,
  type Outcome,
} from "../message-scheduler";
import type { ShellInteractiveInterface } from "../shell-interactive-interface";
import { webSession } from "../web-session";

/**
 * What an operation makes of its arguments and of the answer. It takes the arguments in the order in which
 * `protocol/commands.ts` names them, unless `order` tells another one; one that is left out is not sent, null is.
 */
export interface CommandForm {
  /** May also name `requestId` and `onData`, which belong to the request itself. */
  order?: string;
  /** What stands for a missing or null argument. */
  defaults?: Values;
  /** Keys whose values keep their own keys, see `caseConversionIgnores` of a request. */
  exempt?: readonly string[];
  /** Makes the result; without it, that is the result of the reply. */
  returns?: (outcome: Outcome) => unknown;
  /** The answer when no module session is open. Only operations without it are sent then. */
  withoutSession?: (...values: never[]) => unknown;
  /** Passes by the family's interactive interface, if it has one. */
  direct?: boolean;
}

/** Arguments by their names, and what belongs to the request itself. */
type Values = Partial<Record<ArgumentOf<ShellCommand> | "requestId" | "onData", unknown>>;

type ArgumentOf<Name> = Name extends ShellCommand
  ? WordsIn<(typeof allCommands)[Name][keyof (typeof allCommands)[Name]]>
  : never;

/** An operation with the types of its arguments and its result. */
export interface Command<Arguments extends unknown[], Result> extends CommandForm {
  name: ShellCommand;
  /** The keys of the records that are sent, separated by blanks. */
  args?: string;
  kwargs?: string;
  /** For the compiler alone. */
  readonly types?: { arguments: Arguments; result: Result };
}

/** A command that the caller wants an answer from. */
export function query<Arguments extends unknown[], Result>(
  name: ShellCommand,
  form: CommandForm = {},
): Command<Arguments, Result> {
  return { name, ...allCommands[name], ...form };
}

/** A command that only has to succeed. */
export function action<Arguments extends unknown[]>(
  name: ShellCommand,
  form: CommandForm = {},
): Command<Arguments, void> {
  return query(name, { returns: () => undefined, ...form });
}

/** The methods that a table of commands gives to a class. */
export type Operations<Table> = {
  [Name in keyof Table]: Table[Name] extends Command<infer Arguments, infer Result>
    ? (...values: Arguments) => Promise<Result>
    : never;
};

/** What the classes of all command families have in common. */
export class CommandFamily {
  /** Set by families whose commands may ask the user something. */
  protected get prompts(): ShellInteractiveInterface | undefined {
    return undefined;
  }

  /** Values that the family knows itself, so that its operations don't take them as arguments. */
  protected ownValues(): Record<string, unknown> {
    return {};
  }

  protected async run<Arguments extends unknown[], Result>(
    command: Command<Arguments, Result>,
    ...values: Arguments
  ): Promise<Result> {
    const { args = "", kwargs = "", order = `${args} ${kwargs}`, withoutSession } = command;
    const own = this.ownValues();
    if (withoutSession && !own.moduleSessionId) {
      return withoutSession(...(values as unknown as never[])) as Result;
    }
    const names = keysOf(order).filter((key) => !(key in own));
    return this.runWith(command, Object.fromEntries(names.map((key, i) => [key, values[i]])));
  }

  /** As `run`, with the arguments by their keys. */
  protected async runWith<Result>(
    command: Command<unknown[], Result>,
    values: Values,
    prompts = this.prompts,
  ): Promise<Result> {
    const { args, kwargs, defaults = {}, exempt, returns = resultOf, direct } = command;
    const given = { ...this.ownValues(), ...values };
    const record = (keys: string) => {
      const entries = keysOf(keys).map((key) => {
        return [key, key in defaults ? (given[key] ?? defaults[key]) : given[key]];
      });
      return Object.fromEntries(entries.filter(([, value]) => value !== undefined));
    };
    const request: BackendRequest = {
      requestType: command.name,
      parameters: {
        ...(args !== undefined && { args: record(args) }),
        ...(kwargs !== undefined && { kwargs: record(kwargs) }),
      },
      requestId: given.requestId as string | undefined,
      onData: given.onData as DataCallback | undefined,
      caseConversionIgnores: exempt,
    };
    const outcome = await (prompts && !direct
      ? prompts.sendInteractiveRequest(request)
      : MessageScheduler.get.sendRequest(request));
    return returns(outcome) as Result;
  }
}

/** A family whose commands run in a module session, which the web session keeps under a key. */
export class SessionFamily extends CommandFamily {
  moduleSessionLookupId = "";

  /** Looked up at every access: the web session forgets it when the connection closes. */
  get moduleSessionId(): string | undefined {
    return webSession.moduleSessionId(this.moduleSessionLookupId);
  }

  /** True while a module session is open. */
  get hasSession(): boolean {
    return this.moduleSessionId !== undefined;
  }

  protected override ownValues(): Record<string, unknown> {
    return { moduleSessionId: this.moduleSessionId };
  }

  protected setModuleSessionId(id?: string): void {
    webSession.setModuleSessionId(this.moduleSessionLookupId, id);
  }

  /** Closes the session with the given request. Whatever the answer is, it is not used again. */
  protected async forgetAfter(close: () => Promise<unknown>): Promise<void> {
    const id = this.moduleSessionId;
    if (!id) return;
    try {
      await close();
    } finally {
      if (this.moduleSessionId === id) this.setModuleSessionId();
    }
  }
}

/** Extends a family by a method for each command of a table. */
export function withCommands<Base extends CommandFamily, Table extends object>(
  base: new () => Base,
  table: Table,
): new () => Base & Operations<Table> {
  class Family extends (base as new () => CommandFamily) {}
  for (const [name, command] of Object.entries(table)) {
    Object.defineProperty(Family.prototype, name, {
      configurable: true,
      writable: true,
      value(this: Family, ...values: unknown[]) {
        return this.run(command, ...values);
      },
    });
  }
  return Family as unknown as new () => Base & Operations<Table>;
}

function keysOf(text: string): Array<keyof Values> {
  return text.split(/\s+/).filter(Boolean) as Array<keyof Values>;
}

/** The result of a command that answers with one reply; nothing when it was cancelled. */
export function resultOf(outcome: Outcome): unknown {
  return Array.isArray(outcome) ? undefined : outcome.result;
}

/** The lists of all replies as one. */
export function appended(outcome: Outcome): unknown[] {
  return repliesOf(outcome).flatMap(({ result }) => (Array.isArray(result) ? result : []));
}

export function repliesOf(outcome: Outcome): ShellReply[] {
  return Array.isArray(outcome) ? outcome : [outcome];
}

/** A record whose form is fixed by the backend and told by the feature that reads it. */
// biome-ignore lint/suspicious/noExplicitAny: the feature gives it its own type.
export type BackendRecord = any;
