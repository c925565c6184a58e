import { expect, it } from "vitest";
import { render } from "vitest-browser-react";
import { GraphHost } from "./graph-host";
import type { IGraphConfiguration, IGraphOptions } from "./graph-options";

const now = { animation: { disabled: true } };
const fruits = [
  ["Month", "Sales"],
  ["January", 5],
  ["February", 10],
  ["March", -5],
];

async function show(series: IGraphConfiguration[], more: IGraphOptions = {}) {
  const box = (options: IGraphOptions) => (
    <div style={{ width: 600, height: 300 }}>
      <GraphHost options={options} />
    </div>
  );
  const { container, rerender } = await render(box({ series, ...more }));
  return {
    all: (selector: string) => [...container.querySelectorAll<SVGElement>(selector)],
    change: (next: IGraphConfiguration[]) => rerender(box({ series: next, ...more })),
  };
}

const number = (element: Element, name: string) => Number(element.getAttribute(name));

it("draws bars from 0 on, upwards and downwards, and changes them in place", async () => {
  const { all, change } = await show([{ type: "bar", id: "sales", data: fruits, ...now }]);
  const [january, february, march] = all(".bar");
  const height = number(january, "height");
  expect(number(february, "height")).toBeCloseTo(2 * height);
  expect(number(march, "height")).toBeCloseTo(height);
  expect(number(march, "y")).toBeCloseTo(number(january, "y") + height);
  expect(february.dataset.tooltip).toBe("February\n10");

  const records = [{ day: "a", count: 1, other: 7 }];
  await change([{ type: "bar", id: "sales", data: records, ...now }]);
  expect(all(".bar")).toEqual([january]);
  expect(january.dataset.tooltip).toBe("a\n1");
});

it("names only some of many narrow bars, and those in full", async () => {
  const data = Array.from({ length: 48 }, (_, index) => {
    return { day: new Date(Date.UTC(2021, 0, index + 1)).toISOString().slice(0, 10), count: 1 };
  });
  const { all } = await show([{ type: "bar", id: "days", data, ...now }]);
  const names = all(".xAxis .tick text");
  expect(names.length).toBeGreaterThan(4);
  for (const [index, name] of names.entries()) {
    expect(name.textContent).toMatch(/^2021-\d\d-\d\d$/);
    const next = names[index + 1]?.getBoundingClientRect().left ?? Infinity;
    expect(name.getBoundingClientRect().right).toBeLessThan(next);
  }
});

it("names all of some wide bars, shortened where that tells them apart", async () => {
  const products = ["Coffee grinder", "Chopping board", "Kettle", "Espresso cups, set of 4"];
  const data = [...products, "Bread knife", "Tea strainer"].map((name) => ({ name, count: 1 }));
  const { all } = await show([{ type: "bar", id: "products", data, ...now }]);
  const names = all(".xAxis .tick text").map(({ textContent }) => textContent!);
  expect(names).toHaveLength(data.length);
  expect(names[3]).toMatch(/^Espre.*…$/);
});

it("draws a line for each group, with gaps, and all zeros on the ground", async () => {
  const data = [
    { xValue: 0, yValue: 0, group: "a" },
    { xValue: 1, yValue: 0, group: "b" },
    { xValue: 2, group: "a" },
    { xValue: 3, yValue: 0, group: "a" },
    { xValue: 4, yValue: 0, group: "a" },
  ];
  const { all } = await show([{ type: "line", id: "load", curve: "Linear", data }]);
  const [first] = all(".line").map((line) => line.getAttribute("d"));
  expect(all(".line")).toHaveLength(2);
  const ground = all(".xAxis")[0]
    .getAttribute("transform")
    ?.match(/,(.*)\)/)?.[1];
  expect(first?.match(new RegExp(`M[\\d.]+,${ground}`, "g"))).toHaveLength(2);
});

it("finds the nearest point of groups that follow each other, and keeps plain numbers", async () => {
  const data = [0, 1, 2, 3, 4, 0, 1].map((xValue, index) => {
    return { xValue, yValue: 5, group: index < 5 ? "long" : "short" };
  });
  const { all } = await show([{ type: "line", id: "load", data }]);
  expect(all(".xAxis .tick")[0].textContent).toMatch(/^0/);
  const [drawing] = all(".graphHost > svg");
  const { x, y } = all(".xAxis .tick").at(-1)!.getBoundingClientRect();
  drawing.dispatchEvent(new PointerEvent("pointermove", { clientX: x + 5, clientY: y - 20 }));
  expect(all(".graphTooltip tspan").map((line) => line.textContent)).toEqual(["4.00", "5.00"]);
});

