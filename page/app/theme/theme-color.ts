import { themeValueNameToCssVariable } from "../../themes";

/** A colour of the theme by its key. What is drawn with it follows a switch of the theme. */
export class ThemeColor {
  readonly variableName: string;

  constructor(readonly id: string) {
    this.variableName = themeValueNameToCssVariable(id);
  }
}
