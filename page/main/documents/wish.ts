import type { DocumentTab } from "./open-document";
import type { Workspace } from "./workspaces";

/** What the user sees, and what was wished for last. */
interface View {
  readonly tab?: DocumentTab;
  readonly workspace: Workspace;
  latestWish?: Wish;
  /** A list, a dialog or a text that the user is at. */
  inHand?(): unknown;
}

/**
 * Something that the user has asked for and that may come late. It is shown while he waits for it, and
 * opens behind what he has gone on to.
 */
export class Wish {
  /** Where he was. */
  readonly workspace: Workspace;
  private place!: readonly unknown[];
  private inHand: unknown;

  constructor(
    private readonly view: View,
    /** What he calls it. The tab of a new text has another name. */
    readonly name?: string,
  ) {
    this.workspace = view.workspace;
    this.renew();
  }

  /** He has neither gone elsewhere since, nor typed on, nor begun or asked for anything else. */
  get isAwaited(): boolean {
    const { now, place, view } = this;
    const inHand = view.inHand?.();
    if (inHand && inHand !== this.inHand) return false;
    return view.latestWish === this && now.every((each, index) => each === place[index]);
  }

  /** Asked for once more. */
  renew(): void {
    this.view.latestWish = this;
    this.follow();
  }

  /** A part of it has come into view. */
  follow(): void {
    this.place = this.now;
    this.inHand = this.view.inHand?.();
  }

  private get now(): readonly unknown[] {
    const { tab, workspace } = this.view;
    // The tab stays the same when its workspace becomes part of another.
    return [tab ?? workspace.id, tab?.document.file?.version];
  }
}
