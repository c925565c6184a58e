import type { WindowPart } from "../window-part";

export const schemas: WindowPart = {};
