import { expect, test } from "vitest";
import { userEvent } from "vitest/browser";
import { render } from "vitest-browser-react";

/** A text with its results and the page of a tab, beside a side bar. */
const page = (
  <div>
    <input id="search" />
    <div id="document">
      <input id="text" />
      <div id="results">
        <button type="button" id="first" />
        <button type="button" id="second" />
      </div>
      <div id="panel" className="tabContent">
        <button type="button" id="tool" />
        <p id="note">Note</p>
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

test("a button keeps the keys that now stands elsewhere, but no other one of its name gets them", async () => {
  await render(page);
  const find = (id: string) => document.getElementById(id)!;
  const button = find("panel").appendChild(document.createElement("button"));
  button.id = "toggle";
  const [other, moved] = [button.cloneNode(), button.cloneNode()] as HTMLElement[];
  find("document").prepend(other);
  find("tool").focus();
  button.focus();
  button.replaceWith();
  await Promise.resolve();
  expect(document.activeElement?.id).toBe("tool");
  other.focus();
  other.replaceWith();
  find("panel").append(moved);
  await Promise.resolve();
  expect(document.activeElement).toBe(moved);
  moved.remove();
});

test("who has left a text by a press on another one does not get back there, and can scroll that", async () => {
  await render(page);
  await userEvent.click(document.getElementById("text")!);
  await userEvent.click(document.getElementById("note")!);
  await userEvent.keyboard("a");
  expect(document.activeElement).toBe(document.body);
});

test("the page of a tab gets the keys back, too", async () => {
  await render(page);
  const find = (id: string) => document.getElementById(id)!;
  for (const id of ["search", "tool"]) find(id).focus();
  find("tool").hidden = true;
  await expect.poll(() => document.activeElement?.id).toBe("panel");
  const question = document.body.appendChild(document.createElement("input"));
  question.focus();
  question.remove();
  await Promise.resolve();
  expect(document.activeElement?.id).toBe("panel");
});

test("the keys are where they were after what came and went while another window was in front", async () => {
  await render(page);
  document.getElementById("text")!.focus();
  const silence = new AbortController();
  for (const type of ["focusin", "focusout"])
    window.addEventListener(type, (event) => event.stopPropagation(), {
      capture: true,
      signal: silence.signal,
    });
  const question = document.body.appendChild(document.createElement("input"));
  question.focus();
  question.remove();
  silence.abort();
  window.dispatchEvent(new Event("focus"));
  expect(document.activeElement?.id).toBe("text");
});
