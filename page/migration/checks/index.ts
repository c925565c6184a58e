import type { WindowPart } from "../window-part";

export const checks: WindowPart = {};
