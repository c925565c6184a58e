/** An element of the page with its style classes and text. */
export function make(tag: "canvas", className?: string): HTMLCanvasElement;
export function make(tag: string, className?: string, text?: string): HTMLElement;
export function make(tag: string, className = "", text = ""): HTMLElement {
  const element = document.createElement(tag);
  element.className = className;
  element.textContent = text;
  return element;
}

/**
 * The tag decides the type of the result: "path" gives an SVGPathElement without a cast.
 */
export function makeSvg<Tag extends keyof SVGElementTagNameMap>(
  tag: Tag,
  attributes: Record<string, string | number> = {},
): SVGElementTagNameMap[Tag] {
  // Made with createElement, the same tag would be an unknown HTML element, which draws no shape.
  const element = document.createElementNS("http://www.w3.org/2000/svg", tag);
  for (const [name, value] of Object.entries(attributes)) element.setAttribute(name, `${value}`);
  return element;
}
