import { beforeEach, expect, it } from "vitest";
import { page, userEvent } from "vitest/browser";
import { render } from "vitest-browser-react";
import type { OpenDocument } from "../../main/documents/open-document";
import { schemaDiagramPage } from "./schema-diagram-page";

const canvas = page.getByRole("application");
const table = (name: string) => page.getByRole("group", { name, exact: true });
const header = (name: string) => table(name).getByText(name, { exact: true });
const handles = (name: string) => table(name).element().querySelectorAll(":scope > .handle").length;
const button = (name: string) => page.getByRole("button", { name });
const frame = () => new Promise(requestAnimationFrame);

/** Where a table stands, from the corner of the canvas. */
function placeOf(name: string) {
  const { left, top } = canvas.element().getBoundingClientRect();
  const box = table(name).element().getBoundingClientRect();
  return [box.left - left, box.top - top].map(Math.round);
}

async function drag(from: ReturnType<typeof table>, x: number, y: number) {
  await userEvent.dragAndDrop(from, canvas, {
    sourcePosition: { x: 20, y: 10 },
    targetPosition: { x, y },
  });
  // What has moved is drawn with the next frame.
  await frame();
}

let diagram: OpenDocument;
let hide: () => Promise<void>;

async function show() {
  const items = { navigation: [], execution: [], editor: [], auxiliary: [] };
  const style = { display: "flex", width: 1150, height: 780 };
  const { unmount } = await render(<div style={style}>{diagram.render(items)}</div>);
  hide = unmount;
  await frame();
}

beforeEach(async () => {
  diagram = schemaDiagramPage();
  await show();
});

it("moves all selected tables by the header of one, and keeps the diagram for its tab", async () => {
  await header("Actor").click();
  await header("Film").click({ modifiers: ["Control"] });
  const [actor, film] = [placeOf("Actor"), placeOf("Film")];
  await drag(table("Film"), film[0] + 20 - 100, film[1] + 10 - 50);
  const moved = [actor, film].map(([x, y]) => [x - 100, y - 50]);
  expect([placeOf("Actor"), placeOf("Film")]).toEqual(moved);

  await button("Move the View").click();
  await drag(canvas, 50, 40);
  const panned = placeOf("Actor");
  expect(panned).toEqual([moved[0][0] + 30, moved[0][1] + 30]);
  await hide();
  await show();
  expect([placeOf("Actor"), handles("Actor"), handles("Film")]).toEqual([panned, 8, 8]);
  await expect.element(button("Move the View")).toHaveAttribute("aria-pressed", "true");
});

it("scrolls a table by its body, and leaves it where it stands", async () => {
  const place = placeOf("Film");
  const title = table("Film").getByText("VARCHAR(255)").element();
  const before = title.getBoundingClientRect().top;
  const body = table("Film").getByText("minutes");
  await userEvent.dragAndDrop(body, table("Film"), { targetPosition: { x: 40, y: 60 } });
  await frame();
  expect(title.getBoundingClientRect().top).toBeLessThan(before - 50);
  expect([placeOf("Film"), handles("Film")]).toEqual([place, 8]);
});

it("zooms over a table, too, where its columns cannot be read from so far away", async () => {
  await header("Film").click();
  await userEvent.keyboard("{-}".repeat(10));
  await frame();
  const width = () => table("Film").element().getBoundingClientRect().width;
  const far = width();
  await userEvent.wheel(table("Film"), { direction: "up" });
  await expect.poll(width).toBeGreaterThan(far);
});

it("selects within containers, and drops it with the next selection", async () => {
  table("Customer").element().focus();
  await frame();
  await userEvent.keyboard("{Enter}");
  expect(handles("Customer")).toBe(8);
  table("Actor").element().focus();
  await userEvent.keyboard("{Enter}");
  expect([handles("Customer"), handles("Actor")]).toEqual([0, 8]);
});

it("locks tables, and lets go of keys that are released elsewhere", async () => {
  await button("Click to Lock Diagram").click();
  const place = placeOf("Actor");
  await drag(table("Actor"), 60, 60);
  expect([placeOf("Actor"), handles("Actor")]).toEqual([place, 8]);

  await userEvent.keyboard("{ >}");
  await frame();
  await expect.element(canvas).toHaveStyle({ cursor: "grab" });
  canvas.element().blur();
  await frame();
  await expect.element(canvas).toHaveStyle({ cursor: "default" });
});
