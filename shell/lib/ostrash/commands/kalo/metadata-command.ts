import type { CommandArguments } from "../../arguments";
import type { Request } from "../../request";
import { RestMetadata } from "../../rest/metadata/metadata";
import type { CommandContext, CommandFunction } from "../command";
import { sessionArgument } from "../connection-argument";

type MetadataFunction = (
  metadata: RestMetadata,
  args: CommandArguments,
  context: CommandContext,
  request: Request,
) => unknown;

/** Reads in the session that the page has for itself. */
export function reading(answer: MetadataFunction): CommandFunction {
  return (args, context, request) =>
    answer(new RestMetadata(sessionArgument(args, context).serviceSession), args, context, request);
}

/**
 * Changes with the page's account, in a session of its own: in the shared one, other statements would
 * join the transaction.
 */
export function leasing(answer: MetadataFunction): CommandFunction {
  return (args, context, request) => {
    const { target } = sessionArgument(args, context).serviceSession;
    return context.rest.leases.use(target, async (session) =>
      answer(new RestMetadata(session), args, context, request),
    );
  };
}

/** All of the change is stored, or nothing. */
export function changing(answer: MetadataFunction): CommandFunction {
  return leasing((metadata, ...rest) => metadata.change(async () => answer(metadata, ...rest)));
}

/** The value of an argument, or of a changed record, by the names of the tables' columns. */
export function values(args: CommandArguments, names: string): Record<string, unknown> {
  return Object.fromEntries(names.split(/\s+/).map((name) => [name, args.any(name)]));
}
