/** The module of the main window. */

export { MainModule } from "./main-module";
