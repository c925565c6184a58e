export type End = () => void;

/** Ends in one call what was begun in many places, the latest first. */
export class Lifetime {
  private readonly ends: End[] = [];

  own(...ends: End[]): void {
    this.ends.push(...ends);
  }

  /** Listens until the end. */
  listen<Event extends globalThis.Event>(
    target: EventTarget,
    type: string,
    listener: (event: Event) => void,
    options?: AddEventListenerOptions,
  ): void {
    target.addEventListener(type, listener as EventListener, options);
    this.own(() => target.removeEventListener(type, listener as EventListener, options));
  }

  end(): void {
    for (const end of this.ends.splice(0).reverse()) end();
  }
}
