import { wordsByMarks } from "./generated/keywords";

const versions = ["8.0", "8.4", "9.3", "9.4", "9.5"] as const;

export type KeywordRow = Record<"Name" | (typeof versions)[number], string>;

const cells: Record<string, string> = { "-": "", K: "K", R: "(R)" };

/**
 * The keywords of the server, by version: one row for each word. A cell is empty where the word is no
 * keyword, and ends in "(R)" where it must be quoted to serve as a name.
 */
export default Object.entries(wordsByMarks).flatMap(([marks, words]) => {
  const row = Object.fromEntries(versions.map((version, i) => [version, cells[marks[i]]]));
  return words.split(" ").map((Name) => ({ Name, ...row }) as KeywordRow);
});
