import type { CommandFunction } from "../commands/command";

/** What a test wants the cloud to be like, in the environment of the backend. */
export interface CloudTrial {
  /** How many times faster than usual the cloud works. */
  speed?: number;
  /** Begins without any profile, as on a new computer. */
  signedOut?: boolean;
  refusals?: { command: string; call?: number; error?: string; seconds?: number }[];
}

let trial: CloudTrial | undefined;

export function cloudTrial(): CloudTrial {
  trial ??= JSON.parse(process.env.OSTRASH_CLOUD_TRIAL || "{}") as CloudTrial;
  return trial;
}

/** A refusal in the words of the cloud. Pages read the record in it. */
export class ServiceError extends Error {
  constructor(status: number, code: string, message: string) {
    // Other marks would end the text early for those who read it.
    const text = message.replace(/['"\\\s]+/g, " ").trim();
    super(
      `nimbra.exceptions.ServiceError: {'status': ${status}, 'code': '${code}', 'message': '${text}'}`,
    );
  }
}

export const notFound = () =>
  new ServiceError(
    404,
    "NotAuthorizedOrNotFound",
    "Authorization failed or requested resource not found.",
  );

/** The same commands, which a test can make slow or fail: at every call, or at a certain one. */
export function refusable<Family extends Record<string, CommandFunction>>(family: Family): Family {
  const calls = new Map<string, number>();
  return Object.fromEntries(
    Object.entries(family).map(([name, run]) => [
      name,
      async (...values: Parameters<CommandFunction>) => {
        const count = (calls.get(name) ?? 0) + 1;
        calls.set(name, count);
        for (const { command, call = count, error, seconds = 0 } of cloudTrial().refusals ?? []) {
          if (command !== `vesk.${name}` || call !== count) continue;
          await new Promise((resolve) => setTimeout(resolve, seconds * 1000));
          if (error) throw new Error(error);
        }
        return run(...values);
      },
    ]),
  ) as Family;
}
