import { KeyboardKeys } from "../../../base";

/** Which of `count` tiles a key leads to, in rows of `columns`. The same one at an edge. */
export function nextTile(key: string, index: number, count: number, columns: number): number {
  const { ArrowDown, ArrowLeft, ArrowRight, ArrowUp } = KeyboardKeys;
  const steps: Record<string, number> = {
    [ArrowLeft]: -1,
    [ArrowRight]: 1,
    [ArrowUp]: -columns,
    [ArrowDown]: columns,
  };
  if (key === "Home") return 0;
  if (key === "End") return count - 1;
  const next = index + (steps[key] ?? 0);
  // From the last full row, down leads into the incomplete one below it.
  const hasRowBelow = Math.floor(index / columns) < Math.floor((count - 1) / columns);
  if (next >= count && key === ArrowDown && hasRowBelow) return count - 1;
  return next < 0 || next >= count ? index : next;
}

/** The next tile after `index` whose caption starts with the text, going round at the end. */
export function findTile(text: string, captions: readonly string[], index: number): number {
  const wanted = text.toLocaleLowerCase();
  // A longer text may still mean the tile that the shorter one has found.
  const first = wanted.length > 1 ? index : index + 1;
  for (let step = 0; step < captions.length; step++) {
    const candidate = (Math.max(first, 0) + step) % captions.length;
    if (captions[candidate].toLocaleLowerCase().startsWith(wanted)) return candidate;
  }
  return -1;
}

/** How long after a letter the next one belongs to the same word. */
const typingPause = 1000;

/** Leads the focus from tile to tile: with the arrow keys, and to a caption that is being typed. */
export class TileFocus {
  private hasBegun = false;
  /** The tiles as they were drawn last. */
  private drawn: HTMLElement[] = [];
  private typed = "";
  private typedAt = Number.NEGATIVE_INFINITY;

  constructor(private readonly host: () => HTMLElement | null) {}

  /** Keeps exactly one tile within reach of the Tab key. Called after each drawing. */
  update(): void {
    const { tiles } = this;
    const used = tiles.find((tile) => tile.tabIndex === 0);
    const neighbour = used ? undefined : this.neighbourOfRemoved();
    const current = used ?? neighbour ?? tiles[0];
    this.drawn = tiles;
    if (!current) return;
    this.reach(current);
    // Who comes here from a tab that has closed or from the list of workspaces, or has removed a tile, can go
    // on at once.
    const isFree = document.activeElement?.matches(
      "body, #workspaceSelector:not([aria-expanded=true])",
    );
    if ((!this.hasBegun || neighbour) && isFree) {
      current.focus({ preventScroll: true });
    }
    this.hasBegun = true;
  }

  /** What follows the tile that was in use, else what stood before it. */
  private neighbourOfRemoved(): HTMLElement | undefined {
    const index = this.drawn.findIndex((tile) => tile.tabIndex === 0);
    const isThere = (tile: HTMLElement) => tile.isConnected;
    return (
      this.drawn.slice(index + 1).find(isThere) ?? this.drawn.slice(0, index).findLast(isThere)
    );
  }

  /** With more or less room the tiles change places: the one in use stays in view. */
  followLayout(): () => void {
    let width: number | undefined;
    const observer = new ResizeObserver(([{ contentRect }]) => {
      const isNew = width !== undefined && width !== contentRect.width;
      width = contentRect.width;
      const used = isNew && this.tiles.find((tile) => tile.contains(document.activeElement));
      if (used) used.scrollIntoView({ block: "nearest" });
    });
    const host = this.host();
    if (host) observer.observe(host);
    return () => observer.disconnect();
  }

  /** Puts the focus on a tile, or on the first one when that isn't there. */
  focusTile(id?: string): void {
    const { tiles } = this;
    this.focus(tiles.find((tile) => tile.id === id) ?? tiles[0]);
  }

  /** True when the key was for the tiles. */
  handleKey(event: KeyboardEvent): boolean {
    const { tiles } = this;
    const index = tiles.findIndex((tile) => tile.contains(event.target as Node));
    if (index < 0 || event.ctrlKey || event.metaKey || event.altKey) return false;

    const columns = tiles.filter(({ offsetTop }) => offsetTop === tiles[0].offsetTop).length;
    const next = nextTile(event.key, index, tiles.length, columns);
    // Whoever opens a tile or goes on with the arrow keys has finished the word.
    if (next !== index || event.key === KeyboardKeys.Enter) this.typedAt = Number.NEGATIVE_INFINITY;
    if (next !== index) {
      this.focus(tiles[next]);
      return true;
    }
    return this.type(event, index);
  }

  /** Makes the tile the one that Tab reaches, with its buttons. */
  reach(tile: HTMLElement): void {
    for (const other of this.tiles) setReachable(other, other === tile);
  }

  private type({ key, timeStamp }: KeyboardEvent, index: number): boolean {
    const isTyping = timeStamp - this.typedAt < typingPause;
    // The first small "a" opens the menu of the tile, a blank chooses it.
    if (key.length !== 1 || (!isTyping && (key === KeyboardKeys.A || key === " "))) return false;
    this.typed = isTyping ? this.typed + key : key;
    this.typedAt = timeStamp;
    const captions = this.tiles.map(
      (tile) => tile.querySelector(".tileCaption")?.textContent ?? "",
    );
    this.focus(this.tiles[findTile(this.typed, captions, index)]);
    return true;
  }

  private focus(tile: HTMLElement | undefined): void {
    if (!tile) return;
    this.reach(tile);
    tile.focus();
    tile.scrollIntoView({ block: "nearest" });
  }

  private get tiles(): HTMLElement[] {
    return Array.from(this.host()?.querySelectorAll<HTMLElement>(".connectionTile") ?? []);
  }
}

function setReachable(tile: HTMLElement, isReachable: boolean): void {
  const tabIndex = isReachable ? 0 : -1;
  if (tile.tabIndex === tabIndex) return;
  tile.tabIndex = tabIndex;
  for (const button of tile.querySelectorAll<HTMLElement>(".button")) button.tabIndex = tabIndex;
}
