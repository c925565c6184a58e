import type { SurfaceMessage } from "./surface";

/**
 * Keeps the page in its window: it asks before it is left, links that would open a browser tab are
 * handed to the host, and the browser's own menu does not show. Returns what gives the file that was
 * dropped last.
 */
export function guardPage(tell: (message: SurfaceMessage) => void): () => File | undefined {
  // The host answers the question at once; without it the window would close unasked.
  addEventListener("beforeunload", (event) => event.preventDefault());

  const onLink = (event: MouseEvent): void => {
    if (!event.isTrusted || event.defaultPrevented) return;
    const link = event
      .composedPath()
      .find((node) => node instanceof Element && node.matches("a[href], area[href]"));
    if (!link) return;
    const { href, target } = link as HTMLAnchorElement;
    const newWindow =
      event.type === "auxclick"
        ? event.button === 1
        : event.ctrlKey || event.metaKey || event.shiftKey || target === "_blank";
    if (!newWindow) return;
    event.preventDefault();
    tell({ type: "openOutside", url: href });
  };
  addEventListener("click", onLink);
  addEventListener("auxclick", onLink);

  addEventListener("contextmenu", (event) => {
    if (event.defaultPrevented || !event.isTrusted) return;
    event.preventDefault();
    const [target] = event.composedPath();
    const textTypes = /^(text|search|url|tel|email|password|number)$/;
    const editable =
      target instanceof HTMLInputElement
        ? textTypes.test(target.type) && !target.readOnly
        : target instanceof HTMLTextAreaElement
          ? !target.readOnly
          : target instanceof HTMLElement && target.isContentEditable;
    // What is selected elsewhere is none of this place, which may have a menu of its own.
    const selection = getSelection();
    const isSelected = selection?.toString() && selection.containsNode(target as Node, true);
    if (!editable && !isSelected) return;
    tell({ type: "editMenu", x: event.clientX, y: event.clientY, editable });
  });

  // A file dropped beside the places made for it would replace the page.
  const refuseDrop = (event: DragEvent): void => {
    if (event.defaultPrevented || !event.dataTransfer?.types.includes("Files")) return;
    event.preventDefault();
    event.dataTransfer.dropEffect = "none";
  };
  addEventListener("dragover", refuseDrop);
  addEventListener("drop", refuseDrop);

  // A page that takes a file as a link wants to know where it lies, which only the browser can tell.
  let dropped: File | undefined;
  addEventListener("drop", ({ isTrusted, dataTransfer }) => {
    if (!isTrusted || dataTransfer?.dropEffect !== "link" || !dataTransfer.files.length) return;
    [dropped] = dataTransfer.files;
    tell({ type: "fileDropped" });
  });
  return () => dropped;
}
