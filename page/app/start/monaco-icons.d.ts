/** The one part of the code editor component that the first screen needs; it has no types of its own. */
declare module "monaco-editor/platform/theme/browser/iconsStyleSheet" {
  export function getIconsStyleSheet(themeService: undefined): {
    getCSS(): string;
    onDidChange(listener: () => void): { dispose(): void };
    dispose(): void;
  };
}
