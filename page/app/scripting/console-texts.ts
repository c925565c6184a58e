import { isMac } from "../../base/platform";

/** What the \about command of a notebook prints. */
export const notebookAboutMessage = `Welcome to the DB Notebook.

Use DB Notebooks to explore Ostra data with executable SQL, JavaScript, and TypeScript code blocks.

* Press %modifier%+Enter to execute or re-execute the selected code block.
* Use Up and Down keys to move between code blocks.
* Use %modifier%+Up and %modifier%+Down to navigate through the command history.

* Execute \\sql to switch to SQL, \\js to JavaScript and \\ts to TypeScript mode.
* Execute \\help or \\? for help;`;

/** How a shell console greets. */
export const consoleAboutMessage = `Welcome to the Ostra Shell - GUI Console.

Press %modifier%+Enter to execute the current statement.

Execute \\sql to switch to SQL, \\js to JavaScript and \\py to Python mode.
Execute \\help or \\? for help; \\quit to close the session.`;

/** Names the key that this machine has. */
export function withModifierKey(message: string): string {
  return message.replaceAll("%modifier%", isMac ? "Cmd" : "Ctrl");
}
