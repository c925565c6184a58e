import { errorText, sleep } from "../../base";

/** Tries a slow operation of the cloud again until it succeeds, one attempt after the other. */
export async function waitForPromise<Result>(
  attempt: () => Promise<Result>,
  label: string,
  attempts = 60,
  delay = 5000,
): Promise<Result> {
  const name = `waitForPromise ${label}`;
  let isOver = false;
  let timer: ReturnType<typeof setTimeout> | undefined;
  const timeout = new Promise<never>((_, reject) => {
    timer = setTimeout(() => {
      isOver = true;
      reject(new Error(`${name} timed out after ${(attempts * delay) / 60_000} minutes`));
    }, attempts * delay);
  });
  const tryAll = async () => {
    for (let number = 1; ; number++) {
      const line = `${name} attempt #${number}`;
      console.log(`${line}...`);
      try {
        const result = await attempt();
        console.log(`${line} SUCCEEDED`);
        return result;
      } catch (error) {
        console.warn(`${line} FAILED`, error);
        if (isOver) {
          console.debug(`${line} FINISHED with timeout`);
          throw error;
        }
        if (number >= attempts) {
          const reason = errorText(error);
          throw new Error(`${name} failed after ${number} attempts, last error: ${reason}`);
        }
      }
      await sleep(delay);
      if (isOver) throw new Error(`${name} was given up`);
    }
  };
  try {
    return await Promise.race([tryAll(), timeout]);
  } finally {
    clearTimeout(timer);
  }
}
