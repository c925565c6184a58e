import { element } from "./draw";
import { spokenText } from "./item-texts";
import { MenuList } from "./menu-list";
import { MenuPointer } from "./menu-pointer";
import type { Stage } from "./stage";
import { barHeight } from "./styles";

/** A menu item as the page draws it. */
export interface DrawnItem {
  /** By which the host finds what was chosen. */
  id: string;
  type: "normal" | "separator" | "checkbox";
  label: string;
  accelerator?: string;
  enabled: boolean;
  checked: boolean;
  /** The text field in the page does this key by itself. */
  native?: boolean;
  submenu?: DrawnItem[];
}

export interface PopupRequest {
  id: number;
  items: DrawnItem[];
  x?: number;
  y?: number;
  /** The item that shall lie under the point. */
  item?: number;
}

/** The menu bar and the popup menus: both open the same lists. */
export class Menus {
  /** What the menu bar offers. */
  items: DrawnItem[] = [];
  /** The open lists, each below the marked item of the one before. */
  private lists: MenuList[] = [];
  private openTitle = -1;
  private popup?: number;
  private readonly pointer = new MenuPointer(this);
  private readonly bar = element("div", { className: "bar", role: "menubar" });
  /** It lies over the whole page while a menu is open and takes the click that closes it. */
  private readonly veil = element("div", { className: "veil" });
  /** The focus stays in the page, so the marked item is told to those who can't see it. */
  private readonly spoken = element("div", { className: "spoken", ariaLive: "assertive" });

  constructor(
    private readonly stage: Stage,
    private readonly mac: boolean,
    private readonly events: {
      chosen(item: DrawnItem, popup?: number): void;
      /** Told after the choice, if there was one. */
      closed(popup: number): void;
    },
  ) {
    stage.root.append(this.spoken);
    // The page keeps its focus and its selection: copy and paste in the menus work on them.
    for (const place of [this.bar, this.veil]) {
      place.addEventListener("mousedown", (event) => event.preventDefault());
    }
    this.veil.addEventListener("mousedown", () => this.close());
    const onBlur = ({ target }: Event) => target === window && this.last && this.close();
    addEventListener("blur", onBlur, true);
    addEventListener("keydown", (event) => {
      const { defaultPrevented, key, shiftKey } = event;
      if (key !== "F10" || shiftKey || defaultPrevented || !this.items.length) return;
      event.preventDefault();
      this.openBar(0, true);
    });
  }

  /** The list that the keys work in. */
  get last(): MenuList | undefined {
    return this.lists.at(-1);
  }

  showBar(): void {
    this.stage.root.prepend(this.bar);
    document.documentElement.style.setProperty("--host-menu-height", `${barHeight}px`);
  }

  setItems(items: DrawnItem[]): void {
    this.items = items;
    this.bar.replaceChildren(
      ...items.map(({ label }, index) => {
        const title = element("div", { className: "title", role: "menuitem" }, label);
        title.addEventListener("mousedown", () =>
          this.openTitle === index ? this.close() : this.openBar(index),
        );
        title.addEventListener("mousemove", () => {
          if (this.openTitle >= 0 && this.openTitle !== index) this.openBar(index);
        });
        return title;
      }),
    );
    if (this.openTitle >= 0) this.refreshLists();
  }

  openPopup({ id, item = -1, items, x = this.pointer.x, y = this.pointer.y }: PopupRequest): void {
    this.close();
    this.popup = id;
    const list = this.openList(items, { x, y, otherX: x });
    const row = list.panel.children[item] as HTMLElement | undefined;
    if (!row) return;
    list.mark(item);
    list.panel.style.top = `${Math.max(4, list.panel.offsetTop - row.offsetTop)}px`;
  }

  closePopup(id: number): void {
    if (this.popup === id) this.close();
  }

  /** Does what the marked item says, if it can be chosen. */
  choose(): void {
    const item = this.last?.marked;
    if (!item?.enabled || this.openSubmenu()) return;
    const { popup } = this;
    this.popup = undefined;
    this.close();
    this.events.chosen(item, popup);
    if (popup !== undefined) this.events.closed(popup);
  }

