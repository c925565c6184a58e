import type { WindowPart } from "../window-part";

export const cloud: WindowPart = {};
