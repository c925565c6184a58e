import { ParserRuleContext } from "antlr4ng";

/** The nodes reached from a node by stepping to children of these rules, one level for each. */
export function childrenByPath(node: ParserRuleContext, ...rules: number[]): ParserRuleContext[] {
  return rules.reduce<ParserRuleContext[]>(
    (nodes, rule) => nodes.flatMap((parent) => ruleNodes(parent).filter(isOf(rule))),
    [node],
  );
}

/**
 * All nodes of a rule at or below a node, a node before those in it, but none inside the excluded
 * rule. Trees can be thousands of levels deep and a list of values longer than a call can take
 * arguments, so the search keeps a list of its own, filled one by one.
 */
export function* nodesOfRule(
  root: ParserRuleContext,
  rule: number,
  excluded?: number,
): Generator<ParserRuleContext> {
  const waiting = [root];
  for (let node = waiting.pop(); node; node = waiting.pop()) {
    if (node.ruleIndex === excluded) continue;
    if (node.ruleIndex === rule) yield node;
    for (const child of ruleNodes(node).reverse()) waiting.push(child);
  }
}

const isOf = (rule: number) => (node: ParserRuleContext) => node.ruleIndex === rule;

const ruleNodes = (node: ParserRuleContext) =>
  node.children.filter((child) => child instanceof ParserRuleContext);
