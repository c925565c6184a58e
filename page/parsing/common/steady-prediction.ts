import {
  type ATN,
  type ATNConfig,
  type ATNConfigSet,
  DFA,
  type DFAState,
  type HashSet,
  type NoViableAltException,
  type Parser,
  ParserATNSimulator,
  type ParserRuleContext,
  PredictionContextCache,
  PredictionMode,
  RuleStopState,
  Token,
  type TokenStream,
} from "antlr4ng";

/** From so many remembered states on, all are forgotten. They take some 10 KB each. */
const mostStates = 20_000;

/** The parts of states that all parsers of a grammar share. */
const contextCaches = new WeakMap<ATN, PredictionContextCache>();

/** The runtime's prediction, without its faults. What it learns of a grammar serves all its parsers. */
export class SteadyPrediction extends ParserATNSimulator {
  /** Tells calls from each other and from other expressions. */
  private readonly callDecision = callDecisionOf(this.parser);

  static install(parser: Parser): void {
    const { atn, decisionToDFA } = parser.interpreter;
    let contexts = contextCaches.get(atn);
    if (!contexts) {
      contexts = new PredictionContextCache();
      contextCaches.set(atn, contexts);
    }
    const prediction = new SteadyPrediction(parser, atn, decisionToDFA, contexts);
    if (!(decisionToDFA[0] instanceof ExactStates)) prediction.clearDFA();
    parser.interpreter = prediction;
  }

  /** To be called between texts: keeps what is remembered of them within bounds. */
  static limitMemory(parser: Parser): void {
    const { atn, decisionToDFA } = parser.interpreter;
    const count = decisionToDFA.reduce((sum, { length }) => sum + length, 0);
    if (count <= mostStates) return;
    parser.interpreter.clearDFA();
    contextCaches.delete(atn);
    SteadyPrediction.install(parser);
  }

  override clearDFA(): void {
    for (const decision of this.decisionToDFA.keys()) {
      this.decisionToDFA[decision] = new ExactStates(this.atn.getDecisionState(decision), decision);
    }
  }

  /**
   * Several rules read the same call, `IF(a, b, c)` for one. Full prediction would follow all of them
   * to the closing parenthesis, twice as long for each call around another, and learn nothing.
   */
  override adaptivePredict(
    input: TokenStream,
    decision: number,
    outerContext: ParserRuleContext | null,
  ): number {
    const mode = this.predictionMode;
    const isCall = decision === this.callDecision && input.LT(2)?.text === "(";
    if (isCall) this.predictionMode = PredictionMode.SLL;
    try {
      return super.adaptivePredict(input, decision, outerContext);
    } finally {
      this.predictionMode = mode;
    }
  }

  /**
   * When several ways of reading the text so far meet at the end of a rule, this goes on from there
   * once. The runtime goes on for each of them, which doubles the work with every further
   * `+ INTERVAL 1 DAY + b`, and gives the same result.
   */
  protected override closureCheckingStopState(
    reading: ATNConfig,
    readings: ATNConfigSet,
    met: HashSet<ATNConfig>,
    collectPredicates: boolean,
    ...rest: [fullContext: boolean, depth: number, endAsEpsilon: boolean]
  ): void {
    // Where predicates are collected, the result also depends on the way.
    if (!collectPredicates && reading.state instanceof RuleStopState) {
      const known = met.getOrAdd(reading);
      if (known !== reading) {
        if (known.reachesIntoOuterContext || !reading.reachesIntoOuterContext) return;
        known.reachesIntoOuterContext = true;
      }
    }
    super.closureCheckingStopState(reading, readings, met, collectPredicates, ...rest);
  }

  /**
   * A clause of another server version is refused only when its words have been read. The runtime
   * then reports the first word of the decision; this follows the words up to the one that decided.
   */
  protected override noViableAlt(
    input: TokenStream,
    outerContext: ParserRuleContext,
    readings: ATNConfigSet,
    startIndex: number,
  ): NoViableAltException {
    const before = input.index === startIndex ? this.stateBefore(readings, input) : undefined;
    const error = super.noViableAlt(input, outerContext, before?.configs ?? readings, startIndex);
    input.seek(startIndex);
    return error;
  }

  /** Reads up to the word behind which these readings remained, and gives the state before it. */
  private stateBefore(readings: ATNConfigSet, input: TokenStream): DFAState | undefined {
    const start = input.index;
    const dfa = this.predictionState?.dfa;
    let state = dfa?.isPrecedenceDfa
      ? dfa.getPrecedenceStartState(this.parser.getPrecedence())
      : dfa?.s0;
    while (state && state.configs !== readings && input.LA(1) !== Token.EOF) {
      const next: DFAState | undefined = state.edges[input.LA(1) + 1];
      if (next?.configs === readings) return state;
      state = next?.isAcceptState ? undefined : next;
      input.consume();
    }
    input.seek(start);
    return undefined;
  }
}

const callDecisions = new WeakMap<ATN, number>();

/** The decision between the alternatives of simple expressions, or -1 without such a rule. */
function callDecisionOf({ atn, ruleNames }: Parser): number {
  const known = callDecisions.get(atn);
  if (known !== undefined) return known;
  const rule = ruleNames.indexOf("simpleExpr");
  const [first] = atn.decisionToState
    .filter((state) => state?.ruleIndex === rule)
    .sort((a, b) => b!.transitions.length - a!.transitions.length);
  const decision = first?.decision ?? -1;
  callDecisions.set(atn, decision);
  return decision;
}

/**
 * The states of a decision. The runtime looks for them by a hash of 32 bits alone. So it took one for
 * another now and then, and refused a sound text because of what it had read before.
 */
export class ExactStates extends DFA {
  private readonly byHash = new Map<number, DFAState[]>();
  private count = 0;

  override get length(): number {
    return this.count;
  }

  override getState(state: DFAState): DFAState | null {
    return this.getStateForConfigs(state.configs);
  }

  override getStateForConfigs(readings: ATNConfigSet): DFAState | null {
    const candidates = this.byHash.get(readings.hashCode());
    return candidates?.find(({ configs }) => isSame(configs, readings)) ?? null;
  }

  override addState(state: DFAState): void {
    const hash = state.configs.hashCode();
    const others = this.byHash.get(hash);
    if (others) others.push(state);
    else this.byHash.set(hash, [state]);
    state.stateNumber = this.count++;
  }
}

const isSame = ({ configs: a }: ATNConfigSet, { configs: b }: ATNConfigSet) =>
  a.length === b.length && a.every((reading, index) => reading.equals(b[index]));
