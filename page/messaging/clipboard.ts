/** Cut, copy and paste for the native edit menu, which knows no text field of the page. */

type TextField = HTMLInputElement | HTMLTextAreaElement;

function focusedField(): TextField | undefined {
  const element = document.activeElement;
  const isField = element instanceof HTMLInputElement || element instanceof HTMLTextAreaElement;
  return isField ? element : undefined;
}

export function pasteText(text: string): void {
  const field = focusedField();
  if (field) replaceSelection(field, text);
}

/** Copies what is selected in the focused field, or else in the document. */
export async function cutOrCopy(cut: boolean): Promise<void> {
  const field = focusedField();
  if (field?.type === "password") return;
  const text = field ? selectedText(field) : document.getSelection()?.toString();
  if (!text) return;
  await writeToClipboard(text);
  if (cut && field) replaceSelection(field, "");
}

function selectedText(field: TextField): string {
  return field.value.slice(field.selectionStart ?? 0, field.selectionEnd ?? 0);
}

/** Edits as if the user typed: the field tells of it, and the user can undo it. */
function replaceSelection(field: TextField, text: string): void {
  if (field.disabled || field.readOnly) return;
  field.focus();
  document.execCommand(text ? "insertText" : "delete", false, text);
}

export async function writeToClipboard(text: string): Promise<void> {
  if (window.isSecureContext) {
    await navigator.clipboard.writeText(text);
    return;
  }
  const area = document.createElement("textarea");
  area.value = text;
  area.style.position = "fixed";
  document.body.append(area);
  area.focus();
  area.select();
  document.execCommand("copy");
  area.remove();
}
