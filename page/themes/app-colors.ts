import type { ThemeType } from "./theme-document";

/** The prompts of the code editor's blocks, by language. */
export const editorPromptColors: Record<string, string> = {
  "editorPrompt.primary.js": "#ffe100",
  "editorPrompt.primary.py": "#3776AB",
  "editorPrompt.primary.sql": "#db8f00",
  "editorPrompt.primary.text": "#009738",
  "editorPrompt.primary.ts": "#529BBA",
  "editorPrompt.secondary.js": "#ffe100",
  "editorPrompt.secondary.py": "#3776AB",
  "editorPrompt.secondary.sql": "#db8f00",
  "editorPrompt.secondary.text": "#009738",
  "editorPrompt.secondary.ts": "#529BBA",
};

/** Colours of our own that a theme need not carry. */
export const appColorDefaults: Record<ThemeType, Record<string, string>> = {
  dark: {
    "connectionTile.activeBackground": "#123E54",
    "connectionTile.activeBorder": "#2D9BD2",
    "connectionTile.activeForeground": "#DDDDDD",
    "connectionTile.background": "#123F54",
    "connectionTile.border": "#2A93C6",
    "connectionTile.foreground": "#DDDDDD",
    "connectionTile.hoverBackground": "#1B5E7F",
    "connectionTileCreateNew.activeBackground": "#2C2C2C",
    "connectionTileCreateNew.activeBorder": "#3D3D3D",
    "connectionTileCreateNew.activeForeground": "#DDDDDD",
    "connectionTileCreateNew.background": "#2E2E2E",
    "connectionTileCreateNew.border": "#444444",
    "connectionTileCreateNew.foreground": "#DDDDDD",
    "connectionTileCreateNew.hoverBackground": "#444444",
    "connectionTileBack.activeBackground": "#2C2C2C",
    "connectionTileBack.activeBorder": "#3D3D3D",
    "connectionTileBack.activeForeground": "#DDDDDD",
    "connectionTileBack.background": "#2E2E2E",
    "connectionTileBack.border": "#444444",
    "connectionTileBack.foreground": "#DDDDDD",
    "connectionTileBack.hoverBackground": "#444444",
    "connectionTileGroup.activeBackground": "#2C2C2C",
    "connectionTileGroup.activeBorder": "#3D3D3D",
    "connectionTileGroup.activeForeground": "#DDDDDD",
    "connectionTileGroup.background": "#DE7600",
    "connectionTileGroup.border": "#EE9020",
    "connectionTileGroup.foreground": "#DDDDDD",
    "connectionTileGroup.hoverBackground": "#EE9020",
    "administration.statusWarningBackground": "#DDB400",
    "administration.statusWarningForeground": "#FFFFFF",
    "button.defaultBackground": "#1177BB",
    "button.defaultForeground": "#FFFFFF",
    "list.sortIndicatorForeground": "#0D66A2",
    "sideBar.markerBackground": "#AB5A00",
    "statusBarItem.okBackground": "#5ad15a",
    "text.captionForeground": "#DFDFDF",
  },
  light: {
    "connectionTile.activeBackground": "#ABD7ED",
    "connectionTile.activeBorder": "#42A5D7",
    "connectionTile.activeForeground": "#575760",
    "connectionTile.background": "#C0E1F2",
    "connectionTile.border": "#6CB9E0",
    "connectionTile.foreground": "#575760",
    "connectionTile.hoverBackground": "#AAD6ED",
    "connectionTileCreateNew.activeBackground": "#D6D6DB",
    "connectionTileCreateNew.activeBorder": "#B4B4BB",
    "connectionTileCreateNew.activeForeground": "#575760",
    "connectionTileCreateNew.background": "#E4E4E7",
    "connectionTileCreateNew.border": "#B4B4BB",
    "connectionTileCreateNew.foreground": "#575760",
    "connectionTileCreateNew.hoverBackground": "#CCCCCC",
    "connectionTileBack.activeBackground": "#D6D6DB",
    "connectionTileBack.activeBorder": "#B4B4BB",
    "connectionTileBack.activeForeground": "#575760",
    "connectionTileBack.background": "#E4E4E7",
    "connectionTileBack.border": "#B4B4BB",
    "connectionTileBack.foreground": "#575760",
    "connectionTileBack.hoverBackground": "#CCCCCC",
    "connectionTileGroup.activeBackground": "#2C2C2C",
    "connectionTileGroup.activeBorder": "#3D3D3D",
    "connectionTileGroup.activeForeground": "#CCCCCC",
    "connectionTileGroup.background": "#FFB866",
    "connectionTileGroup.border": "#F1A241",
    "connectionTileGroup.foreground": "#444444",
    "connectionTileGroup.hoverBackground": "#EE9020",
    "administration.statusWarningBackground": "#E6A532",
    "administration.statusWarningForeground": "#FFFFFF",
    "button.defaultBackground": "#1177BB",
    "button.defaultForeground": "#FFFFFF",
    "list.sortIndicatorForeground": "#007ACC",
    "sideBar.markerBackground": "#AB5A00",
    "statusBarItem.okBackground": "#388a34",
    "text.captionForeground": "#1D1C1D",
  },
};

