import { colorNames } from "./color-names";

/** A colour by hue (degrees), saturation and lightness (percent) and opacity (0 to 1). */
export interface HslColor {
  hue: number;
  saturation: number;
  lightness: number;
  alpha: number;
}

/** Reads hexadecimal colours, the rgb() and hsl() functions and colour names; fails on other text. */
export function parseColor(text: string): HslColor {
  const channels = parseHex(text) ?? parseFunction(text) ?? parseName(text);
  if (!channels) throw new Error(`"${text}" is not a colour`);
  return channels;
}

export function isValidColor(text: string): boolean {
  try {
    parseColor(text);
    return true;
  } catch {
    return false;
  }
}

/** Writes "#rrggbb", with two more digits when the colour is not opaque. */
export function formatColor({ hue, saturation, lightness, alpha }: HslColor): string {
  const light = lightness / 100;
  const reach = (saturation / 100) * Math.min(light, 1 - light);
  const channel = (offset: number) => {
    const sector = (offset + hue / 30) % 12;
    return light - reach * Math.max(-1, Math.min(sector - 3, 9 - sector, 1));
  };
  const digits = [channel(0), channel(8), channel(4), ...(alpha === 1 ? [] : [alpha])].map(toHex);
  return `#${digits.join("")}`;
}

function toHex(share: number): string {
  // The tiny addend keeps an exact half, such as 135.5, from falling below itself on the way here.
  const value = Math.round(share * 255 + 1e-9);
  return Math.min(255, Math.max(0, value)).toString(16).padStart(2, "0");
}

function parseHex(text: string): HslColor | undefined {
  const digits = /^#([\da-f]{3,4}|[\da-f]{6}|[\da-f]{8})$/i.exec(text.trim())?.[1];
  if (!digits) return undefined;
  const pairs = digits.length < 6 ? [...digits].map((digit) => digit + digit) : digits.match(/../g);
  const [red, green, blue, alpha = 255] = pairs!.map((pair) => Number.parseInt(pair, 16));
  return fromRgb(red, green, blue, alpha / 255);
}

function parseFunction(text: string): HslColor | undefined {
  const match = /^(rgb|hsl)a?\(([^()]+)\)$/i.exec(text.trim());
  if (!match) return undefined;
  const parts = match[2].split(/[\s,/]+/).filter(Boolean);
  if (parts.length < 3 || parts.length > 4) return undefined;
  const values = parts.map((part) => Number(part.replace(/(%|deg)$/, "")));
  if (values.some(Number.isNaN)) return undefined;
  const [first, second, third] = values;
  const alpha = parts.length < 4 ? 1 : parts[3].endsWith("%") ? values[3] / 100 : values[3];
  if (match[1].toLowerCase() === "hsl") {
    return { hue: wrapHue(first), saturation: second, lightness: third, alpha };
  }
  const channel = (index: number) =>
    parts[index].endsWith("%") ? values[index] * 2.55 : values[index];
  return fromRgb(channel(0), channel(1), channel(2), alpha);
}

function parseName(text: string): HslColor | undefined {
  const name = text.trim().toLowerCase();
  return Object.hasOwn(colorNames, name) ? parseHex(colorNames[name]) : undefined;
}

function fromRgb(red: number, green: number, blue: number, alpha: number): HslColor {
  const [r, g, b] = [red / 255, green / 255, blue / 255];
  const max = Math.max(r, g, b);
  const range = max - Math.min(r, g, b);
  const light = max - range / 2;
  if (range === 0) return { hue: 0, saturation: 0, lightness: light * 100, alpha };
  const sector =
    max === r ? (g - b) / range : max === g ? (b - r) / range + 2 : (r - g) / range + 4;
  return {
    hue: wrapHue(sector * 60),
    saturation: ((max - light) / Math.min(light, 1 - light)) * 100,
    lightness: light * 100,
    alpha,
  };
}

export function wrapHue(degrees: number): number {
  return ((degrees % 360) + 360) % 360;
}
