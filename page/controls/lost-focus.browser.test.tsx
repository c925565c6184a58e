import { expect, test } from "vitest";
import { userEvent } from "vitest/browser";
import { render } from "vitest-browser-react";

/** A text with its results, beside a side bar. */
const page = (
  <div>
    <input id="search" />
    <div id="document">
      <input id="text" />
      <div id="results">
        <button type="button" id="first" />
        <button type="button" id="second" />
      </div>
      <div id="panel" tabIndex={-1}>
        <button type="button" id="tool" />
      </div>
    </div>
  </div>
);

test.each([
  ["from an entry to the one before", "text first second", "second", "first"],
  ["to the nearest place, not to the last", "text search first", "results", "text"],
  ["past what has gone as well", "search text first second", "document", "search"],
  ["to what stands around, where nobody was", "search tool", "tool", "panel"],
])("the keys of what goes lead %s", async (_, visited, gone, next) => {
  await render(page);
  const find = (id: string) => document.getElementById(id)!;
  for (const id of visited.split(" ")) find(id).focus();
  const parent = find(gone).parentElement!;
  const place = find(gone).nextSibling;
  const element = parent.removeChild(find(gone));
  await Promise.resolve();
  expect(document.activeElement?.id).toBe(next);
  parent.insertBefore(element, place);
});

test("who has left a text by a press beside it does not get back there", async () => {
  await render(page);
  await userEvent.click(document.getElementById("text")!);
  await userEvent.click(document.body, { position: { x: 5, y: 300 } });
  await userEvent.keyboard("a");
  expect(document.activeElement).toBe(document.body);
});
