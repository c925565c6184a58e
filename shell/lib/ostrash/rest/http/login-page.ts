import { readFileSync } from "node:fs";
import { join } from "node:path";
import type { ServedService } from "./catalog";
import { namedOrigins } from "./origins";
import { Refusal } from "./refusal";

const folder = join(import.meta.dirname, "..", "plugins", "kalo_plugin", "internal");

const html = (text: string, status = 200) => ({
  status,
  type: "text/html; charset=utf-8",
  content: Buffer.from(text),
});

/** The form for web apps that leave the login to the service. */
export function loginPage(problem = "", status = problem ? 401 : 200, user = "") {
  const text = readFileSync(join(folder, "login.html"), "utf8")
    .replace("<!-- problem -->", () => escaped(problem))
    .replace("<!-- user -->", () => escaped(user));
  return html(text, status);
}

const escaped = (text: string) =>
  text.replaceAll("&", "&amp;").replaceAll("<", "&lt;").replaceAll('"', "&quot;");

export function completedPage({ row }: ServedService) {
  const own = row.auth_completed_page_content;
  return html(own ? String(own) : readFileSync(join(folder, "completed.html"), "utf8"));
}

/**
 * Where a login leads to. A token goes only to addresses that the service names, and to its own: on this
 * machine others have pages, too.
 */
export function completionAddress(
  { options, row }: ServedService,
  query: URLSearchParams,
  ownAddress: string,
  accessToken?: string,
): string | undefined {
  const wanted = query.get("onCompletionRedirect") ?? row.auth_completed_url;
  if (!wanted) return undefined;
  const pattern = row.auth_completed_url_validation;
  const isKnown =
    URL.canParse(String(wanted)) &&
    (pattern
      ? new RegExp(`^(?:${pattern})$`).test(String(wanted))
      : [ownAddress, row.auth_completed_url, ...namedOrigins(options)].some(
          (one) =>
            URL.canParse(String(one)) &&
            new URL(String(one)).origin === new URL(String(wanted)).origin,
        ));
  if (!isKnown) throw new Refusal(403, "This service does not send logins to that address.");
  const address = new URL(String(wanted));
  if (accessToken !== undefined) address.searchParams.set("accessToken", accessToken);
  return address.href;
}
