import type { WindowPart } from "../window-part";

export const results: WindowPart = {};
