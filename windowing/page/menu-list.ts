import { element, icon } from "./draw";
import { keysText } from "./item-texts";
import type { DrawnItem } from "./menus";

/** One open list of a menu: what it shows, and which of its items is marked. */
export class MenuList {
  readonly panel = element("div", { className: "menu", role: "menu" });
  /** The place of the marked item. */
  at = -1;
  private typed = "";
  private typedAt = 0;

  constructor(
    private items: DrawnItem[],
    private readonly mac: boolean,
    private readonly onMarked: (item: DrawnItem | undefined, isFirst: boolean) => void,
  ) {
    this.show(items);
  }

  get marked(): DrawnItem | undefined {
    return this.items[this.at];
  }

  show(items: DrawnItem[]): void {
    const { marked } = this;
    this.items = items;
    const ticks = items.some(({ checked, type }) => type === "checkbox" || checked);
    this.panel.classList.toggle("ticks", ticks);
    this.panel.replaceChildren(...items.map((item) => this.row(item)));
    // It may stand elsewhere by now, or have gone.
    if (marked) this.mark(items.findIndex(({ id }) => id === marked.id));
  }

  /** Beside a point, on the other side where the window ends. */
  stand(at: { x: number; y: number; otherX: number }): void {
    const { offsetWidth: width, offsetHeight: height, style } = this.panel;
    const end = innerWidth - 4;
    const x = at.x + width <= end ? at.x : Math.min(at.otherX, end) - width;
    const y = Math.min(at.y, innerHeight - height - 4);
    style.left = `${Math.max(4, x)}px`;
    style.top = `${Math.max(4, y)}px`;
  }

  /** The place of the item that an event is about; -1 between items. */
  placeOf(event: Event): number {
    const row = (event.target as Element).closest(".item");
    return row ? [...this.panel.children].indexOf(row) : -1;
  }

  mark(place: number): void {
    const isFirst = this.at < 0;
    this.at = place;
    for (const [index, row] of [...this.panel.children].entries()) {
      row.classList.toggle("marked", index === place);
    }
    this.panel.children[place]?.scrollIntoView({ block: "nearest" });
    this.onMarked(this.marked, isFirst);
  }

  /** Marks the next item that is none of the lines between them. */
  step(by: number, from = this.at): void {
    const count = this.items.length;
    let place = from < 0 && by < 0 ? count : from;
    for (let tries = 0; tries < count; tries++) {
      place = (place + by + count) % count;
      if (this.items[place].type !== "separator") break;
    }
    this.mark(place);
  }

  isTyping({ timeStamp }: KeyboardEvent): boolean {
    return this.typed !== "" && timeStamp - this.typedAt < 800;
  }

  /** Typing marks the next item that begins so; the same letter again goes on to the one after. */
  type(event: KeyboardEvent): void {
    const { key, timeStamp } = event;
    const isNew = !this.isTyping(event) || this.typed === key;
    this.typed = isNew ? key : this.typed + key;
    this.typedAt = timeStamp;
    const start = isNew ? this.at + 1 : Math.max(this.at, 0);
    const count = this.items.length;
    for (let tries = 0; tries < count; tries++) {
      const place = (start + tries) % count;
      const { label, type } = this.items[place];
      if (type === "separator") continue;
      if (!label.toLowerCase().startsWith(this.typed.toLowerCase())) continue;
      this.mark(place);
      return;
    }
  }

  private row(item: DrawnItem): HTMLElement {
    const { accelerator, checked, enabled, label, submenu, type } = item;
    if (type === "separator") return element("hr", {});
    const row = element("div", { className: "item", role: "menuitem" });
    row.ariaDisabled = String(!enabled);
    if (checked) row.append(icon("check"));
    row.append(element("span", { className: "label" }, label));
    if (submenu) row.append(icon("right"));
    else if (accelerator) {
      row.append(element("span", { className: "keys" }, keysText(accelerator, this.mac)));
    }
    return row;
  }
}
