import type { ComponentType } from "react";
import { appParameters } from "../../base";
import { onDemand } from "./on-demand";
import { waitingElement } from "./waiting";

type PageModule = "fileViewer" | "migration" | "main";

/** Every window loads the same page; its address tells which module the window shows. */
function choosePageModule(parameters: {
  get(name: string): string | undefined;
  subApp?: string;
}): PageModule {
  if (parameters.get("view") === "fileViewer") return "fileViewer";
  return parameters.subApp === "migration" ? "migration" : "main";
}

const modules: Partial<Record<PageModule, () => Promise<ComponentType>>> = {
  main: async () => (await import("../../main/index")).MainModule,
};

const chosenModule = choosePageModule(appParameters);

/** Comes while the backend starts, not only once the user is in. */
const loading = modules[chosenModule]?.();

/** Shows the module of this window. */
export const LazyAppRouter = onDemand(
  async () => {
    if (!loading) throw new Error("This version has no page for this window.");
    return loading;
  },
  () => (chosenModule === "fileViewer" ? null : waitingElement()),
);
