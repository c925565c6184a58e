import { Refusal } from "./refusal";

interface Limits {
  minimumTimeBetweenRequestsInMs?: number;
  maximumAttemptsPerMinute?: number;
}

interface Throttling {
  perAccount?: Limits;
  perHost?: Limits;
  blockWhenAttemptsExceededInSeconds?: number;
}

interface Attempts {
  /** Of the last minute. */
  times: number[];
  blockedUntil: number;
}

const minute = 60_000;

/** In seconds, where nothing else is set. */
const usualBlock = 120;

/** Keeps others from trying one password after the other, as far as the configuration asks for it. */
export class LoginAttempts {
  private readonly known = new Map<string, Attempts>();

  /** Refuses an attempt that comes too soon, or after too many. */
  enter(account: string, options: Record<string, unknown>): void {
    const { throttling = {} } = (options.authentication ?? {}) as { throttling?: Throttling };
    const { blockWhenAttemptsExceededInSeconds: block = usualBlock } = throttling;
    const now = Date.now();
    for (const [key, { blockedUntil, times }] of this.known) {
      if (Math.max(blockedUntil, times[times.length - 1] + minute) < now) this.known.delete(key);
    }
    const isTooMuch = [
      this.exceeds(`account ${account}`, throttling.perAccount, block, now),
      // Nobody but this machine reaches the service.
      this.exceeds("host", throttling.perHost, block, now),
    ].includes(true);
    if (isTooMuch) throw new Refusal(429, "Too many attempts to sign in. Try again later.");
  }

  private exceeds(key: string, limits: Limits = {}, block: number, now: number): boolean {
    const { maximumAttemptsPerMinute: most, minimumTimeBetweenRequestsInMs: pause = 0 } = limits;
    if (!most && !pause) return false;
    const { blockedUntil, times } = this.known.get(key) ?? { blockedUntil: 0, times: [] };
    if (now < blockedUntil) return true;
    const recent = times.filter((time) => time > now - minute);
    const isOver = most !== undefined && recent.length >= most;
    const isTooSoon = now - (recent.at(-1) ?? 0) < pause;
    this.known.set(key, {
      times: most ? [...recent, now] : [now],
      blockedUntil: isOver ? now + block * 1000 : 0,
    });
    return isOver || isTooSoon;
  }
}
