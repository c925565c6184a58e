import { expect, it, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { render } from "vitest-browser-react";
import { EntityType } from "../../app";
import { requisitions } from "../../messaging";
import type { CdmEntry } from "../connections/tree/cdm-entry";
import { TextDocument } from "./simple-editor";

const noToolbar = { navigation: [], execution: [], editor: [], auxiliary: [] };

it("edits a text without a connection, and takes names from the side bar", async () => {
  const changed = vi.fn();
  const entry = { id: "1", type: EntityType.StandaloneDocument, caption: "a.json", state: {} };
  const document = new TextDocument({
    entry: { ...entry, language: "json" } as never,
    content: { text: '{ "a": 1 }' },
    changed,
  });
  const { rerender, unmount } = await render(
    <div style={{ display: "flex", height: 400 }}>{document.render(noToolbar)}</div>,
  );
  expect(document.status.isDirty).toBe(false);
  await userEvent.keyboard("x");
  await requisitions.execute("connectionItemDefaultAction", { caption: "orders" } as CdmEntry);
  expect(await document.file.content()).toBe('xorders{ "a": 1 }');
  expect(document.status.isDirty).toBe(true);
  expect(changed).toHaveBeenCalled();

  // The caret is where it was when the tab is shown again.
  await rerender(<div />);
  await rerender(<div style={{ display: "flex", height: 400 }}>{document.render(noToolbar)}</div>);
  await userEvent.keyboard("y");
  expect(await document.file.content()).toBe('xordersy{ "a": 1 }');
  await expect.element(page.getByRole("toolbar")).toBeVisible();
  await unmount();
  await document.end();
});