it("writes years below a line as years", async () => {
  const data = [2016, 2021, 2026].map((xValue) => ({ xValue, yValue: 1 }));
  const { all } = await show([{ type: "line", id: "years", data }]);
  expect(all(".xAxis .tick").at(-1)!.textContent).toBe("2026");
});

it("leaves room between long numbers below a line, unless their count was chosen", async () => {
  const data = [2460005.3, 2460005.53].map((xValue) => ({ xValue, yValue: 1 }));
  const viewport = { width: 600, height: 300 };
  const series = { type: "line", id: "night", data, transformation: viewport } as const;
  const { all, change } = await show([series], { viewport });
  const names = all(".xAxis .tick text").map((name) => name.getBoundingClientRect());
  expect(names.length).toBeGreaterThan(2);
  for (const [index, { right }] of names.slice(0, -1).entries()) {
    expect(right).toBeLessThan(names[index + 1].left);
  }
  await change([{ ...series, xTickCount: 12 }]);
  expect(all(".xAxis .tick")).toHaveLength(12);
});

it("draws a line of what a query answers: decimals as texts, long integers as big ones", async () => {
  const lineOf = async (yValues: unknown[]) => {
    const data = yValues.map((yValue, xValue) => ({ xValue, yValue }) as { xValue: number });
    const { all } = await show([{ type: "line", id: "prices", data }]);
    return all(".line")[0].getAttribute("d");
  };
  const missing = [undefined, undefined];
  expect(await lineOf(["9.50", "10.00", null, "", 11n])).toBe(
    await lineOf([9.5, 10, ...missing, 11]),
  );
});

it("takes the decimals of a query, which are texts", async () => {
  const data = JSON.parse('[{ "value": "1.5" }, { "value": "4.5" }]');
  const { all } = await show([{ type: "pie", id: "share", data, ...now }]);
  expect(all(".label").map((label) => label.textContent)).toEqual(["1.50", "4.50"]);
});

it("tells of the slice below the pointer, also where the line to its label begins", async () => {
  const data = [459, 505, 300, 800, 650, 420, 200, 700].map((value) => ({ value }));
  const { all } = await show([{ type: "pie", id: "share", data, ...now }]);
  const found = (all(".leader") as SVGPathElement[]).map((leader) => {
    const { x, y } = leader.getPointAtLength(0).matrixTransform(leader.getScreenCTM()!);
    return Number(document.elementFromPoint(x, y)?.getAttribute("data-tooltip"));
  });
  expect(found).toEqual(data.map(({ value }) => value));
});

it("turns slices with new values and drops series that are gone", async () => {
  const pie = (...values: number[]): IGraphConfiguration => ({
    type: "pie",
    id: "share",
    data: values.map((value) => ({ value })),
    ...now,
  });
  const { all, change } = await show([pie(1, 1), { type: "bar", id: "x", data: fruits }]);
  const [first] = all(".slice");
  const former = first.getAttribute("d");
  await change([pie(...Array.from({ length: 150 }, () => 1.5))]);
  expect(all(".slice")).toHaveLength(100);
  expect(all(".slice")[0]).toBe(first);
  expect(first.getAttribute("d")).not.toBe(former);
  expect(all(".label")[0].textContent).toBe("1.50");
  expect(all(".bar")).toEqual([]);
});

it("follows the size of its host", async () => {
  const series = [{ type: "bar", id: "sales", data: fruits, ...now }] as const;
  const { all } = await show([...series], { resizeToHost: true });
  await expect.poll(() => all(".graphHost")[0].getAttribute("viewBox")).toBe("0 0 600 300");
  expect(number(all(".graphHost > svg")[0], "width")).toBe(600);
});

it("takes no address from the options, which may stand in somebody's file", async () => {
  const address = "url(https://outside/a.svg#a)";
  const colors = [address, `var(--none, ${address})`, "u\\72l(https://outside/)", "#123456"];
  const transformation = { width: 300, style: `mask: ${address}`, mask: address };
  const data = colors.map((_, index) => ({ name: address, value: index + 1 }));
  const { all } = await show([
    { type: "pie", id: "slices", data, colors, transformation, borderColor: address, ...now },
  ]);
  const attributes = all(".graphHost, .graphHost *").flatMap((element) => [...element.attributes]);
  const found = attributes.filter(
    ({ name, value }) => /url/.test(value) && name !== "data-tooltip",
  );
  expect(found.map(({ name }) => name)).toEqual([]);
  expect(all(".slice").map((slice) => slice.getAttribute("fill"))).toEqual([
    ...["currentColor", "currentColor", "currentColor", "#123456"],
  ]);
});
