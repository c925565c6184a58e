import { formatBytes, formatCount } from "../../../base";
import type { Tile } from "./table-sizes";

interface SchemaElement extends SVGElement {
  tiles: Tile[];
}

/**
 * The sizes of all tables as areas. The tiles of a schema are one element, since a server can have
 * many thousand tables; a frame follows the pointer and tells what lies under it.
 */
export class Treemap {
  private readonly pointed = element("rect", { class: "pointedTable" });

  constructor(
    private readonly svg: SVGSVGElement,
    onSelect: (schema: string) => void,
  ) {
    svg.addEventListener("click", ({ target }) => {
      const schema = (target as Element).closest<SVGElement>("[data-schema]")?.dataset.schema;
      if (schema !== undefined) onSelect(schema);
    });
    svg.addEventListener("pointermove", this.point);
  }

  draw(map: Tile, colorOf: (schema: string) => string): void {
    this.svg.setAttribute("viewBox", `0 0 ${map.x1} ${map.y1}`);
    this.svg.replaceChildren(
      ...(map.children ?? [])
        .filter(isVisible)
        .map((schema) => drawSchema(schema, colorOf(schema.data.name))),
    );
  }

  private readonly point = ({ clientX, clientY, target }: PointerEvent): void => {
    if (target === this.pointed) return;
    const schema = (target as Element).closest<SchemaElement>("[data-schema]");
    const { x, y } = new DOMPoint(clientX, clientY).matrixTransform(
      this.svg.getScreenCTM()?.inverse(),
    );
    const tile = schema?.tiles.find(({ x0, x1, y0, y1 }) => x >= x0 && x < x1 && y >= y0 && y < y1);
    if (!schema || !tile) {
      this.pointed.remove();
      return;
    }
    setAttributes(this.pointed, {
      x: tile.x0,
      y: tile.y0,
      ...sizeOf(tile),
      "data-tooltip": tableTooltip(tile),
    });
    // New under the pointer, it brings up its tooltip.
    schema.append(this.pointed);
  };
}

function drawSchema(schema: Tile, color: string): SVGElement {
  const tiles = (schema.children ?? []).filter(isVisible);
  const group = element("g", { "data-schema": schema.data.name }) as SchemaElement;
  group.tiles = tiles;
  const ground = { d: outline(schema), fill: color, "data-tooltip": schemaTooltip(schema) };
  // Away from the colour of the texts, which also stand on the stripes.
  const stripeColor = textColor(color) === "#FFFFFF" ? "#000000" : "#FFFFFF";
  group.append(
    element("path", { class: "schemaGround", ...ground }),
    element("path", { d: tiles.map(outline).join(""), fill: color }),
    element("path", { class: "indexStripes", fill: stripeColor, d: tiles.map(stripe).join("") }),
  );

  const { height, width } = sizeOf(schema);
  const size = formatBytes(schema.data.schema?.totalBytes ?? 0);
  const hasSize = width > 170 && height > 28;
  if (width > 90 && height > 28) {
    const room = width - 16 - (hasSize ? widthOf(size) + 12 : 0);
    group.append(label(schema.x0 + 8, schema.y0 + 15, schema.data.name, room, "schemaName"));
  }
  if (hasSize) {
    group.append(label(schema.x1 - 8, schema.y0 + 15, size, width, "schemaName schemaSize"));
  }
  for (const tile of tiles) group.append(...tableLabels(tile, textColor(color)));
  return group;
}

function tableLabels(tile: Tile, color: string): SVGElement[] {
  const { table } = tile.data;
  const { height, width } = sizeOf(tile);
  if (!table) return [];
  const { dataBytes, indexBytes, totalBytes } = table;
  const lines = [
    width > 58 && height > 28 && table.table,
    width > 72 && height > 48 && formatBytes(totalBytes),
    width > 150 &&
      height > 70 &&
      `Data ${formatBytes(dataBytes)} / Index ${formatBytes(indexBytes)}`,
  ];
  return lines.flatMap((text, index) => {
    if (!text) return [];
    const line = label(tile.x0 + 6, tile.y0 + 16 + 17 * index, text, width - 12, "tableText");
    line.setAttribute("fill", color);
    return line;
  });
}

