import {
  type ATN,
  type ATNState,
  AtomTransition,
  type Parser,
  ParserRuleContext,
  PrecedencePredicateTransition,
  PredicateTransition,
  RuleStopState,
  RuleTransition,
  Token,
  type Transition,
} from "antlr4ng";

export interface CompletionCandidates {
  /** The tokens that can stand at the caret, each with those that must follow it. */
  tokens: Map<number, number[]>;
  /** The preferred rules that can stand there, each with the rules around it from the outside in. */
  rules: Map<number, number[]>;
}

/** A rule entered at a token. All who enter it there with the same precedence share it. */
interface RuleEntry {
  rule: number;
  /** The position of that token. */
  start: number;
  precedence: number;
  callers: { entry: RuleEntry; followState: ATNState }[];
  ends: number[];
  /** The states met so far, each with its position. */
  met: Set<number>;
}

interface Step {
  entry: RuleEntry;
  state: ATNState;
  position: number;
}

/** The tokens that can follow a name within its rule. */
interface NameEnds {
  dot: number;
  openPar: number;
}

/**
 * Tells what can stand behind a text, given as the types of its visible tokens, within a rule.
 *
 * `isPossible` can refuse a token that a rule takes too generously.
 *
 * A preferred rule stands for all tokens in it, but for those between parentheses: the arguments of a
 * function are no part of its name. Of several around each other the outermost counts.
 */
export function collectCandidates(
  parser: Parser,
  rule: number,
  text: readonly number[],
  preferredRules: ReadonlySet<number>,
  ignoredTokens: ReadonlySet<number>,
  { dot, openPar }: NameEnds,
  isPossible: (rule: number, type: number) => boolean = () => true,
): CompletionCandidates {
  const tokens = new Map<number, number[]>();
  const rules = new Map<number, number[]>();
  const preferredAround = preferredRulesAround(preferredRules, text.lastIndexOf(openPar));
  for (const { entry, transition } of new GrammarWalk(parser, text, isPossible).findExpected(
    rule,
  )) {
    const types = transition.label?.toArray() ?? [];
    // Behind a whole name its rule could still go on with a dot or a parenthesis, but no other name
    // can stand there.
    if (types.length === 1 && (types[0] === dot || types[0] === openPar)) continue;
    const { found, isOpen } = preferredAround(entry);
    for (const each of found) if (!rules.has(each.rule)) rules.set(each.rule, rulesAround(each));
    if (!isOpen) continue;
    const following = types.length === 1 ? typesBehind(transition, ignoredTokens) : [];
    for (const type of types) {
      if (!ignoredTokens.has(type)) {
        tokens.set(type, commonStart(tokens.get(type) ?? following, following));
      }
    }
  }
  return { tokens, rules };
}

/**
 * Follows all ways through a grammar that read the tokens before the caret. Ways that meet go on as
 * one, so the work grows with the text and not with the number of its readings.
 */
class GrammarWalk {
  private readonly atn: ATN;
  private readonly entries = new Map<number, RuleEntry>();
  private readonly steps: Step[] = [];
  private readonly expected: { entry: RuleEntry; transition: Transition }[] = [];

  constructor(
    private readonly parser: Parser,
    private readonly text: readonly number[],
    private readonly isPossible: (rule: number, type: number) => boolean,
  ) {
    this.atn = parser.atn;
  }

  /** The transitions that a token at the caret would take. */
  findExpected(rule: number) {
    const { atn, expected, steps } = this;
    this.enter(atn.ruleToStartState[rule]!, 0, 0);
    for (let step = steps.pop(); step; step = steps.pop()) {
      const { entry, position, state } = step;
      const place = position * atn.states.length + state.stateNumber;
      if (entry.met.has(place)) continue;
      entry.met.add(place);
      if (state instanceof RuleStopState) {
        entry.ends.push(position);
        for (const { entry: caller, followState } of entry.callers) {
          steps.push({ entry: caller, state: followState, position });
        }
      } else {
        // The last step is taken first, so this follows the order of the grammar.
        for (const transition of state.transitions.toReversed()) this.follow(transition, step);
      }
    }
    return expected;
  }

