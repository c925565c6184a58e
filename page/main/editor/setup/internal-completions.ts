import { EditorMode } from "../../../base/ui-enums";

const help = "Prints help information about a specific topic";
const connect = "Connects the shell to a Ostra server and assigns the global session.";
const shared: [command: string, detail: string][] = [
  ["\\about", "Shows some general information."],
  [
    "\\sql",
    "Executes SQL statement or switches to SQL processing mode when no statement is given.",
  ],
  ["\\js", "Command to switch the session to JavaScript mode"],
];
const helpCommands: typeof shared = [
  ["\\?", help],
  ["\\help", help],
  ["\\h", help],
];

/** The commands that begin with a backslash, with what they do. */
export const internalCommands: Record<EditorMode, typeof shared> = {
  [EditorMode.Terminal]: [
    ...shared,
    ["\\py", "Command to switch the session to Python mode"],
    ...helpCommands,
    ["\\connect", connect],
    ["\\c", connect],
    ["\\disconnect", "Disconnects the current Ostra connection."],
    ["\\exit", "Closes the session and the session tab, same as \\quit."],
    ["\\option", "Allows working with the available shell options."],
    ["\\quit", "Closes the session and the session tab"],
    ["\\q", "Closes the session and the session tab"],
    ["\\reconnect", "Reconnects the current Ostra connection"],
    ["\\show", "Executes the given report with provided options and arguments"],
    ["\\status", "Print information about the current session"],
    ["\\s", "Print information about the current session"],
    ["\\use", "Sets the active schema"],
    ["\\u", "Sets the active schema"],
  ],
  [EditorMode.Standard]: [
    ...shared,
    ["\\ts", "Command to switch the session to TypeScript mode"],
    ...helpCommands,
    ["\\reconnect", "Reconnects the current Ostra connection."],
    ["\\chat", "Switches to Vantor Chat."],
    ["\\nl", "Generates a SQL statement from a natural language query."],
  ],
};
