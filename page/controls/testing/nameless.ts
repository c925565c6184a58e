import axe from "axe-core";

/** What opens over the page, and closes again before its test ends. */
const passing = "[role=dialog], [role=menu], [role=listbox]";

/** Without names, roles and states, a screen reader says nothing of what is there. */
const rules = [
  ...["aria-command-name", "aria-dialog-name", "aria-input-field-name", "aria-progressbar-name"],
  ...["aria-tab-name", "aria-toggle-field-name", "aria-treeitem-name", "button-name"],
  ...["image-alt", "label", "link-name", "role-img-alt", "select-name", "svg-img-alt"],
  ...["aria-allowed-attr", "aria-required-attr", "aria-valid-attr", "aria-valid-attr-value"],
  ...["aria-hidden-focus", "aria-required-children", "aria-required-parent", "aria-roles"],
];

const checked = new WeakSet<Element>();
const closed = document.createElement("div");

new MutationObserver((records) => {
  for (const node of records.flatMap(({ removedNodes }) => [...removedNodes])) {
    if (!(node instanceof Element)) continue;
    for (const part of [node, ...node.querySelectorAll(passing)]) {
      if (part.matches(passing) && !checked.has(part)) closed.append(part.cloneNode(true));
      checked.add(part);
    }
  }
}).observe(document, { childList: true, subtree: true });

/** What a screen reader could not name on this page, or on what has been open since the last time. */
export async function findNameless(): Promise<string[]> {
  for (const part of document.querySelectorAll(passing)) checked.add(part);
  document.body.append(closed);
  const { violations } = await axe.run(
    // The editor component's own parts are its own.
    { include: ["body"], exclude: [".monaco-editor"] },
    { runOnly: rules, resultTypes: ["violations"], preload: false, selectors: false },
  );
  closed.remove();
  closed.replaceChildren();
  return violations.flatMap(({ id, nodes }) => nodes.map(({ html }) => `${id}: ${html}`));
}
