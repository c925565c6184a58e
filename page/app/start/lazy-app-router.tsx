import { Component, type ComponentType, lazy, type ReactNode, Suspense } from "react";
import { appParameters } from "../../base";
import { waitingElement } from "./waiting";

type PageModule = "fileViewer" | "migration" | "main";

/** Every window loads the same page; its address tells which module the window shows. */
export function choosePageModule(parameters: {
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

const Module = lazy(async () => {
  const load = modules[chosenModule];
  if (!load) throw new Error("This version has no page for this window.");
  return { default: await load() };
});

/** Shows the module of this window, which comes on demand. */
export class LazyAppRouter extends Component {
  override render(): ReactNode {
    return (
      <Suspense fallback={chosenModule === "fileViewer" ? null : waitingElement()}>
        <Module />
      </Suspense>
    );
  }
}
