/*
 * Samples a running frame count every 500 ms and shows the rate as text and as a small curve. The
 * timer starts with the object and keeps calling update(), which measures against the sample
 * before, until dispose() stops it.
 */
import { make, makeSvg } from "./elements";

const maxHistory = 30;

/** Shows how many frames a canvas draws. At rest there are none. */
export class PerformanceOverlay {
  readonly element = make("div", "performanceOverlay");

  private readonly text = make("span", "", "FPS: 0");
  private readonly line = makeSvg("polyline");
  private readonly history: number[] = [];
  private lastCount = 0;
  private lastTime = performance.now();
  private readonly timer = setInterval(() => this.update(), 500);

  constructor(private readonly framesDrawn: () => number) {
    this.lastCount = framesDrawn();
    const curve = makeSvg("svg");
    curve.append(this.line);
    this.element.append(this.text, curve);
  }

  dispose(): void {
    clearInterval(this.timer);
    this.element.remove();
  }

  private update(): void {
    const count = this.framesDrawn();
    const time = performance.now();
    // Elapsed time is in milliseconds: 15 more frames within 500 ms give 1000 * 15 / 500 = 30.
    const reading = Math.round((1000 * (count - this.lastCount)) / (time - this.lastTime));
    this.lastCount = count;
    this.lastTime = time;
    this.history.push(reading);
    if (this.history.length > maxHistory) this.history.shift();
    this.text.textContent = `FPS: ${reading}`;
    // A reading of 60 lies at y = 30, one of 0 at y = 50.
    const points = this.history.map((each, index) => [
      10 + (index / maxHistory) * 80,
      50 - (each / 60) * 20,
    ]);
    this.line.setAttribute("points", points.join(" "));
  }
}
