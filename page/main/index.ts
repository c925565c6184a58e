/**
 * The module of the main window. From a click to its result: `frame` draws the window, and `side-bar` the
 * trees beside the documents. `documents` knows what is open, `workspaces` has the notebooks, scripts and
 * consoles among them, `editor` their text, and `results` shows what comes back from `connections`.
 */

export { MainModule } from "./main-module";
