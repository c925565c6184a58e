import { beforeEach, expect, it, vi } from "vitest";
import { cdp, userEvent } from "vitest/browser";
import { menuChoice } from "../../../protocol/native-menus";
import { hostCommands } from "../../app/commands/commands";
import { desktopCommandRegistry } from "../../messaging";
import type { DocumentTab } from "../documents/open-document";
import { runMenuChoice, typeAhead } from "./type-ahead";

const former = Object.assign(document.createElement("input"), { ariaLabel: "Former text" });
const insertText = vi.fn();
const focus = () => former.focus();
const tab = { document: { focus, insertText } } as unknown as DocumentTab;

beforeEach(() => {
  document.body.innerHTML = '<div id="root"></div>';
  document.getElementById("root")?.append(former);
  former.value = "";
  former.focus();
  insertText.mockClear();
});

it("keeps the keys for a new text, and gives them back when none comes", async () => {
  await typeAhead(async () => {
    await userEvent.keyboard("a{Tab}b");
    return tab;
  });
  expect(insertText).toHaveBeenCalledExactlyOnceWith("a\tb");

  const failing = typeAhead(() => Promise.reject(new Error("It cannot be shown.")));
  await expect(failing).rejects.toThrow("It cannot be shown.");
  await userEvent.keyboard("c");
  expect(former.value).toBe("c");
});

it("leaves a sign to the input method until it is whole", async () => {
  const compose = (text: string) =>
    cdp().send("Input.imeSetComposition", { text, selectionStart: 1, selectionEnd: 1 });
  const typed = typeAhead(async () => {
    await compose("´");
    // As an editor does that comes into view.
    former.focus();
    return tab;
  });
  await compose("é");
  expect(insertText).not.toHaveBeenCalled();
  await cdp().send("Input.insertText", { text: "é" });
  await typed;
  expect(insertText).toHaveBeenCalledExactlyOnceWith("é");
  expect(former.value).toBe("");
  await userEvent.keyboard("b");
  expect(former.value).toBe("b");

  // Or until a click ends it.
  const clicked = typeAhead(async () => {
    await compose("´");
    return tab;
  });
  await expect.poll(() => document.getElementById("root")?.inert).toBe(true);
  await userEvent.click(document.documentElement, { position: { x: 300, y: 200 } });
  await clicked;
  await userEvent.keyboard("c");
  expect(former.value).toBe("bc");
});

it("begins before the next key behind one of the menu, which leaves the host's own to it", async () => {
  const { promise: opened, resolve: arrive } = Promise.withResolvers<DocumentTab>();
  const run = () => typeAhead(() => opened);
  const end = desktopCommandRegistry.registerProvider(
    hostCommands([{ id: "desktop.newScriptTab", title: "New SQL Script", run }], () => {}),
  );
  const chosen = ["desktop.newScriptTab", "/View/Zoom In"].map((detail) => {
    const choice = new CustomEvent(menuChoice, { detail, cancelable: true });
    runMenuChoice(choice);
    return choice.defaultPrevented;
  });
  expect(chosen).toEqual([true, false]);
  await userEvent.keyboard("x");
  arrive(tab);
  await expect.poll(() => insertText.mock.calls).toEqual([["x"]]);
  expect(former.value).toBe("");
  end();
});