  openSubmenu(): boolean {
    const { at = -1, marked, panel } = this.last ?? {};
    if (!panel || !marked?.submenu || !marked.enabled) return false;
    const { left, right, top } = panel.children[at].getBoundingClientRect();
    this.openList(marked.submenu, { x: right + 2, y: top - 5, otherX: left - 2 });
    return true;
  }

  closeBelow(list: MenuList): void {
    this.pointer.forget();
    while (this.last && this.last !== list) this.lists.pop()?.panel.remove();
  }

  private close(): void {
    this.pointer.forget();
    for (const { panel } of this.lists) panel.remove();
    this.lists = [];
    this.openTitle = -1;
    this.markTitle();
    this.veil.remove();
    this.stage.takeKeys(undefined);
    const { popup } = this;
    this.popup = undefined;
    if (popup !== undefined) this.events.closed(popup);
  }

  private openBar(index: number, byKey = false): void {
    this.close();
    const items = this.items[index]?.submenu;
    if (!items) return;
    this.openTitle = index;
    this.markTitle();
    const { left, bottom } = this.bar.children[index].getBoundingClientRect();
    const list = this.openList(items, { x: left, y: bottom + 1, otherX: innerWidth });
    if (byKey) list.step(1);
  }

  private markTitle(): void {
    for (const [index, title] of [...this.bar.children].entries()) {
      title.classList.toggle("open", index === this.openTitle);
    }
  }

  private openList(items: DrawnItem[], at: Parameters<MenuList["stand"]>[0]): MenuList {
    if (!this.last) {
      this.stage.root.append(this.veil);
      this.stage.takeKeys(this.onKey);
    }
    const list: MenuList = new MenuList(items, this.mac, (item, isFirst) => {
      const title = isFirst && list === this.lists[0] && this.items[this.openTitle];
      const text = item ? spokenText(item, this.mac) : "";
      this.spoken.textContent = (title ? `${title.label}: ` : "") + text;
    });
    this.pointer.follow(list);
    this.stage.root.append(list.panel);
    this.lists.push(list);
    list.stand(at);
    return list;
  }

  /** The host may tick or disable items while their list is open. */
  private refreshLists(): void {
    let items = this.items[this.openTitle]?.submenu;
    for (const list of this.lists) {
      if (!items?.length) {
        this.close();
        return;
      }
      list.show(items);
      items = list.marked?.submenu;
    }
    this.markTitle();
  }

  private readonly onKey = (event: KeyboardEvent): void => {
    const { last: list } = this;
    if (!list) return;
    const action = this.keyActions[event.key];
    if (action) action(list);
    else if (event.key === " " && !list.isTyping(event)) this.choose();
    else if (event.key.length === 1) list.type(event);
  };

  private readonly keyActions: Record<string, (list: MenuList) => void> = {
    ArrowDown: (list) => list.step(1),
    ArrowUp: (list) => list.step(-1),
    Home: (list) => list.step(1, -1),
    End: (list) => list.step(-1, 0),
    Enter: () => this.choose(),
    ArrowRight: (list) => {
      // The pointer opens a submenu without marking anything in it.
      const isBeside = this.lists.length > 1 && !list.marked;
      if (isBeside || this.openSubmenu()) this.last?.step(1);
      else this.openNextTitle(1);
    },
    ArrowLeft: () => this.closeSubmenu() || this.openNextTitle(-1),
    Escape: () => this.closeSubmenu() || this.close(),
    F10: () => this.close(),
    Tab: () => this.close(),
  };

  private closeSubmenu(): boolean {
    const above = this.lists.at(-2);
    if (above) this.closeBelow(above);
    return above !== undefined;
  }

  private openNextTitle(by: number): void {
    const count = this.items.length;
    if (this.openTitle >= 0) this.openBar((this.openTitle + by + count) % count, true);
  }
}
