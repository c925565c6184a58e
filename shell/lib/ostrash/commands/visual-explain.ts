import type { PlanStep } from "../engines/engine";
import { drawPlan } from "../explaining/plan-picture";
import type { CommandFamily } from "./command";
import { sessionArgument } from "./connection-argument";

export const visualExplain = {
  /** A plan among the options is drawn again, without asking the database for it. */
  visual_explain: async (args, context, request) => {
    const start = performance.now();
    const sql = args.text("sql");
    const options = args.optionalRecord("options") ?? {};
    const { catalogSession } = sessionArgument(args, context);
    const plan =
      (options.plan as PlanStep | undefined) ??
      (await catalogSession.call("explain", sql, options.analyze === true));
    const svg = drawPlan(plan, {
      compact: options.compact === true,
      darkMode: options.dark_mode === true,
      showDescription: options.show_description === true,
      query: options.show_query === true ? sql : undefined,
      layout: options.layout === "topDown" || options.top_down === true ? "topDown" : "bottomUp",
    });
    request.send({ svg, plan, execution_time: (performance.now() - start) / 1000 });
  },
} satisfies Partial<CommandFamily<"gui.sqlEditor">>;
