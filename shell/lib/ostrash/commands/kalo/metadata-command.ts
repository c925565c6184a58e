import type { CommandArguments } from "../../arguments";
import { RestMetadata } from "../../rest/metadata/metadata";
import type { CommandContext, CommandFunction } from "../command";
import { sessionArgument } from "../connection-argument";

type MetadataFunction = (
  metadata: RestMetadata,
  args: CommandArguments,
  context: CommandContext,
) => unknown;

/** Reads in the session that the page has for itself. */
export function reading(answer: MetadataFunction): CommandFunction {
  return (args, context) =>
    answer(new RestMetadata(sessionArgument(args, context).serviceSession), args, context);
}

/**
 * Changes with the page's account, in a session of its own: in the shared one, other statements would
 * join the transaction.
 */
export function leasing(answer: MetadataFunction): CommandFunction {
  return (args, context) => {
    const { target } = sessionArgument(args, context).serviceSession;
    return context.rest.leases.use(target, async (session) =>
      answer(new RestMetadata(session), args, context),
    );
  };
}

/** All of the change is stored, or nothing. */
export function changing(answer: MetadataFunction): CommandFunction {
  return leasing((metadata, args, context) =>
    metadata.change(async () => answer(metadata, args, context)),
  );
}

/** The value of an argument, or of a changed record, by the names of the tables' columns. */
export function values(args: CommandArguments, names: string): Record<string, unknown> {
  return Object.fromEntries(names.split(/\s+/).map((name) => [name, args.any(name)]));
}
