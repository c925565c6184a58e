/**
 * On Linux the middle button pastes what is selected: where the focus is, even when a tab or a button was
 * clicked, which leave it in the text that the user works on. Only a click into a text may do that.
 */
export function pasteOnlyIntoTexts(): void {
  let isInText = false;
  document.addEventListener(
    "mousedown",
    // A press can take its target away, as it does with a tab. Another one is there at its end.
    ({ target }) => (isInText = (target as Element).closest(texts) !== null),
    { capture: true },
  );
  document.addEventListener("mouseup", (event) => {
    if (event.button === 1 && !isInText) event.preventDefault();
  });
}

const texts = "input, textarea, [contenteditable], .monaco-editor";
