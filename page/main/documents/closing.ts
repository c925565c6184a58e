import type { ConnectionPage, DocumentTab } from "./open-document";
import type { OpenTabs } from "./workspaces";

/** All that goes. A page goes with its last document. */
export interface Closing {
  readonly pages: readonly ConnectionPage[];
  /** Those of the pages included. */
  readonly tabs: readonly DocumentTab[];
}

export function closingOf(
  { pages }: Pick<OpenTabs, "pages">,
  tabs: readonly DocumentTab[],
  chosen: readonly ConnectionPage[] = [],
): Closing {
  const going = pages.filter(
    (page) =>
      chosen.includes(page) ||
      (page.tabs.length > 0 && page.tabs.every((tab) => tabs.includes(tab))),
  );
  return { pages: going, tabs: [...new Set([...tabs, ...going.flatMap((page) => page.tabs)])] };
}

/** Itself when it stays, else the nearest tab that does: one before, or behind if there is none. */
export function neighbourOf(
  tabs: readonly DocumentTab[],
  tab: DocumentTab,
  closing: readonly DocumentTab[],
): DocumentTab | undefined {
  const index = tabs.indexOf(tab);
  const stays = (each: DocumentTab) => !closing.includes(each);
  if (stays(tab)) return tab;
  return tabs.slice(0, index).findLast(stays) ?? tabs.slice(index).find(stays);
}

/** What the user would lose, and would want to know of before. */
export interface Losses {
  texts: number;
  runs: number;
  transactions: number;
}

export const isUnsaved = ({ document }: DocumentTab): boolean =>
  document.status?.isDirty === true || document.hasEdits === true;

export function lossesOf({ pages, tabs }: Closing): Losses {
  const sessions = [...pages.map(({ work }) => work), ...tabs.map((tab) => tab.document.session)];
  return {
    texts: tabs.filter(isUnsaved).length,
    runs: tabs.filter(({ document }) => document.status?.isBusy).length,
    transactions: sessions.filter((session) => session?.isUncommitted).length,
  };
}

export type Leaving =
  "close the tab" | "close the tabs" | `close "${string}"` | "close the window" | "log out";

/** One question for everything, and the answer that allows it. Nothing when nothing is lost. */
export function closingQuestion(
  { runs, texts, transactions }: Losses,
  what: Leaving,
): { question: string; accept: string } | undefined {
  const news = [
    runs > 0 && (runs > 1 ? "Statements are still running." : "A statement is still running."),
    transactions > 0 && "A transaction is open and will be rolled back.",
  ].filter((text) => text !== false);
  if (texts > 0) {
    const unsaved =
      what === "close the tab" ? "This tab has unsaved changes." : "There are unsaved documents.";
    const question = `Do you want to discard them and ${what}?`;
    return { question: [...news, unsaved, question].join(" "), accept: "Discard" };
  }
  if (news.length === 0) return undefined;
  return {
    question: [...news, `Do you want to ${what}?`].join(" "),
    accept: what === "log out" ? "Log Out" : "Close",
  };
}
