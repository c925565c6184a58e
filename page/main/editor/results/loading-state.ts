import { LoadingState } from "../../../base/ui-enums";

const { Idle, Loading, Pending, Waiting } = LoadingState;

type RunEvent = "delay" | "data" | "end";

/** A block is busy from the key that runs it to the end of the run, whatever its statements answer. */
const transitions: Record<LoadingState, Partial<Record<RunEvent, LoadingState>>> = {
  [Idle]: {},
  [Pending]: { delay: Waiting, data: Loading, end: Idle },
  [Waiting]: { data: Loading, end: Idle },
  [Loading]: { end: Idle },
};

/** After so many milliseconds without data the block shows that it waits. */
const waitingDelay = 500;

/** What a block's run is doing, for its prompt. */
export class RunState {
  state: LoadingState = Idle;
  private timer?: ReturnType<typeof setTimeout>;

  constructor(private readonly onChange: () => void) {}

  /** A state of its own skips the time of grace. */
  start(state?: LoadingState): void {
    if (this.state !== Idle) return;
    this.change(state ?? Pending);
    if (!state) this.timer = setTimeout(() => this.note("delay"), waitingDelay);
  }

  note(event: RunEvent): void {
    this.change(transitions[this.state][event] ?? this.state);
  }

  private change(state: LoadingState): void {
    if (state === this.state) return;
    clearTimeout(this.timer);
    this.state = state;
    this.onChange();
  }
}
