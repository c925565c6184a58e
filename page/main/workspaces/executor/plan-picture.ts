import { ThemeManager } from "../../../app";
import {
  clampValue,
  defaultVisualExplainOptions,
  formatDuration,
  type VisualExplainOptions,
} from "../../../base";
import type { StatusInfo } from "../../../controls";
import type { ShellInterfaceSqlEditor } from "../../../messaging";
import type { ImageResult } from "../../results/result-set";

export interface PlanPicture {
  image: ImageResult;
  executionInfo: StatusInfo;
}

/** Draws the plan of a statement, or one that is known already, for which nothing is run. */
export async function drawPlan(
  backend: Pick<ShellInterfaceSqlEditor, "visualExplain">,
  sql: string,
  changes: Partial<VisualExplainOptions>,
  knownPlan?: unknown,
): Promise<PlanPicture> {
  const darkMode = ThemeManager.get.activeThemeType !== "light";
  const options = { ...defaultVisualExplainOptions, ...changes, darkMode };
  const start = performance.now();
  const question = knownPlan === undefined ? options : { ...options, plan: knownPlan };
  const { executionTime, plan, svg } = (await backend.visualExplain(sql, question)) ?? {};
  const seconds = executionTime ?? (performance.now() - start) / 1000;
  if (!svg) throw new Error("The visual explain renderer did not return an image.");
  const what = options.analyze ? "visual explain analyze" : "visual explain";
  const image: ImageResult = {
    mimeType: "image/svg+xml",
    data: svg,
    caption: options.analyze ? "Visual Explain Analyze" : "Visual Explain",
    scrollToRight: !options.topDown,
    visualExplainPlan: plan ?? knownPlan,
    visualExplainOptions: options,
  };
  return { image, executionInfo: { text: `OK, ${what} generated in ${formatDuration(seconds)}` } };
}

const smallestHeight = 352;
const largestHeight = 704;

/** What a result area needs for a picture and its toolbar, in pixels. */
export function pictureHeight(svg: string): number {
  const [root = ""] = /<svg\b[^>]*>/i.exec(svg) ?? [];
  const [, , text = ""] = /\sheight\s*=\s*(["'])(.*?)\1/i.exec(root) ?? [];
  const height = Number.parseFloat(text);
  return Number.isFinite(height)
    ? clampValue(height + 120, smallestHeight, largestHeight)
    : largestHeight;
}
