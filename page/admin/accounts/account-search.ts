import type { Account } from "./account";
import { directGrants, objectTargetMapKey } from "./object-privileges";

export interface SearchTerm {
  category: "all" | keyof SearchTexts;
  text: string;
}

/** What can be found of an account, a value a line. */
type SearchTexts = Record<"user" | "host" | "auth" | "role" | "privilege", string>;

const normalized = (text: string) => text.trim().toLocaleLowerCase();

/** "ann host: local" looks for "ann" anywhere and for "local" among the hosts. */
export function parseSearchTerms(text: string): SearchTerm[] {
  const [words, ...parts] = text.split(/(?<!\S)(user|host|auth|role|privilege):\s*/i);
  const terms: SearchTerm[] = normalized(words)
    .split(/\s+/)
    .map((word) => ({ category: "all", text: word }));
  for (let index = 0; index < parts.length; index += 2) {
    const category = parts[index].toLowerCase() as keyof SearchTexts;
    terms.push({ category, text: normalized(parts[index + 1]) });
  }
  return terms.filter((term) => term.text !== "");
}

export function isFound(account: Account, terms: readonly SearchTerm[]): boolean {
  if (terms.length === 0) return true;
  const texts = searchTexts(account);
  return terms.every(({ category, text }) =>
    category === "all"
      ? Object.values(texts).some((one) => one.includes(text))
      : texts[category].includes(text),
  );
}

/** Gets ready while the page has nothing else to do, so that the first search need not wait. */
export function prepareSearch(accounts: readonly Account[], signal: AbortSignal, next = 0): void {
  requestIdleCallback((idle) => {
    let index = next;
    while (index < accounts.length && idle.timeRemaining() > 0) searchTexts(accounts[index++]);
    if (index < accounts.length && !signal.aborted) prepareSearch(accounts, signal, index);
  });
}

/** There may be thousands of accounts with many grants. */
const knownTexts = new WeakMap<Account, SearchTexts>();

function searchTexts(account: Account): SearchTexts {
  let texts = knownTexts.get(account);
  if (!texts) {
    const lines = (values: readonly string[]) => values.join("\n").toLocaleLowerCase();
    const rights = [
      ...directGrants(account).map(
        ({ name, privileges }) => [objectTargetMapKey(name), privileges] as const,
      ),
      ...Object.entries(account.partialRevokes),
    ];
    texts = {
      user: normalized(account.user),
      host: normalized(account.host),
      auth: normalized(account.plugin),
      role: lines(account.roles),
      privilege: lines([
        ...account.globalPrivileges,
        ...rights.map(([key, privileges]) => `${key}: ${[...privileges].sort().join(", ")}`),
      ]),
    };
    knownTexts.set(account, texts);
  }
  return texts;
}
