import { randomUUID } from "node:crypto";
import type { CommandArguments } from "../arguments";
import { Console } from "../console/console";
import type { CommandFamily } from "./command";

const consoles = new Map<string, Console>();

/** The consoles of the user, which run JavaScript, Python and SQL. */
export const shell: CommandFamily<"gui.shell"> = {
  start_session: async (args, context, request) => {
    const console = new Console(context);
    if (args.has("db_connection_id")) {
      const connection = context.connections.get(args.number("db_connection_id"));
      await console.connect(connection, request);
    }
    const id = randomUUID();
    consoles.set(id, console);
    return { module_session_id: id };
  },
  execute: (args, _context, request) => consoleOf(args).execute(args.text("command"), request),
  kill_task: (args) => consoleOf(args).stop(),
  close_session: async (args) => {
    const console = consoleOf(args);
    consoles.delete(args.text("module_session_id"));
    await console.close();
  },
};

function consoleOf(args: CommandArguments<"module_session_id">): Console {
  const found = consoles.get(args.text("module_session_id"));
  if (!found) throw new Error("This console is closed.");
  return found;
}
