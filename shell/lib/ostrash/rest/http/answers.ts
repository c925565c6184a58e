/** An answer: a text in JSON, or something else with its type. */
export type Answer =
  string | { type: string; content: Buffer; status?: number; headers?: Record<string, string> };

/** To a page that is read anew, whatever the request has sent. */
export const redirect = (location: string): Answer => ({
  status: 303,
  type: "text/plain",
  content: Buffer.of(),
  headers: { location },
});
