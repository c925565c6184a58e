import type { MenuList } from "./menu-list";
import type { Menus } from "./menus";

/** In milliseconds. Who presses longer draws the pointer to the item that he means. */
const longestClick = 300;

/** What the pointer does in the open lists of a menu. */
export class MenuPointer {
  /** Where it was last: a popup menu may open there. */
  x = 0;
  y = 0;
  /** When the page was pressed, which may have opened a menu. A press in that ends this. */
  private pressedAt = Number.NEGATIVE_INFINITY;
  private resting: ReturnType<typeof setTimeout> | undefined;

  constructor(private readonly menus: Menus) {
    // Of a press beside an open menu, the window hears only the request for the next one.
    for (const type of ["pointermove", "pointerdown", "contextmenu"] as const) {
      addEventListener(type, ({ clientX: x, clientY: y }) => Object.assign(this, { x, y }), true);
    }
    const onPress = ({ timeStamp }: Event) => Object.assign(this, { pressedAt: timeStamp });
    addEventListener("pointerdown", onPress, true);
  }

  follow(list: MenuList): void {
    const { menus } = this;
    const { panel } = list;
    panel.addEventListener("mousemove", (event) => {
      // The browser also reports a pointer that rests where something new has appeared.
      if (event.movementX || event.movementY) this.hover(list, list.placeOf(event));
    });
    panel.addEventListener("mousedown", (event) => {
      event.preventDefault();
      // Not 0, when the page began: a choice soon after that would be taken for the end of a click.
      this.pressedAt = Number.NEGATIVE_INFINITY;
      const place = list.placeOf(event);
      if (place < 0 || place === list.at) return;
      // Who presses means this item, also before the pointer has rested on it.
      menus.closeBelow(list);
      list.mark(place);
    });
    panel.addEventListener("mouseup", (event) => {
      // The click that opened the menu ends over its first item, which was not meant.
      if (event.timeStamp - this.pressedAt < longestClick) return;
      if (list.placeOf(event) !== list.at || list.at < 0) return;
      menus.closeBelow(list);
      menus.choose();
    });
  }

  /** What opens or closes a list otherwise comes first. */
  forget(): void {
    clearTimeout(this.resting);
  }

  /** The way to an open submenu may lead over other items: only where the pointer rests counts. */
  private hover(list: MenuList, place: number): void {
    if (place < 0 || place === list.at) return;
    const { menus } = this;
    this.forget();
    if (menus.last === list) list.mark(place);
    this.resting = setTimeout(() => {
      menus.closeBelow(list);
      list.mark(place);
      menus.openSubmenu();
    }, 120);
  }
}
