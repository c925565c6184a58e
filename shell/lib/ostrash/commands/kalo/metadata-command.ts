import type { NamesIn } from "../../../../../protocol/commands";
import type { CommandArguments } from "../../arguments";
import type { Request } from "../../request";
import { grantNeeded, openedToAll, revokeSurplus } from "../../rest/grants";
import { RestMetadata } from "../../rest/metadata/metadata";
import type { DatabaseSession } from "../../sessions/database-session";
import type { ModuleSession } from "../../sessions/module-sessions";
import type { CommandContext, CommandFunction } from "../command";
import { sessionArgument } from "../connection-argument";
import { allowOpening } from "../script-files";

type MetadataFunction<Name extends string> = (
  metadata: RestMetadata<DatabaseSession>,
  args: CommandArguments<Name>,
  context: CommandContext,
  request: Request,
) => unknown;

/** Reads in the session that the page has for itself. */
export function reading<Name extends string = never>(
  answer: MetadataFunction<Name>,
): CommandFunction<Name | "module_session_id"> {
  return async (args, context, request) => {
    if (context.restChange) return answer(context.restChange, args, context, request);
    const { serviceSession } = sessionArgument(args, context);
    await context.rest.takeOver(serviceSession, context.userId);
    return answer(new RestMetadata(serviceSession), args, context, request);
  };
}

/**
 * Changes with the page's account, in a session of its own: in the shared one, other statements would
 * join the transaction.
 */
export function leasing<Name extends string = never>(
  answer: MetadataFunction<Name>,
): CommandFunction<Name | "module_session_id"> {
  return (args, context, request) => {
    if (context.restChange) return answer(context.restChange, args, context, request);
    const { target } = sessionArgument(args, context).serviceSession;
    return context.rest.leases.use(target, async (session) =>
      answer(new RestMetadata(session), args, context, request),
    );
  };
}

/** All of the change is stored, or nothing. */
export function changing<Name extends string = never>(
  answer: MetadataFunction<Name>,
): CommandFunction<Name | "module_session_id"> {
  return leasing((metadata, ...rest) => metadata.change(async () => answer(metadata, ...rest)));
}

/** What several commands change is stored together, or not at all. They run in the context given to `work`. */
export async function changingTogether<Result>(
  { serviceSession }: ModuleSession,
  context: CommandContext,
  work: (context: CommandContext) => Promise<Result>,
  checkOpened?: (names: string[]) => void,
): Promise<Result> {
  const outside = new RestMetadata(serviceSession);
  // The port of the HTTP service stays chosen, whatever becomes of the change.
  const http = context.rest.httpOf(serviceSession);
  await http.address(outside);
  // Without its account it reaches nothing.
  const reached = await http.reached().catch(() => ({}));
  return context.rest.leases.use(serviceSession.target, async (session) => {
    const metadata = new RestMetadata(session);
    const { hasSurplus, result } = await metadata.change(async () => {
      const result = await work({ ...context, restChange: metadata });
      checkOpened?.(await openedToAll(metadata, outside, reached));
      return { result, hasSurplus: await grantNeeded(metadata, outside, reached) };
    });
    if (hasSurplus) await revokeSurplus(metadata, outside);
    return result;
  });
}

/** What a loaded service would open to requests without a login. */
class Opening extends Error {
  constructor(readonly names: string[]) {
    super("The REST service is open to requests without a login.");
  }
}

/**
 * The same for a service that somebody else may have written: the user decides what it opens to everybody. Others
 * wait for a change, so it is taken back until he has answered.
 */
export async function loadingTogether(
  who: "script" | "project",
  session: ModuleSession,
  context: CommandContext,
  request: Request,
  work: (context: CommandContext) => Promise<void>,
  allowed: string[] = [],
): Promise<void> {
  try {
    await changingTogether(session, context, work, (names) => {
      if (names.some((name) => !allowed.includes(name))) throw new Opening(names);
    });
  } catch (error) {
    if (!(error instanceof Opening)) throw error;
    await allowOpening(error.names, session, request, who);
    await loadingTogether(who, session, context, request, work, error.names);
  }
}

/** Changes what is published. The HTTP service can reach just that afterwards. */
export function publishing<Name extends string = never>(
  answer: MetadataFunction<Name>,
): CommandFunction<Name | "module_session_id"> {
  return (args, context, request) =>
    context.restChange
      ? answer(context.restChange, args, context, request)
      : changingTogether(sessionArgument(args, context), context, async (inner) =>
          answer(inner.restChange as RestMetadata<DatabaseSession>, args, inner, request),
        );
}

/** The value of an argument, or of a changed record, by the names of the tables' columns. */
export function values<Text extends string>(
  args: CommandArguments<NamesIn<Text>>,
  names: Text,
): Record<string, unknown> {
  return Object.fromEntries(
    names.split(/\s+/).map((name) => [name, args.any(name as NamesIn<Text>)]),
  );
}
