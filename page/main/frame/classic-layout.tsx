import type { ReactNode } from "react";
import { EntityType } from "../../app";
import { IconGlyph, Tabview, type TabviewPage } from "../../controls";
import type { ConnectionPage } from "../documents/open-document";
import type { Workplace } from "../documents/workplace";
import { homeWorkspaceId } from "../documents/workspaces";
import { tabPage } from "./tab-pages";

/**
 * In a browser there is one strip for everything: the connections, a tab for each page with the
 * document that is active there, and what needs no page.
 */
export function ClassicLayout({
  home,
  workplace,
}: {
  home: ReactNode;
  workplace: Workplace;
}): ReactNode {
  const { page: shownPage, pages, standalone, tab: shown } = workplace;
  const isAlone = shown !== undefined && standalone.includes(shown);

  const pageTab = (page: ConnectionPage): TabviewPage => ({
    caption: page.entry.caption,
    ...(page.active &&
      tabPage({
        tab: page.active,
        connection: page.connection.details.caption,
        isShown: page === shownPage && !isAlone,
        close: async () => (await workplace.closePage(page)) && showLast(workplace),
      })),
    id: page.entry.id,
    canClose: true,
  });

  const all = [...pages, ...standalone];
  const select = async (id: string) => {
    const page = pages.find(({ entry }) => entry.id === id);
    const tab = standalone.find(({ entry }) => entry.id === id);
    if (page) await workplace.showPage(page, page.active);
    else if (tab) await workplace.showTab(tab);
    else await workplace.showHome();
  };

  return (
    <Tabview
      className="dbModuleTabview"
      stretchTabs={false}
      tabBorderWidth={1}
      contentSeparatorWidth={1}
      canReorderTabs
      selectedId={isAlone ? shown.entry.id : (shownPage?.entry.id ?? homeWorkspaceId)}
      pages={[
        { id: homeWorkspaceId, caption: "Connections", icon: IconGlyph.Home, content: home },
        ...pages.map(pageTab),
        ...standalone.map((tab) =>
          tabPage({
            tab,
            isShown: tab === shown,
            close: async () => (await workplace.close([tab])) && showLast(workplace),
          }),
        ),
      ]}
      closeTabs={async (ids) => {
        const isMeant = ({ entry }: { entry: { id: string } }) => ids.includes(entry.id);
        await workplace.close(standalone.filter(isMeant), pages.filter(isMeant));
        await showLast(workplace);
      }}
      onSelectTab={(id) => void select(id)}
      // The home screen stays the first.
      onMoveTab={(id, _from, to) => {
        const moved = all.find(({ entry }) => entry.id === id);
        if (moved && to > 0) workplace.moveTab(moved, all[to - 1]);
      }}
    />
  );
}

/** When what was shown has closed, the last tab comes next; consoles only when nothing else is open. */
async function showLast(workplace: Workplace): Promise<void> {
  if (workplace.workspace.kind !== "home") return;
  const { pages, standalone } = workplace;
  const text = standalone.findLast(({ entry }) => entry.type !== EntityType.ShellSession);
  const page = pages.at(-1);
  const console = standalone.at(-1);
  if (text) await workplace.showTab(text);
  else if (page) await workplace.showPage(page);
  else if (console) await workplace.showTab(console);
}
