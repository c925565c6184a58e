import { type End, Lifetime } from "../../base";
import {
  desktopCommandRegistry,
  type HubEventName,
  type HubHandler,
  requisitions,
} from "../../messaging";
import type { DocumentTab } from "../documents/open-document";
import type { Workplace } from "../documents/workplace";
import { tellSelection } from "./host-notices";

declare module "../../messaging/hub-events" {
  interface HubEvents {
    desktopWindowDirtyStateChanged: { dirty: boolean };
  }
}

/** Keeps hub and host up to date with what is on the screen. */
export class ScreenReport {
  private shown?: DocumentTab;
  private isDirty = false;
  /** What the shown document does for the hub. */
  private served = { names: "", lifetime: new Lifetime() };

  constructor(private readonly workplace: Workplace) {}

  /** Called after each drawing. */
  readonly update = (): void => {
    const { tab, tabs } = this.workplace;
    this.serve(tab);
    if (tab !== this.shown) tellSelection(this.workplace, tab);
    this.shown = tab;
    desktopCommandRegistry.notifyHostStateChanged();
    const dirty = tabs.some(({ document }) => document.status?.isDirty);
    if (dirty === this.isDirty) return;
    this.isDirty = dirty;
    requisitions.executeRemote("desktopWindowDirtyStateChanged", { dirty });
  };

  readonly end: End = () => this.served.lifetime.end();

  /** Menus offer what is served, no more. */
  private serve(tab: DocumentTab | undefined): void {
    const names = Object.keys(tab?.document.requests ?? {}) as HubEventName[];
    const served = `${tab?.entry.id} ${names}`;
    if (served === this.served.names) return;
    this.served.lifetime.end();
    this.served = { names: served, lifetime: new Lifetime() };
    for (const name of names) {
      const ask: HubHandler<never> = (data) => tab?.document.requests?.[name]?.(data) ?? false;
      this.served.lifetime.own(requisitions.register(name, ask as HubHandler<typeof name>));
    }
  }
}
