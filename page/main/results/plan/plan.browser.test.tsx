import { expect, it } from "vitest";
import { userEvent } from "vitest/browser";
import { render } from "vitest-browser-react";
import { defaultVisualExplainOptions } from "../../../base";
import { type ImageResult, ResultSet } from "../result-set";
import { colorAt, costLabel, heatMapOf } from "./heat-map";
import { ImageResultView } from "./image-result-view";
import { minimapGeometry } from "./minimap";
import { pictureFile } from "./picture-file";

const node = (cost: string, more = "", content = "") =>
  `<g data-estimated_total_cost="${cost}" ${more}><rect width="90" height="40"/>${content}</g>`;
const svg = (...nodes: string[]) =>
  `<svg xmlns="http://www.w3.org/2000/svg" width="2000" height="1500">${nodes.join("")}</svg>`;

async function show(image: Partial<ImageResult>) {
  const set = new ResultSet(
    { sql: "", options: {}, schema: "", repeatable: true },
    { tabId: "", changed() {} },
  );
  set.image = { mimeType: "image/svg+xml", data: "", ...image };
  const box = () => (
    <div style={{ display: "flex", width: 600, height: 400 }}>
      <ImageResultView resultSet={set} />
    </div>
  );
  const { container, rerender } = await render(box());
  const find = (selector: string) => container.querySelector<HTMLElement>(selector)!;
  return { set, find, redraw: () => rerender(box()), view: find(".planPicture") };
}

it("shows a plan with tooltips, and begins where the plan does", async () => {
  const details = `data-operation="Index lookup" data-rows="3" data-table_name="t" data-access_type="ref"`;
  const { find, view } = await show({
    data: svg(node("1", details, "<text>a</text>")),
    scrollToRight: true,
  });
  expect(view.scrollLeft).toBe(2000 - view.clientWidth);
  expect(find("g").dataset.tooltip).toBe(
    "Index lookup\n\nEstimated Total Cost: 1\nRows: 3\nAccess Type: ref\nTable Name: t",
  );
  expect(find("text").dataset.tooltip).toBe("inherit");
});

it("zooms the picture, and moves it by its minimap", async () => {
  const { find, redraw, set, view } = await show({ data: svg(node("1"), node("2")) });
  set.image!.zoom = 2;
  await redraw();
  expect(view.scrollWidth).toBe(4000);
  await userEvent.click(find(".minimap .map"));
  expect(view.scrollLeft).toBeGreaterThan(1500);
  expect(view.scrollLeft).toBeLessThan(2000);
  set.image!.showMinimap = false;
  await redraw();
  expect(find(".minimap")).toBeNull();
});

it.each(["dark", "light"])("shows a plan drawn for either theme in a %s one", async (theme) => {
  document.body.setAttribute("theme", theme);
  const isChanged = async (darkMode: boolean) => {
    const visualExplainOptions = { ...defaultVisualExplainOptions, darkMode };
    const { find } = await show({ data: svg(node("1")), visualExplainOptions });
    return getComputedStyle(find("svg")).filter !== "none";
  };
  expect([await isChanged(true), await isChanged(false)]).toEqual([
    theme === "light",
    theme === "dark",
  ]);
  document.body.removeAttribute("theme");
});

it("shows a picture that is no plan as an image", async () => {
  const { find } = await show({ data: svg("<rect/>") });
  expect(find(".planPicture > img")).not.toBeNull();
});

it("paints each step in the colour of its cost", () => {
  const picture = new DOMParser().parseFromString(
    svg(node("0", "", node("999")), node("x")),
    "image/svg+xml",
  ).documentElement as unknown as SVGSVGElement;
  const { highestCost, source } = heatMapOf(picture)!;
  const painted = decodeURIComponent(source).matchAll(/fill: ([^;]+);/g);
  expect(highestCost).toBe(999);
  expect(Array.from(painted, ([, color]) => color)).toEqual([
    "rgb(45, 201, 55)",
    "rgb(100, 18, 32)",
    "rgb(240, 240, 240)",
  ]);
  expect([colorAt(0), colorAt(1), colorAt(0.25)]).toEqual(["#2dc937", "#641220", "#c0bb2b"]);
});

it.each([
  [1_234_567, "1.2M"],
  [1500, "1.5K"],
  [999, "999"],
  [12.345, "12.3"],
  [10, "10.0"],
  [1.5, "1.5"],
  [2, "2"],
  [0.05, "0.05"],
  [0, "0"],
])("labels the cost %d as %s", (cost, label) => expect(costLabel(cost)).toBe(label));

it("keeps the minimap and what it marks inside their limits", () => {
  const view = { width: 600, height: 400, left: 9999, top: 0 };
  expect(minimapGeometry(view, { width: 6000, height: 400 })).toEqual({
    size: { width: 220, height: 64 },
    seen: { width: 22, height: 64, left: 198, top: 0 },
  });
  expect(minimapGeometry({ ...view, width: 0 }, { width: 6000, height: 400 })).toBeUndefined();
});

it.each([
  [{ caption: "Visual Explain Analyze", data: "<svg/>" }, "visual-explain-analyze.svg", "<svg/>"],
  [{ caption: "…", data: "data:image/png;base64,QQ==" }, "visual-explain.png", "QQ=="],
  [{ data: "data:text/x,a%20b" }, "visual-explain.img", "a b"],
])("saves %j as %s", (image, name, content) => {
  expect(pictureFile({ mimeType: "image/svg+xml", ...image })).toMatchObject({ name, content });
});
