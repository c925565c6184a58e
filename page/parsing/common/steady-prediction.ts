import {
  type ATNConfig,
  type ATNConfigSet,
  type HashSet,
  type Parser,
  ParserATNSimulator,
  RuleStopState,
} from "antlr4ng";

/**
 * The runtime's prediction, but for one thing: when several ways of reading the text so far meet
 * at the end of a rule, it goes on from there once. The runtime goes on for each of them, which
 * doubles the work with every further `+ INTERVAL 1 DAY + b`, and gives the same result.
 */
export class SteadyPrediction extends ParserATNSimulator {
  static install(parser: Parser): void {
    const { atn, decisionToDFA, sharedContextCache } = parser.interpreter;
    parser.interpreter = new SteadyPrediction(parser, atn, decisionToDFA, sharedContextCache);
  }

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
}
