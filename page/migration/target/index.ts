import type { WindowPart } from "../window-part";

export const target: WindowPart = {};
