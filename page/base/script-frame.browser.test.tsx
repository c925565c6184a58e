import { expect, it } from "vitest";
import { evaluateExpression } from "./script-frame";

it("evaluates a text beside the page, and tells what is wrong with it", async () => {
  expect(await evaluateExpression("[1, 2].map((n) => n * 2) // doubled")).toEqual([2, 4]);
  expect(await evaluateExpression("(async () => 'later')()")).toBe("later");
  await expect(evaluateExpression("undeclared = 1")).rejects.toThrow("undeclared");
  expect(await evaluateExpression("window === parent")).toBe(false);
});
