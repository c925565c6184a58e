import { element, icon } from "./draw";
import type { Stage } from "./stage";
import { barHeight } from "./styles";

/** A menu item as the page draws it. */
export interface DrawnItem {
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
export function createMenus(
  stage: Stage,
  mac: boolean,
  events: {
    /** The places of the item and of those it lies in. */
    chosen(path: number[], popup?: number): void;
    /** Told after the choice, if there was one. */
    closed(popup: number): void;
  },
) {
  interface List {
    items: DrawnItem[];
    panel: HTMLElement;
    /** The place of the marked item. */
    at: number;
  }

  let model: DrawnItem[] = [];
  /** The open lists, each below the marked item of the one before. */
  let lists: List[] = [];
  let openTitle = -1;
  let popup: number | undefined;
  let typed = "";
  let typedAt = 0;
  let waiting: ReturnType<typeof setTimeout> | undefined;
  const pointer = { x: 0, y: 0 };

  const bar = element("div", { className: "bar", role: "menubar" });
  // It lies over the whole page while a menu is open and takes the click that closes it.
  const veil = element("div", { className: "veil" });
  /** The focus stays in the page, so the marked item is told to those who can't see it. */
  const spoken = element("div", { className: "spoken", ariaLive: "assertive" });
  stage.root.append(spoken);

  function showBar(): void {
    stage.root.prepend(bar);
    document.documentElement.style.setProperty("--host-menu-height", `${barHeight}px`);
  }

  function setItems(items: DrawnItem[]): void {
    model = items;
    bar.replaceChildren(
      ...items.map((item, index) => {
        const title = element("div", { className: "title", role: "menuitem" }, item.label);
        title.addEventListener("mousedown", () => (openTitle === index ? close() : openBar(index)));
        title.addEventListener("mousemove", () => {
          if (openTitle >= 0 && openTitle !== index) openBar(index);
        });
        return title;
      }),
    );
    if (openTitle >= 0) refreshLists();
  }

  /** The host may tick or disable items while their list is open. */
  function refreshLists(): void {
    let items = model[openTitle]?.submenu;
    for (const list of lists) {
      if (!items?.length) {
        close();
        return;
      }
      list.items = items;
      fill(list);
      items = items[list.at]?.submenu;
    }
    markTitle();
  }

  function markTitle(): void {
    for (const [index, title] of [...bar.children].entries()) {
      title.classList.toggle("open", index === openTitle);
    }
  }

  function openBar(index: number, byKey = false): void {
    close();
    const items = model[index]?.submenu;
    if (!items) return;
    openTitle = index;
    markTitle();
    const { left, bottom } = bar.children[index].getBoundingClientRect();
    openList(items, { x: left, y: bottom + 1, otherX: innerWidth });
    if (byKey) step(1);
  }

  function openPopup(request: PopupRequest): void {
    close();
    popup = request.id;
    const { item = -1, x = pointer.x, y = pointer.y } = request;
    const list = openList(request.items, { x, y, otherX: x });
    const row = list.panel.children[item] as HTMLElement | undefined;
    if (!row) return;
    mark(list, item);
    list.panel.style.top = `${Math.max(4, list.panel.offsetTop - row.offsetTop)}px`;
  }

  /** Beside its point, on the other side where the window ends. */
  function openList(items: DrawnItem[], at: { x: number; y: number; otherX: number }): List {
    if (!lists.length) {
      stage.root.append(veil);
      stage.takeKeys(onKey);
    }
    const panel = element("div", { className: "menu", role: "menu" });
    const list: List = { items, panel, at: -1 };
    fill(list);
    panel.addEventListener("mousemove", (event) => {
      // The browser also reports a pointer that rests where something new has appeared.
      if (event.movementX || event.movementY) onHover(list, placeOf(list, event));
    });
    panel.addEventListener("mousedown", (event) => {
      event.preventDefault();
      const place = placeOf(list, event);
      if (place >= 0 && place !== list.at) onHover(list, place);
    });
    panel.addEventListener("mouseup", (event) => {
      // The press that opened the menu ends over its first item, which was not meant.
      if (placeOf(list, event) !== list.at || list.at < 0) return;
      closeBelow(list);
      choose();
    });
    stage.root.append(panel);
    lists.push(list);
    const { offsetWidth: width, offsetHeight: height } = panel;
    const end = innerWidth - 4;
    const x = at.x + width <= end ? at.x : Math.min(at.otherX, end) - width;
    const y = Math.min(at.y, innerHeight - height - 4);
    panel.style.left = `${Math.max(4, x)}px`;
    panel.style.top = `${Math.max(4, y)}px`;
    return list;
  }

  function fill(list: List): void {
    const ticks = list.items.some((item) => item.type === "checkbox" || item.checked);
    list.panel.classList.toggle("ticks", ticks);
    list.panel.replaceChildren(
      ...list.items.map((item) => {
        if (item.type === "separator") return element("hr", {});
        const row = element("div", { className: "item", role: "menuitem" });
        row.setAttribute("aria-disabled", String(!item.enabled));
        if (item.checked) row.append(icon("check"));
        row.append(element("span", { className: "label" }, item.label));
        if (item.submenu) row.append(icon("right"));
        else if (item.accelerator) {
          row.append(element("span", { className: "keys" }, keysText(item.accelerator)));
        }
        return row;
      }),
    );
    if (list.at >= 0) mark(list, list.at);
  }

  /** Modifiers in the order in which the system writes them, then the key. */
  function keysText(accelerator: string): string {
    const words: Record<string, string> = mac
      ? { Ctrl: "⌃", Alt: "⌥", Shift: "⇧", CmdOrCtrl: "⌘", Cmd: "⌘", Plus: "+", Enter: "↩" }
      : { CmdOrCtrl: "Ctrl", Ctrl: "Ctrl", Alt: "Alt", Shift: "Shift", Plus: "+" };
    const order = Object.keys(words);
    const parts = accelerator.split(/\+(?=.)/);
    const key = parts.pop() ?? "";
    return [...parts.sort((a, b) => order.indexOf(a) - order.indexOf(b)), key]
      .map((word) => words[word] ?? word)
      .join(mac ? "" : "+");
  }

  function placeOf(list: List, event: Event): number {
    const row = (event.target as Element).closest(".item");
    return row ? [...list.panel.children].indexOf(row) : -1;
  }

  function mark(list: List, place: number): void {
    const isNew = list.at < 0;
    list.at = place;
    for (const [index, row] of [...list.panel.children].entries()) {
      row.classList.toggle("marked", index === place);
    }
    list.panel.children[place]?.scrollIntoView({ block: "nearest" });
    const title = isNew && list === lists[0] && model[openTitle];
    spoken.textContent = (title ? `${title.label}: ` : "") + spokenText(list.items[place]);
  }

  function spokenText(item?: DrawnItem): string {
    if (!item) return "";
    const { accelerator, checked, enabled, label, submenu, type } = item;
    const isOff = type === "checkbox" && !checked;
    const states = [checked && "checked", isOff && "not checked", submenu && "submenu"];
    const keys = !submenu && accelerator && keysText(accelerator);
    return [label, ...states, !enabled && "unavailable", keys].filter(Boolean).join(", ");
  }

  /** The way to an open submenu may lead over other items: only where the pointer rests counts. */
  function onHover(list: List, place: number): void {
    if (place < 0 || place === list.at) return;
    clearTimeout(waiting);
    if (lists.at(-1) === list) mark(list, place);
    else if (!list.items[place]) return;
    waiting = setTimeout(() => {
      if (!lists.includes(list)) return;
      closeBelow(list);
      mark(list, place);
      openSubmenu();
    }, 120);
  }

  function closeBelow(list: List): void {
    while (lists.length && lists.at(-1) !== list) lists.pop()?.panel.remove();
  }

  function openSubmenu(): boolean {
    const list = lists[lists.length - 1];
    const item = list.items[list.at];
    if (!item?.submenu || !item.enabled) return false;
    const { left, right, top } = list.panel.children[list.at].getBoundingClientRect();
    openList(item.submenu, { x: right + 2, y: top - 5, otherX: left - 2 });
    return true;
  }

  function choose(): void {
    const { items, at } = lists[lists.length - 1];
    const item = items[at];
    if (!item?.enabled || openSubmenu()) return;
    const path = lists.map((list) => list.at);
    if (openTitle >= 0) path.unshift(openTitle);
    const from = popup;
    popup = undefined;
    close();
    events.chosen(path, from);
    if (from !== undefined) events.closed(from);
  }

  function close(): void {
    clearTimeout(waiting);
    for (const list of lists) list.panel.remove();
    lists = [];
    openTitle = -1;
    markTitle();
    veil.remove();
    stage.takeKeys(undefined);
    if (popup === undefined) return;
    const closed = popup;
    popup = undefined;
    events.closed(closed);
  }

  function step(by: number, from = lists[lists.length - 1].at): void {
    const list = lists[lists.length - 1];
    const count = list.items.length;
    let place = from < 0 && by < 0 ? count : from;
    for (let tries = 0; tries < count; tries++) {
      place = (place + by + count) % count;
      if (list.items[place].type !== "separator") break;
    }
    mark(list, place);
  }

  const keyActions: Record<string, () => void> = {
    ArrowDown: () => step(1),
    ArrowUp: () => step(-1),
    Home: () => step(1, -1),
    End: () => step(-1, 0),
    Enter: choose,
    ArrowRight() {
      if (openSubmenu()) step(1);
      else if (openTitle >= 0) openBar((openTitle + 1) % model.length, true);
    },
    ArrowLeft() {
      if (lists.length > 1) closeBelow(lists[lists.length - 2]);
      else if (openTitle >= 0) openBar((openTitle - 1 + model.length) % model.length, true);
    },
    Escape() {
      if (lists.length > 1) closeBelow(lists[lists.length - 2]);
      else close();
    },
    F10: close,
    Tab: close,
  };

  function onKey(event: KeyboardEvent): void {
    const list = lists[lists.length - 1];
    const typing = typed !== "" && event.timeStamp - typedAt < 800;
    const action = keyActions[event.key];
    if (action) action();
    else if (event.key === " " && !typing) choose();
    else if (event.key.length === 1) find(list, event);
  }

  /** Typing marks the next item that begins so; the same letter again goes on to the one after. */
  function find(list: List, event: KeyboardEvent): void {
    const again = event.timeStamp - typedAt > 800 || typed === event.key;
    typed = again ? event.key : typed + event.key;
    typedAt = event.timeStamp;
    const start = again ? list.at + 1 : Math.max(list.at, 0);
    for (let tries = 0; tries < list.items.length; tries++) {
      const place = (start + tries) % list.items.length;
      const { type, label } = list.items[place];
      if (type === "separator" || !label.toLowerCase().startsWith(typed.toLowerCase())) continue;
      mark(list, place);
      return;
    }
  }

  // The page keeps its focus and its selection: copy and paste in the menus work on them.
  for (const place of [bar, veil]) {
    place.addEventListener("mousedown", (event) => event.preventDefault());
  }
  veil.addEventListener("mousedown", close);
  addEventListener("blur", (event) => event.target === window && lists.length && close(), true);
  for (const type of ["pointermove", "pointerdown"] as const) {
    addEventListener(type, ({ clientX: x, clientY: y }) => Object.assign(pointer, { x, y }), true);
  }
  addEventListener("keydown", (event) => {
    if (event.key !== "F10" || event.shiftKey || event.defaultPrevented || !model.length) return;
    event.preventDefault();
    openBar(0, true);
  });

  return {
    showBar,
    setItems,
    openPopup,
    closePopup: (id: number) => popup === id && close(),
    items: () => model,
    choose: (path: number[]) => events.chosen(path),
  };
}
