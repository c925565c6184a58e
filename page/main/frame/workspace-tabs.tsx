import type { ReactNode } from "react";
import { Tabview } from "../../controls";
import type { Workplace } from "../documents/workplace";
import { tabPage } from "./tab-pages";

/** The documents of the workspace on the screen. */
export function WorkspaceTabs({ workplace }: { workplace: Workplace }): ReactNode {
  const { tab: shown, workspace } = workplace;
  const { details, id: workspaceId, tabs } = workspace;
  const find = (id: string) => tabs.find(({ entry }) => entry.id === id)!;
  if (!shown) {
    return (
      <div className="desktopWorkspaceEmptyState">
        No content is currently available for this workspace.
      </div>
    );
  }
  return (
    <Tabview
      className="dbModuleTabview"
      stretchTabs={false}
      tabBorderWidth={1}
      contentSeparatorWidth={1}
      canReorderTabs
      selectedId={shown.entry.id}
      pages={tabs.map((tab) =>
        tabPage({
          tab,
          connection: details?.caption,
          isShown: tab === shown,
          close: () => workplace.close([tab]),
        }),
      )}
      // One question for all that close together.
      closeTabs={async (ids) => {
        await workplace.close(ids.map(find));
      }}
      onSelectTab={(id) => void workplace.show(workspaceId, find(id))}
      onMoveTab={(id, _from, to) => workplace.moveTab(find(id), tabs[to])}
    />
  );
}
