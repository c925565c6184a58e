import { ParserRuleContext } from "antlr4ng";
import { expect, it } from "vitest";
import { nodesOfRule } from "./tree-search";

it("searches trees of any width and depth", () => {
  const root = new ParserRuleContext(null);
  for (let i = 0; i < 200_000; i++) root.addChild(new ParserRuleContext(root));
  let deepest = root;
  for (let i = 0; i < 20_000; i++) deepest = deepest.addChild(new ParserRuleContext(deepest));
  expect([...nodesOfRule(root, root.ruleIndex)]).toHaveLength(220_001);
});
