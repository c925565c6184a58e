import type {
  ChannelChange,
  ChannelChanges,
  ColorAdjustment,
  ColorAdjustments,
} from "./app-colors";
import { colorAdjustments } from "./app-colors";
import { formatColor, type HslColor, parseColor, wrapHue } from "./css-color";
import type { ThemeType } from "./theme-document";

type Colors = Record<string, string>;

/** Derives colours from those of a theme by references and small changes of a channel. */
export class ColorManipulator {
  readonly colorAdjustments = colorAdjustments;

  /** The colours that the table yields; keys without a base colour are left out. */
  getAdjustedColors(colors: Colors, table: ColorAdjustments, type: ThemeType): Colors {
    const adjusted: Colors = {};
    for (const key of Object.keys(table)) {
      const entry = this.resolveColorAdjustment(colors, table, key);
      if (typeof entry === "string") {
        adjusted[key] = entry;
      } else if (entry) {
        const base = colors[entry.baseColorKey];
        const changes = entry.colorAdjustment[type];
        if (base && changes) adjusted[key] = this.calculateHsl(base, changes);
      }
    }
    return adjusted;
  }

  /** Follows references to a change or a colour text. */
  resolveColorAdjustment(
    colors: Colors,
    table: ColorAdjustments,
    key: string,
  ): ColorAdjustment | undefined {
    const entry = table[key];
    if (entry === undefined) return undefined;
    if (typeof entry === "object" && entry !== null) {
      if (entry.baseColorKey.startsWith("$")) {
        throw new Error(
          `Variables as a baseColorKey are not supported, "${entry.baseColorKey}" provided`,
        );
      }
      return entry;
    }
    if (typeof entry !== "string" || !entry.startsWith("$")) {
      throw new Error(
        `Color adjustment config has to be either object or variable, "${entry}" provided`,
      );
    }
    const reference = entry.slice(1);
    if (Object.hasOwn(table, reference))
      return this.resolveColorAdjustment(colors, table, reference);
    return colors[reference];
  }

  calculateHsl(text: string, changes: ChannelChanges): string {
    const color = parseColor(text);
    return formatColor({
      hue: changes.hue ? wrapHue(color.hue + changes.hue.absolute) : color.hue,
      saturation: change(color, "saturation", changes.saturation, 100),
      lightness: change(color, "lightness", changes.lightness, 100),
      alpha: change(color, "alpha", changes.alpha, 1),
    });
  }
}

function change(
  color: HslColor,
  channel: "saturation" | "lightness" | "alpha",
  by: ChannelChange | undefined,
  limit: number,
): number {
  const value = color[channel];
  const changed =
    by?.relative !== undefined ? value * (1 + by.relative) : value + (by?.absolute ?? 0);
  return Math.min(limit, Math.max(0, changed));
}
