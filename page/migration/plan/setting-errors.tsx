/*
 * Shows the faults held in targetOptionErrors below the control they concern, and tells other code
 * whether such a fault can be seen. SettingErrors marks its box with the setting's name, and
 * isSettingErrorInView finds the box by that mark, so class and attribute must change in both
 * places together. Submitting relies on the answer: a fault that is not in view becomes a
 * notification.
 */
import { createElement, type ReactNode } from "react";
import { MigrationMessageLevel } from "../../../protocol/migration-records";
import type { MigrationState } from "../state";
import "./setting-errors.css";

/** What is wrong with a setting, below its control. */
export function SettingErrors({
  setting,
  state,
}: {
  setting: string;
  state: Pick<MigrationState, "targetOptionErrors">;
}): ReactNode {
  // The option was already mapped by settingOf: a fault of "database.shapeName" is held, and found
  // here, as "hosting.configTemplate".
  const errors = state.targetOptionErrors.filter(({ option }) => option === setting);
  if (errors.length === 0) return null;

  return (
    <div className="input-errors" data-setting={setting} role="alert">
      {errors.map(({ level, message, title }) => (
        <div key={`${title} ${message}`} className={`input-${level.toLowerCase()}`}>
          {level === MigrationMessageLevel.WARNING && "⚠️ "}
          {title && <h5>{settingErrorText(title)}</h5>}
          {settingErrorText(message, true)}
        </div>
      ))}
    </div>
  );
}

/** The message is before the user's eyes. */
export function isSettingErrorInView(setting: string): boolean {
  // Escaping keeps a quote or backslash in the name from ending the quoted attribute value early.
  const place = document.querySelector(`.input-errors[data-setting="${CSS.escape(setting)}"]`);
  // No box at all counts as not in view, just like a box that is not rendered because an ancestor
  // is hidden.
  return place?.checkVisibility() ?? false;
}

/** Of a message's markup only line breaks, code and lists count. All else stands there as written. */
function settingErrorText(text: string, withLists = false): ReactNode {
  const formats = withLists ? ["br", "code", "ul", "li"] : ["br", "code"];
  // Without one of these tags the text skips the parser, so an entity such as &amp; stays as
  // typed; with one, entities are decoded.
  if (!new RegExp(`<(${formats.join("|")})\\b`, "i").test(text)) return text;

  const contentOf = (parent: Node): ReactNode[] =>
    Array.from(parent.childNodes, (node, index) => {
      if (!(node instanceof Element)) return node instanceof Text ? node.data : null;
      // An element outside the list becomes a string, which React shows as text, together with any
      // listed tags inside it.
      if (!formats.includes(node.localName)) return node.outerHTML;
      const content = node.localName === "br" ? [] : contentOf(node);
      // Only the tag name and the content are carried over; attributes of the markup are dropped.
      return createElement(node.localName, { key: index }, ...content);
    });
  return contentOf(new DOMParser().parseFromString(text, "text/html").body);
}
