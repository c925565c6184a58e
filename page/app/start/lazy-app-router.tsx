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

export type PageModules = Partial<Record<PageModule, () => Promise<ComponentType>>>;

/** Shows the module of this window. */
export function routeModule(modules: PageModules): ComponentType {
  const chosen = choosePageModule(appParameters);
  // Comes while the backend starts, not only once the user is in.
  const loading = modules[chosen]?.();
  return onDemand(
    async () => {
      if (!loading) throw new Error("This version has no page for this window.");
      return loading;
    },
    { waiting: () => (chosen === "fileViewer" ? null : waitingElement()) },
  );
}
