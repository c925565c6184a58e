import { startPage } from "./app/start";

startPage(document.getElementById("root") as HTMLElement);
