/*
 * Checks ScrollableContainer in a real browser, with its layout, pointer capture and animations.
 * show() puts a fresh box on the page at half size, so pointer positions count in screen pixels
 * while scroll places count in units of the box, two to a pixel.
 */
import { expect, it } from "vitest";
import { page, userEvent } from "vitest/browser";
import { ScrollableContainer } from "./scroll-box";
import "./canvas.css";

/**
 * The box learns its content's size from a ResizeObserver, which reports during a frame; without
 * this wait it would still reckon with 0 by 0.
 */
const frames = async () => {
  for (let count = 0; count < 3; count++) await new Promise(requestAnimationFrame);
};

/** A box of 100 by 100 at half its size, as a diagram seen from further away shows it. */
async function show(width: number, height: number, fadeScrollbar = false) {
  const box = new ScrollableContainer({ fadeScrollbar });
  const sheet = document.createElement("div");
  sheet.style.cssText = `width: ${width}px; height: ${height}px; margin: -8px`;
  box.content.append(sheet);
  box.element.style.cssText += "; scale: 0.5; transform-origin: 0 0";
  document.body.replaceChildren(box.element);
  await frames();
  return box;
}

const track = (direction: string) =>
  page.elementLocator(document.querySelector(`.scrollTrack.${direction}`)!);

it.each([
  [100, 100, false, false],
  [100, 300, false, true],
  [300, 300, true, true],
])("shows bars for a content of %i by %i", async (width, height, horizontal, vertical) => {
  const box = await show(width, height);
  expect([box.isHorizontalScrollbarVisible, box.isVerticalScrollbarVisibile]).toEqual([
    horizontal,
    vertical,
  ]);
  expect(box.canScroll).toBe(horizontal || vertical);
});

it("scrolls by pages beside the thumb, by the thumb, and by the content", async () => {
  const box = await show(100, 400);
  // 45 pixels are 90 units, past the thumb at 0 to 25, so the box moves on by one page of 100.
  await track("vertical").click({ position: { x: 2, y: 45 } });
  expect(box.scrollTop).toBe(100);
  const thumb = track("vertical");
  // 5 pixels take the thumb 10 units on, from 25 to 35 of 100, which is 140 of 400.
  await userEvent.dragAndDrop(thumb, thumb, {
    sourcePosition: { x: 2, y: 15 },
    targetPosition: { x: 2, y: 20 },
  });
  expect(box.scrollTop).toBeCloseTo(140, 0);
  const content = page.elementLocator(box.element);
  // 20 pixels are 40 units back from 140. The sideways part is dropped, as there is no horizontal
  // bar.
  await userEvent.dragAndDrop(content, content, {
    sourcePosition: { x: 10, y: 10 },
    targetPosition: { x: 30, y: 30 },
  });
  expect([box.scrollLeft, Math.round(box.scrollTop)]).toEqual([0, 100]);
  box.ensureVisible(0, 350, 10, 50);
  expect(box.scrollTop).toBe(300);
});

it("lets its bars go a while after a change", async () => {
  const box = await show(100, 400, true);
  const opacity = () => Number(getComputedStyle(track("vertical").element()).opacity);
  box.scrollTop = 50;
  expect(opacity()).toBe(1);
  await expect.poll(opacity).toBe(0);
  // Starts a new fade because the first has ended; a running one would be left as it is.
  box.scrollTop = 60;
  expect(opacity()).toBe(1);
});
