import { realPlace } from "../files";
import type { Request } from "../request";
import type { ModuleSession } from "../sessions/module-sessions";

/** What users have allowed the scripts of a page. */
const allowed = new WeakMap<ModuleSession, Set<string>>();

/**
 * Scripts come from elsewhere, too, and reach no files by themselves. So the user decides about each file
 * or folder that one of their statements names, once while the page is open. He is told where a link leads.
 */
export const allowFile = (path: string, session: ModuleSession, request: Request) =>
  allow("script", "File Access", `use "${realPlace(path)}"`, session, request);

/** The same for web pages elsewhere: to whose a service is open, the user says himself. */
export const allowPages = (
  pages: string,
  session: ModuleSession,
  request: Request,
  who: "script" | "project" = "script",
) => allow(who, "REST Access", `open a REST service to pages of "${pages}"`, session, request);

/** Whatever a user has made: a file from elsewhere could bear its name by chance, or on purpose. */
export const allowChange = (
  service: string,
  session: ModuleSession,
  request: Request,
  who: "script" | "project" = "script",
) => allow(who, "REST Access", `change your REST service ${service}`, session, request);

/** A loaded service says itself who must sign in, and can name any table that the user reaches. */
export const allowOpening = (
  names: string[],
  session: ModuleSession,
  request: Request,
  who: "script" | "project",
) => {
  const wish = `open ${names.join(", ")} to requests without a login`;
  return allow(who, "REST Access", wish, session, request, ["Otherwise nothing is loaded."]);
};

async function allow(
  who: string,
  title: string,
  wish: string,
  session: ModuleSession,
  request: Request,
  description?: string[],
): Promise<void> {
  const known = allowed.get(session) ?? new Set();
  allowed.set(session, known);
  if (known.has(wish)) return;
  const answer = await request.ask({
    type: "confirm",
    title,
    prompt: `A ${who} wants to ${wish}. Do you allow that?`,
    description,
    yes: "Allow",
    no: "Refuse",
  });
  if (answer !== "Allow") throw new Error(`The ${who} may not ${wish}.`);
  known.add(wish);
}
