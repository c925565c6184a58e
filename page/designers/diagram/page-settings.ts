/** Width and height in millimetres, upright. */
const pageFormats = {
  A3: [297, 420],
  A4: [210, 297],
  A5: [148, 210],
  A6: [105, 148],
  B4: [250, 353],
  B5: [176, 250],
  B6: [125, 176],
  C4: [229, 324],
  C5: [162, 229],
  C6: [114, 162],
  Letter: [216, 279],
  Legal: [216, 356],
  Tabloid: [279, 432],
  Executive: [184, 267],
} as const;

type PageFormat = keyof typeof pageFormats;

/** The paper behind a diagram. */
export class PageSettings {
  readonly name: PageFormat;

  private scaleFactor = 2;
  private margins = { left: 0, top: 0, right: 0, bottom: 0 };

  constructor(
    formatName = "A4",
    private readonly orientation = "portrait",
  ) {
    this.name = Object.hasOwn(pageFormats, formatName) ? (formatName as PageFormat) : "A4";
  }

  /** With a factor of 1, five units of the diagram are a millimetre. */
  get scale(): number {
    return this.scaleFactor;
  }

  set scale(factor: number) {
    if (!(factor > 0)) throw new Error("Scale factor must be greater than zero.");
    this.scaleFactor = factor;
  }

  get pageWidth(): number {
    return pageFormats[this.name][this.orientation === "landscape" ? 1 : 0];
  }

  get pageHeight(): number {
    return pageFormats[this.name][this.orientation === "landscape" ? 0 : 1];
  }

  getMargins(): { left: number; top: number; right: number; bottom: number } {
    return { ...this.margins };
  }

  setMargins(left: number, top: number, right: number, bottom: number): void {
    this.margins = { left, top, right, bottom };
  }
}
