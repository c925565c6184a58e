import type { Request } from "../request";
import type { ModuleSession } from "../sessions/module-sessions";

/** What users have allowed the scripts of a page. */
const allowed = new WeakMap<ModuleSession, Set<string>>();

/**
 * Scripts come from elsewhere, too, and reach no files by themselves. So the user decides about each file
 * or folder that one of their statements names, once while the page is open.
 */
export async function allowFile(
  path: string,
  session: ModuleSession,
  request: Request,
): Promise<void> {
  const known = allowed.get(session) ?? new Set();
  allowed.set(session, known);
  if (known.has(path)) return;
  const answer = await request.ask({
    type: "confirm",
    title: "File Access",
    prompt: `A script wants to use "${path}". Do you allow that?`,
    yes: "Allow",
    no: "Refuse",
  });
  if (answer !== "Allow") throw new Error(`The script may not use "${path}".`);
  known.add(path);
}
