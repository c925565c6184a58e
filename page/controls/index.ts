/** The controls that pages are built from. */

export * from "./assets";
export * from "./base64-convert";
export * from "./button";
export * from "./checkbox";
export * from "./column-types";
export * from "./component-base";
export * from "./container";
export * from "./divider";
export * from "./editor-kinds";
export * from "./grid";
export * from "./icon";
export * from "./icon-glyph";
export * from "./input";
export * from "./layout";
export * from "./row-records";
export * from "./stack";