const lines = (...parts: Array<string | false | undefined>) => parts.filter(Boolean).join("\n");

function tableTooltip({ data: { table } }: Tile): string {
  if (!table) return "";
  return lines(
    `${table.schema}.${table.table}`,
    `Total: ${formatBytes(table.totalBytes)}`,
    `Data: ${formatBytes(table.dataBytes)}`,
    `Index: ${formatBytes(table.indexBytes)}`,
    table.rows !== undefined && `Rows: ${formatCount(table.rows)}`,
    table.engine && `Engine: ${table.engine}`,
  );
}

function schemaTooltip({ data: { schema } }: Tile): string {
  if (!schema) return "";
  return lines(
    schema.schema,
    `Total: ${formatBytes(schema.totalBytes)}`,
    `Data: ${formatBytes(schema.dataBytes)}`,
    `Index: ${formatBytes(schema.indexBytes)}`,
    `Tables: ${formatCount(schema.tables.length)}`,
  );
}

const sizeOf = ({ x0, x1, y0, y1 }: Tile) => ({ width: x1 - x0, height: y1 - y0 });
const isVisible = (tile: Tile) => sizeOf(tile).width >= 1 && sizeOf(tile).height >= 1;
const outline = ({ x0, x1, y0, y1 }: Tile) => `M${x0} ${y0}H${x1}V${y1}H${x0}z`;

/** Along the lower edge, as high as the share that the indexes have. */
function stripe({ data: { table }, x0, x1, y0, y1 }: Tile): string {
  if (!table?.totalBytes) return "";
  const top = y1 - (y1 - y0) * Math.min(1, table.indexBytes / table.totalBytes);
  return `M${x0} ${top.toFixed(1)}H${x1}V${y1}H${x0}z`;
}

/** Black or white, whichever reads better on a colour such as "#3b87d6". */
function textColor(color: string): string {
  const [red, green, blue] = [1, 3, 5].map((start) => {
    const channel = Number.parseInt(color.slice(start, start + 2), 16) / 255;
    return channel <= 0.04045 ? channel / 12.92 : ((channel + 0.055) / 1.055) ** 2.4;
  });
  const luminance = 0.2126 * red + 0.7152 * green + 0.0722 * blue;
  return luminance > 0.179 ? "#1D1C1D" : "#FFFFFF";
}

const ruler = document.createElement("canvas").getContext("2d");
if (ruler) ruler.font = "12px sans-serif";
const widthOf = (text: string) => ruler?.measureText(text).width ?? 0;
const letters = new Intl.Segmenter();

/** The text, or as much of it as there is room for. */
function shorten(text: string, room: number): string {
  if (widthOf(text) <= room) return text;
  const parts = Array.from(letters.segment(text), ({ segment }) => segment);
  let [low, high] = [0, parts.length];
  while (low < high) {
    const middle = Math.ceil((low + high) / 2);
    if (widthOf(`${parts.slice(0, middle).join("")}…`) <= room) low = middle;
    else high = middle - 1;
  }
  return low > 0 ? `${parts.slice(0, low).join("")}…` : "";
}

function label(x: number, y: number, text: string, room: number, className: string): SVGElement {
  const made = element("text", { x, y, class: className });
  made.textContent = shorten(text, room);
  return made;
}

function element(name: string, attributes: Record<string, string | number>): SVGElement {
  const made = document.createElementNS("http://www.w3.org/2000/svg", name);
  setAttributes(made, attributes);
  return made;
}

function setAttributes(target: SVGElement, attributes: Record<string, string | number>): void {
  for (const [name, value] of Object.entries(attributes)) target.setAttribute(name, String(value));
}
