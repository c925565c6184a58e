import { type End, Lifetime } from "../base";

const gap = 8;

/** Keeps notifications off the buttons that the user may need next: of an open dialog, or of results. */
export function keepOffButtons(host: HTMLElement): End {
  const lifetime = new Lifetime();
  let dialog: HTMLElement | null | undefined;
  const place = () => {
    const [buttons] = [...document.querySelectorAll(".vyr.dialog > .footer")].slice(-1);
    if (buttons && buttons.parentElement !== dialog) {
      dialog = buttons.parentElement;
      sizes.observe(dialog!);
    }
    host.style.bottom = "";
    const own = host.getBoundingClientRect();
    if (own.height === 0) return;
    const rows = buttons ? [buttons] : [...document.querySelectorAll(".vyr.resultStatus")];
    const taken = rows.map((row) => row.getBoundingClientRect()).sort((a, b) => b.top - a.top);
    let lift = 0;
    for (const { bottom, left, right, top } of taken) {
      const isBeside = own.left > right || own.right < left;
      const isApart = isBeside || own.bottom - lift < top || own.top - lift > bottom;
      if (!isApart) lift = own.bottom - top + gap;
    }
    if (lift > 0) host.style.bottom = `${window.innerHeight - own.bottom + lift}px`;
  };
  const sizes = new ResizeObserver(() => requestAnimationFrame(place));
  const dialogs = new MutationObserver((changes) => {
    for (const node of changes.flatMap(({ addedNodes }) => [...addedNodes])) {
      const isPortal = node instanceof Element && node.classList.contains("portal");
      if (isPortal) dialogs.observe(node, { childList: true });
    }
    place();
  });
  sizes.observe(host);
  // Whatever floats is added to the body, and gets its content a little later.
  dialogs.observe(document.body, { childList: true });
  lifetime.own(
    () => sizes.disconnect(),
    () => dialogs.disconnect(),
  );
  lifetime.listen(window, "resize", place);
  return () => lifetime.end();
}
