import { Lifetime } from "../base";

/**
 * Scrolls a strip of tabs that is longer than its room: with a slim slider, with the wheel, and to
 * the selected tab.
 */
export class TabStrip {
  private readonly lifetime = new Lifetime();
  private lastPointerX?: number;

  constructor(
    private readonly area: HTMLElement,
    private readonly slider: HTMLElement,
  ) {
    this.lifetime.listen(slider, "pointerdown", this.startTracking);
    this.lifetime.listen(slider, "pointermove", this.track);
    this.lifetime.listen(slider, "pointerup", this.stopTracking);
    this.lifetime.listen(area, "wheel", this.scrollWithWheel, { passive: false });
    this.lifetime.listen(area, "scroll", this.moveSlider);
  }

  dispose(): void {
    this.lifetime.end();
  }

  /** Fits the slider to what can be seen of the strip. */
  layout(): void {
    const { clientWidth, scrollWidth } = this.area;
    const isTooLong = scrollWidth > clientWidth;
    this.slider.style.display = isTooLong ? "" : "none";
    this.slider.style.width = isTooLong ? `${clientWidth ** 2 / scrollWidth}px` : "";
    this.moveSlider();
  }

  reveal(tab: Element): void {
    const room = this.area.getBoundingClientRect();
    const { left, right } = tab.getBoundingClientRect();
    if (left < room.left) {
      this.area.scrollLeft -= room.left - left;
    } else if (right > room.right) {
      this.area.scrollLeft += right - room.right;
    }
    this.moveSlider();
  }

  private moveSlider = (): void => {
    const { clientWidth, scrollLeft, scrollWidth } = this.area;
    this.slider.style.left = `${(scrollLeft * clientWidth) / scrollWidth}px`;
  };

  /** Most wheels turn one way only, and there is nothing to see above or below. */
  private scrollWithWheel = (event: WheelEvent): void => {
    const { deltaX, deltaY } = event;
    const former = this.area.scrollLeft;
    this.area.scrollLeft += deltaX || deltaY;
    // What lies around the tabs stays then.
    if (this.area.scrollLeft !== former) event.preventDefault();
  };

  private startTracking = (event: PointerEvent): void => {
    if (event.buttons === 1) {
      this.lastPointerX = event.clientX;
      this.slider.setPointerCapture(event.pointerId);
    }
  };

  private track = (event: PointerEvent): void => {
    if (this.lastPointerX === undefined) return;

    const { clientWidth, scrollWidth } = this.area;
    const travel = clientWidth - this.slider.offsetWidth;
    const moved = this.slider.offsetLeft + event.clientX - this.lastPointerX;
    const position = Math.min(Math.max(moved, 0), travel);
    this.lastPointerX = event.clientX;
    this.slider.style.left = `${position}px`;
    this.area.scrollLeft = ((scrollWidth - clientWidth) * position) / travel;
  };

  private stopTracking = (event: PointerEvent): void => {
    this.lastPointerX = undefined;
    this.slider.releasePointerCapture(event.pointerId);
  };
}
