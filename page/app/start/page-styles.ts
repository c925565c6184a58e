import { appParameters, type End, isDesktopHost } from "../../base";

/** Marks the page for the style sheets of the desktop host, and gives it the font sizes of its address. */
export function applyPageStyles(): End {
  if (isDesktopHost()) {
    const classes = ["desktopHost"];
    if (navigator.userAgent.includes("Mac")) classes.push("desktopMacHost");
    for (const element of [document.body, document.getElementById("root")]) {
      element?.classList.add(...classes);
    }
  }

  const { editorFontSize, fontSize } = appParameters;
  document.documentElement.style.fontSize = `${fontSize || 14}px`;
  if (!editorFontSize) return () => {};
  const style = document.createElement("style");
  const results = ".codeEditor .zoneHost, .resultView > .treeGrid.tabulator.resultGrid";
  style.textContent = `${results} { font-size: ${editorFontSize}px; }`;
  document.head.append(style);
  return () => style.remove();
}
