/** What the menus and dialogs in a page are drawn with. */
export type IconName = keyof typeof iconPaths;

/** Icons on a grid of 16, drawn in lines of the text's colour. */
const iconPaths = {
  check: "M3.5 8.5l3 3 6-7",
  right: "M6 4l4 4-4 4",
  up: "M8 12.5v-9M4 7.5l4-4 4 4",
  down: "M4.5 6.5L8 10l3.5-3.5",
  folder: "M1.5 4.5a1 1 0 0 1 1-1h3.2l1.6 1.7h6.2a1 1 0 0 1 1 1v6a1 1 0 0 1-1 1h-11a1 1 0 0 1-1-1z",
  newFolder:
    "M14.5 8V6.2a1 1 0 0 0-1-1H7.3L5.7 3.5H2.5a1 1 0 0 0-1 1v7.7a1 1 0 0 0 1 1H8M12.5 9.5v5M10 12h5",
  file: "M9 1.5H4a1 1 0 0 0-1 1v11a1 1 0 0 0 1 1h8a1 1 0 0 0 1-1v-8zM9 1.5v4h4",
  home: "M2 7.5L8 2l6 5.5M3.5 6.5v7h3.2v-4h2.6v4h3.2v-7",
  disk: "M2 9.5l1.8-6h8.4l1.8 6M2 9.5h12v3.5H2zM11 11.3h.8",
  hidden:
    "M1.5 8S4 3.7 8 3.7 14.5 8 14.5 8 12 12.3 8 12.3 1.5 8 1.5 8zM8 10a2 2 0 1 0 0-4 2 2 0 0 0 0 4z",
  error: "M8 14.5a6.5 6.5 0 1 0 0-13 6.5 6.5 0 0 0 0 13zM5.7 5.7l4.6 4.6M10.3 5.7l-4.6 4.6",
  warning: "M8 2L1.5 13.5h13zM8 6.5v3.2M8 11.6v.1",
};

export function icon(name: IconName): SVGElement {
  const picture = document.createElementNS("http://www.w3.org/2000/svg", "svg");
  picture.setAttribute("viewBox", "0 0 16 16");
  picture.setAttribute("class", `icon ${name}`);
  picture.setAttribute("aria-hidden", "true");
  const path = document.createElementNS("http://www.w3.org/2000/svg", "path");
  path.setAttribute("d", iconPaths[name]);
  picture.append(path);
  return picture;
}

export function element<Name extends keyof HTMLElementTagNameMap>(
  name: Name,
  properties: Partial<HTMLElementTagNameMap[Name]>,
  ...children: (Node | string)[]
): HTMLElementTagNameMap[Name] {
  const made = Object.assign(document.createElement(name), properties);
  made.append(...children);
  return made;
}
