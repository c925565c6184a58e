/** The user has cancelled the operation, and knows it. */
export class AbortError extends Error {
  override readonly name = "AbortError";
}

/** The user has been told already. The cause is what was shown. */
export class SilentError extends Error {
  override readonly name = "SilentError";
}
