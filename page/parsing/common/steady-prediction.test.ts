import { ATNConfig, ATNConfigSet, BasicState, DFAState } from "antlr4ng";
import { expect, it } from "vitest";
import { ExactStates } from "./steady-prediction";

it("tells states apart whose hashes are equal", () => {
  const setOf = (alternative: number) => {
    const readings = new ATNConfigSet();
    readings.add(ATNConfig.createWithContext(new BasicState(), alternative, null));
    return Object.assign(readings, { hashCode: () => 7 });
  };
  const states = new ExactStates(null);
  const [first, second] = [1, 2].map((each) => DFAState.fromConfigs(setOf(each)));
  states.addState(first);
  expect(states.getStateForConfigs(setOf(2))).toBeNull();
  states.addState(second);
  expect([1, 2].map((each) => states.getStateForConfigs(setOf(each)))).toEqual([first, second]);
});
