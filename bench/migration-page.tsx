/*
 * Puts two functions on window that show parts of the migration window with very much data and
 * without a backend. showPlan mounts the whole sub-application, waits until its tiles exist and
 * then sets the state of its assistant by hand. showLog mounts only a log box. Each takes a new
 * host element, which replaces what the body held.
 */
import { createRef } from "react";
import { createRoot } from "react-dom/client";
import { ShellInterfaceMigration } from "../page/migration/backend/client";
import { MigrationSubApp } from "../page/migration/migration-sub-app";
import { LogBox } from "../page/migration/results/log-box";
import {
  MigrationSubStepId as Id,
  type MigrationStep,
  MigrationSubStepStatus,
} from "../protocol/migration-records";

/**
 * The index comes last: the accounts read 'user'@'host0, 'user'@'host1 and so on, and the
 * benchmark finds its checkboxes by these very texts.
 */
const numbered = (name: string, count: number) =>
  Array.from({ length: count }, (_, index) => `${name}${index}`);

const contents = { schemas: numbered("schema_", 2000), accounts: numbered("'user'@'host", 10_000) };
const list = { include: [], exclude: [] };
const kinds = ["schemas", "tables", "views", "routines", "events", "libraries", "triggers"];

const items = [Id.SCHEMA_SELECTION, Id.NIMBRA_PROFILE].map((id) => ({
  id,
  caption: Id[id],
  type: "" as const,
  help: "",
}));
const steps: MigrationStep[] = [{ id: 1000, caption: "Plan", items }];
// Replaced on the prototype while the module loads, before anything is rendered, so that the
// client the window uses answers with the steps above.
Object.assign(ShellInterfaceMigration.prototype, { getSteps: async () => steps });

function newHost() {
  const host = document.createElement("div");
  host.style.cssText = "height: 700px";
  document.body.replaceChildren(host);
  return createRoot(host);
}

Object.assign(window, {
  async showPlan(currentSubStepId: Id) {
    const windowRef = createRef<MigrationSubApp>();
    newHost().render(<MigrationSubApp ref={windowRef} />);
    // The ref is empty until React has mounted the component, and the tiles come later still. The
    // loop looks again after 20 ms, since state set before that could be overwritten by the start
    // of the window.
    while (!windowRef.current?.assistant.state.tiles.length) {
      await new Promise((resolve) => setTimeout(resolve, 20));
    }
    const { assistant } = windowRef.current;
    assistant.state.filterInfo.setOptions({
      filter: Object.fromEntries([...kinds, "users"].map((kind) => [kind, list])),
    });
    await assistant.updateState({
      project: { id: "1", name: "Shop", source: "localhost:3306" },
      hasNimbraConfig: true,
      formGroupValues: { profile: "DEFAULT", availableProfiles: "DEFAULT" },
      currentSubStepId,
      expandedSections: new Set(items.map(({ id }) => `1000_${id}`)),
      backendState: {
        [Id.SCHEMA_SELECTION]: {
          id: Id.SCHEMA_SELECTION,
          status: MigrationSubStepStatus.IN_PROGRESS,
          values: {},
          data: { contents },
          errors: [],
        },
      },
    });
  },
  showLog: () =>
    newHost().render(
      <LogBox
        title="Log"
        height={300}
        collapsedText=""
        lines={numbered("2026-12-30 15:00:00 INFO Copied table number ", 200_000)}
      />,
    ),
});
