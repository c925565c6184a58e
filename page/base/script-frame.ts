let frame: Promise<Window & typeof globalThis> | undefined;

/**
 * Evaluates a developer's text as one expression. The page itself may not run text as code, so this
 * happens in a hidden frame with a global scope of its own. For the communication debugger alone.
 */
export async function evaluateExpression(text: string): Promise<unknown> {
  frame ??= openFrame();
  const { eval: evaluate } = await frame;
  return evaluate(`"use strict"; (${text}\n)`);
}

function openFrame(): Promise<Window & typeof globalThis> {
  const element = document.createElement("iframe");
  element.hidden = true;
  // The host lets the documents of this name evaluate text.
  element.src = "/script-frame.html";
  return new Promise((resolve) => {
    element.onload = () => resolve(element.contentWindow as Window & typeof globalThis);
    document.body.append(element);
  });
}
