/** Work shorter than this is never told. */
const delay = 500;

interface Work {
  text: string;
  /** The workspace that waits; without one, all do. */
  place?: string;
  isLong: boolean;
}

/** What goes on while the user has to wait. */
export class Progress {
  private readonly works = new Set<Work>();

  constructor(private readonly redraw: () => unknown) {}

  /** What a workspace waits for; undefined while there is nothing. */
  textAt(workspaceId: string): string | undefined {
    const isThere = ({ isLong, place = workspaceId }: Work) => isLong && place === workspaceId;
    return Array.from(this.works).findLast(isThere)?.text;
  }

  /** The work can tell how far it is. Loaders end without a text, which is no news. */
  async during<Result>(
    text: string,
    run: (tell: (news?: string | Error) => void) => Promise<Result>,
    place?: string,
  ): Promise<Result> {
    const work: Work = { text, place, isLong: false };
    const change = (news: Partial<Work>) => {
      Object.assign(work, news);
      if (work.isLong) this.redraw();
    };
    this.works.add(work);
    const timer = setTimeout(() => change({ isLong: true }), delay);
    try {
      return await run((news) => news && change({ text: String(news) }));
    } finally {
      clearTimeout(timer);
      this.works.delete(work);
      change({});
    }
  }
}