/** The migration window looks the same under every theme. */
export const migrationColors: Record<string, string> = {
  "migration.databaseDiagram.background": "#e1dfdd",
  "migration.location.background": "#F5F4F2",
  "migration.border": "#9b9b9c",
  "migration.productionDbCloud.background": "#e6d6c5",
  "migration.productionDbCloud.border": "#b58e70",
  "migration.export.arrow": "#f0d5c2",
  "migration.data.arrow": "#f0d5c2",
  "migration.export.color": "#ffffff",
  "migration.import.arrow": "#f0d5c2",
  "migration.import.color": "#ffffff",
  "migration.ostraReplication.arrow": "#c6b4bd",
  "migration.ostraReplication.color": "#ffffff",
  "migration.productionDbLocal.background": "#cadfe8",
  "migration.productionDbLocal.border": "#96cde5",
  "migration.jumpHost.background": "#d4d2d9",
  "migration.jumpHost.border": "#aEa6a0",
  "migration.checkmark.color": "#ffffff",
  "migration.tile.color": "#ffffff",
  "migration.steps.accordion.hr": "#e3b950",
  "migration.steps.noNimbraAccess.color": "red",
};

/** "$" and the key of the colour to take, or a change of another colour. */
export type ColorAdjustment =
  string | { baseColorKey: string; colorAdjustment: Partial<Record<ThemeType, ChannelChanges>> };

export interface ChannelChanges {
  /** Degrees. */
  hue?: { absolute: number };
  saturation?: ChannelChange;
  lightness?: ChannelChange;
  /** The opacity, 0 to 1. */
  alpha?: ChannelChange;
}

/** `relative` is a share of the present value, `absolute` is added to it; `relative` wins. */
export interface ChannelChange {
  relative?: number;
  absolute?: number;
}

export type ColorAdjustments = Record<string, ColorAdjustment>;

/** These keys follow the theme's own colours where the theme lacks them. */
export const fixedColorReferences: ColorAdjustments = {
  "dropdown.listBackground": "$dropdown.background",
  "statusBar.background": "$panel.background",
  "scrollbarSlider.background": "$resultView.headerForeground",
};

export const colorAdjustments: ColorAdjustments = {
  background: "$editor.background",
  "selection.background": "$editor.selectionBackground",
  "editorZone.foreground": "$editor.foreground",
  "resultZone.foreground": "$editor.foreground",
  "tag.background": "$badge.background",
  "tag.foreground": "$badge.foreground",
  "tooltip.background": "$dropdown.background",
  "tooltip.border": "$dropdown.border",
  "tooltip.foreground": "$dropdown.foreground",
  "editorZone.background": {
    baseColorKey: "editor.background",
    colorAdjustment: {
      dark: { lightness: { absolute: -4 } },
      light: { lightness: { absolute: -8 } },
    },
  },
  "editorPrompt.result": "$editorZone.background",
  "list.headerBackground": "$list.hoverBackground",
  "menu.blurredBackground": {
    baseColorKey: "menu.background",
    colorAdjustment: { dark: { alpha: { relative: -0.4 } }, light: { alpha: { absolute: -0.4 } } },
  },
  "progressBar.track": "$editorZone.background",
  "resultView.background": "$editor.background",
  "resultView.foreground": "$editor.foreground",
  "resultView.headerBackground": {
    baseColorKey: "editor.background",
    colorAdjustment: {
      dark: { lightness: { absolute: 2 } },
      light: { lightness: { absolute: -4 } },
    },
  },
  "resultView.headerForeground": {
    baseColorKey: "editor.foreground",
    colorAdjustment: {
      dark: { lightness: { relative: -0.3 } },
      light: { lightness: { absolute: 30 } },
    },
  },
  "resultStatus.background": "$resultView.headerBackground",
  "resultStatus.foreground": "$resultView.headerForeground",
  "input.border": "$settings.textInputBorder",
  "window.activeBorder": "$dropdown.border",
  "window.inactiveBorder": "$dropdown.border",
  "window.background": {
    baseColorKey: "editor.background",
    colorAdjustment: {
      dark: { lightness: { absolute: -2 } },
      light: { lightness: { absolute: -1 } },
    },
  },
  "window.headerBackground": {
    baseColorKey: "editor.background",
    colorAdjustment: {
      dark: { lightness: { absolute: -4 } },
      light: { lightness: { absolute: -5 } },
    },
  },
  "window.footerBackground": "$window.background",
  "scrollbarSlider.shadow": "$resultView.headerBackground",
  "administration.overviewAccent": "$textLink.foreground",
  "administration.selectionBorder": "$list.focusOutline",
  "administration.statusForeground": "$button.foreground",
  "administration.statusSuccessBackground": "$statusBarItem.okBackground",
  "administration.statusErrorBackground": "$statusBarItem.errorBackground",
  "administration.statusErrorForeground": "$statusBarItem.errorForeground",
};
