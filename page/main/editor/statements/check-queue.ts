interface Checked {
  isShown(): boolean;
  /** Resolves with false when nothing is left. */
  checkNext(): Promise<boolean>;
}

const waiting = new Set<Checked>();
let isChecking = false;

/**
 * Lets all blocks check their statements one after the other, those in view first. Fifty blocks would
 * otherwise keep all workers busy, and completion would wait behind them.
 */
export async function checkInTurn(checked: Checked): Promise<void> {
  waiting.add(checked);
  if (isChecking) return;
  isChecking = true;
  for (;;) {
    const next = [...waiting].find(({ isShown }) => isShown()) ?? [...waiting][0];
    if (!next) break;
    if (!(await next.checkNext())) waiting.delete(next);
  }
  isChecking = false;
}
