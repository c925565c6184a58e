import { DBType } from "../../../base";
import type { ConnectionPage, DocumentTab } from "../open-document";

/** What can be done with the document on the screen, as title bar and menus offer it. */
export interface RunState {
  canExecute: boolean;
  /** Statements can run alone, or as text. */
  canExecuteParts: boolean;
  canExplain: boolean;
  canStop: boolean;
  isStopping: boolean;
}

export function runState(
  tab: DocumentTab | undefined,
  page: ConnectionPage | undefined,
  isStopping = false,
): RunState {
  const { canExecute, canExecuteParts = false, isBusy = false } = tab?.document.status ?? {};
  const isOnline = page?.connection.isOffline !== true;
  const canRun =
    isOnline && !isStopping && canExecute === true && tab?.document.execute !== undefined;
  const isOstra = (page?.connection.details.dbType ?? DBType.Ostra) === DBType.Ostra;
  return {
    canExecute: canRun,
    canExecuteParts,
    canExplain: canRun && canExecuteParts && isOstra,
    canStop: isBusy && !isStopping,
    isStopping,
  };
}