  private follow(transition: Transition, { entry, position }: Step): void {
    const { atn, parser, steps, text } = this;
    const { target } = transition;
    if (transition instanceof RuleTransition) {
      if (!this.canEnter(target, position)) return;
      const { followState, precedence } = transition;
      const called = this.enter(target, precedence, position);
      called.callers.push({ entry, followState });
      for (const end of called.ends) steps.push({ entry, state: followState, position: end });
    } else if (transition instanceof PrecedencePredicateTransition) {
      if (transition.precedence >= entry.precedence) steps.push({ entry, state: target, position });
    } else if (transition instanceof PredicateTransition) {
      const isMet = transition.getPredicate().evaluate(parser, ParserRuleContext.empty);
      if (isMet) steps.push({ entry, state: target, position });
    } else if (transition.isEpsilon) {
      steps.push({ entry, state: target, position });
    } else if (position === text.length) {
      this.expected.push({ entry, transition });
    } else if (
      transition.matches(text[position], Token.MIN_USER_TOKEN_TYPE, atn.maxTokenType) &&
      this.isPossible(entry.rule, text[position])
    ) {
      steps.push({ entry, state: target, position: position + 1 });
    }
  }

  private canEnter(start: ATNState, position: number): boolean {
    if (position === this.text.length) return true;
    const first = this.atn.nextTokens(start);
    return first.contains(this.text[position]) || first.contains(Token.EPSILON);
  }

  private enter(state: ATNState, precedence: number, position: number): RuleEntry {
    const rule = state.ruleIndex;
    const key = (position * this.atn.ruleToStartState.length + rule) * 256 + precedence;
    let entry = this.entries.get(key);
    if (!entry) {
      entry = { rule, start: position, precedence, callers: [], ends: [], met: new Set() };
      this.entries.set(key, entry);
      this.steps.push({ entry, state, position });
    }
    return entry;
  }
}

/** Finds the outermost preferred rules around an entry, and whether a way leads there without one. */
function preferredRulesAround(preferredRules: ReadonlySet<number>, lastParenthesis: number) {
  const known = new Map<RuleEntry, { found: Set<RuleEntry>; isOpen: boolean }>();
  return function find(entry: RuleEntry): { found: Set<RuleEntry>; isOpen: boolean } {
    let result = known.get(entry);
    if (!result) {
      const outer = entry.callers.map((caller) => find(caller.entry));
      const isOpen = outer.length === 0 || outer.some((each) => each.isOpen);
      const isName = entry.start > lastParenthesis;
      const isPreferred = isOpen && isName && preferredRules.has(entry.rule);
      const found = new Set(outer.flatMap((each) => [...each.found]));
      if (isPreferred) found.add(entry);
      result = { found, isOpen: isOpen && !isPreferred };
      known.set(entry, result);
    }
    return result;
  };
}

function rulesAround(entry: RuleEntry): number[] {
  const rules: number[] = [];
  for (let caller = entry.callers[0]; caller; caller = caller.entry.callers[0]) {
    rules.unshift(caller.entry.rule);
  }
  return rules;
}

/** The tokens that must follow, as far as the rule fixes them. */
function typesBehind(transition: Transition, ignoredTokens: ReadonlySet<number>): number[] {
  const types: number[] = [];
  for (let [next] = transition.target.transitions; next instanceof AtomTransition; ) {
    if (ignoredTokens.has(next.labelValue)) break;
    types.push(next.labelValue);
    [next] = next.target.transitions;
  }
  return types;
}

function commonStart(a: number[], b: number[]): number[] {
  const end = a.findIndex((type, index) => type !== b[index]);
  return end < 0 ? a : a.slice(0, end);
}
