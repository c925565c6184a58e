import type { RefObject } from "react";
import type { End } from "../../base";
import { requisitions } from "../../messaging";
import type { CodeEditor } from "../editor/code-editor";

/** The name of what is clicked twice in the side bar goes into the text. */
export function takeNames(editor: RefObject<CodeEditor | null>): End {
  return requisitions.register("connectionItemDefaultAction", ({ caption }) => {
    editor.current?.insertText(caption);
    editor.current?.focus();
    return true;
  });
}
