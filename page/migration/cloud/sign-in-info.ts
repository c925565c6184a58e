import type { MigrationSignInInfo } from "../../../protocol/migration-records";

export const signingIn = "Signing in to Nimbra...";

/** Reads what the sign-in tells while it runs: a record, the text of one, or a plain sentence. */
export function parseNimbraSignInInfo(value: unknown): MigrationSignInInfo {
  const record = asSignInInfo(value);
  if (record) return record;

  const text = typeof value === "string" ? value.trim() : "";
  if (!text) return { message: signingIn };
  try {
    return asSignInInfo(JSON.parse(text)) ?? { message: text };
  } catch {
    return { message: text };
  }
}

function asSignInInfo(value: unknown): MigrationSignInInfo | undefined {
  const { info, message } = (value ?? {}) as Partial<MigrationSignInInfo>;
  return typeof message === "string" ? { message, info } : undefined;
}
