import { cloudTrial } from "./refusals";

/** A state with the seconds that it takes; the last one stays. */
export type Stage<State> = readonly [state: State, seconds: number];

/** What a thing of the cloud has become since it was started. Nothing needs to run for it. */
export function stateAt<State>(stages: readonly Stage<State>[], startedAt: number): State {
  let passed = (Date.now() - startedAt) / cloudTime(1);
  for (const [state, seconds] of stages) {
    if (passed < seconds) return state;
    passed -= seconds;
  }
  return stages[stages.length - 1][0];
}

/** Milliseconds of the cloud's own time, which tests let run faster. */
export const cloudTime = (seconds: number) => (seconds * 1000) / (cloudTrial().speed ?? 1);

export const waitSeconds = (seconds: number) =>
  new Promise<void>((resolve) => setTimeout(resolve, cloudTime(seconds)));
