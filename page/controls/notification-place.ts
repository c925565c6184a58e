import { type End, Lifetime } from "../base";

const gap = 8;

/** Keeps notifications off the buttons of an open dialog: they may be what the user needs next. */
export function keepOffButtons(host: HTMLElement): End {
  const lifetime = new Lifetime();
  let dialog: HTMLElement | null | undefined;
  const place = () => {
    const [buttons] = [...document.querySelectorAll(".vyr.dialog > .footer")].slice(-1);
    host.style.bottom = "";
    if (!buttons) return;
    if (buttons.parentElement !== dialog) {
      dialog = buttons.parentElement;
      sizes.observe(dialog!);
    }
    const own = host.getBoundingClientRect();
    const taken = buttons.getBoundingClientRect();
    const isApart =
      own.height === 0 ||
      own.bottom < taken.top ||
      own.top > taken.bottom ||
      own.left > taken.right ||
      own.right < taken.left;
    if (!isApart) host.style.bottom = `${window.innerHeight - taken.top + gap}px`;
  };
  const sizes = new ResizeObserver(() => requestAnimationFrame(place));
  const dialogs = new MutationObserver(place);
  sizes.observe(host);
  // Whatever floats is added to the body.
  dialogs.observe(document.body, { childList: true });
  lifetime.own(
    () => sizes.disconnect(),
    () => dialogs.disconnect(),
  );
  lifetime.listen(window, "resize", place);
  return () => lifetime.end();
}
