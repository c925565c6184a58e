import type { End } from "./lifetime";

/** Those who want to hear of something, each for as long as it likes. */
export class Listeners<News extends unknown[] = []> {
  private readonly all = new Set<(...news: News) => void>();

  readonly add = (listener: (...news: News) => void): End => {
    this.all.add(listener);
    return () => this.all.delete(listener);
  };

  tell(...news: News): void {
    for (const listener of this.all) listener(...news);
  }
}
