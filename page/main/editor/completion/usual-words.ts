/** Of the words with the same first letter, the one that is written most stands before the others. */
const usualWords =
  `SELECT INSERT UPDATE DELETE CREATE CALL FROM INNER IN INTO SET VALUES TABLE TABLES
  ROLLBACK DISTINCT COUNT MAX ADD AUTO_INCREMENT AS AND USING UNIQUE COLUMN DROP RENAME MODIFY FULL
  FUNCTION VARCHAR MONTH PROCESSLIST EXPLAIN`.split(/\s+/);

/**
 * The keyword that is meant by the letters typed so far, where the alphabet has others first: FROM
 * behind a list of columns, not FOR.
 */
export function meantKeyword(keywords: readonly string[], typed: string): string | undefined {
  // Without a letter, only these are meant before all others.
  if (typed === "" && keywords.includes("VALUE")) return "VALUES";
  if (typed === "") return keywords.includes("TABLE") ? undefined : "TABLES";
  const start = typed.toUpperCase();
  return usualWords.find((word) => word.startsWith(start) && keywords.includes(word));
}
