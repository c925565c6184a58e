/**
 * Works out from the server's grammar which words are keywords in which version, and which of them
 * must be quoted to serve as names: those that no rule for names takes.
 */

/** The versions of the table. Some words were dropped in the course of 8.0, and the last word counts. */
const versions = [[80000, 80020, 80099], [80400], [90300], [90400], [90500]];

/** Reserved, although the grammar reads them as the name of a function that is not. */
const reservedSynonyms = ["CURRENT_TIMESTAMP", "LOCALTIME", "LOCALTIMESTAMP"];

const restSection = "// Keywords of the REST-service statements";

/** A module with the keywords by their marks in the five versions: K, or R for a reserved one. */
export function keywordTable(lexer, parser) {
  const [sql, rest] = lexer.split(restSection);
  const words = keywordsIn(sql);
  const rows = {};
  for (const [word, definition] of words) {
    const marks = versions.map((numbers) => {
      const version = numbers.findLast((each) => isOpen(definition, each));
      if (!version) return "-";
      return isFree(word, words, parser, version) ? "K" : "R";
    });
    // The grammar names some free words of 8.0 only where they are needed.
    if (marks[0] === "R" && marks[1] === "K") marks[0] = "K";
    const key = marks.join("");
    rows[key] ??= [];
    rows[key].push(word);
  }
  const restKeywords = [...rest.matchAll(/^(\w+)_SYMBOL:/gm)].map(([, word]) =>
    word.replace(/^AT_/, "@"),
  );
  const lines = Object.entries(rows).map(([marks, list]) => `  "${marks}": "${list.join(" ")}",\n`);
  return `export const wordsByMarks: Record<string, string> = {\n${lines.join("")}};
export const restKeywords = "${restKeywords.join(" ")}".split(" ");\n`;
}

/** The keywords, each with its rule. Their letters stand apart: S Q L '_' T S I. */
function keywordsIn(lexer) {
  const rules = lexer.matchAll(/^(\w+)_SYMBOL: ([A-Z](?: (?:[A-Z]|'_'|'\d+'))*(?: [{-].*)?);$/gm);
  return new Map([...rules].map(([, word, definition]) => [word, definition]));
}

function isOpen(text, version) {
  const gates = [...text.matchAll(/this\.serverVersion (>=|<) (\d+)/g)];
  return gates.every(([, sign, limit]) => (sign === "<" ? version < +limit : version >= +limit));
}

function isFree(word, words, parser, version) {
  if (reservedSynonyms.includes(word)) return false;
  const definition = words.get(word);
  // The name of a function is a keyword only in front of a parenthesis.
  if (definition.includes("determineFunction")) return true;
  const same = /-> type\((\w+)_SYMBOL\)/.exec(definition)?.[1];
  if (same) return isFree(same, words, parser, version);
  return namesIn("identifierKeyword", parser, version).has(word);
}

const namesByRule = new Map();

/** The keywords that a rule takes in a version. */
function namesIn(rule, parser, version) {
  const key = `${rule} ${version}`;
  const known = namesByRule.get(key);
  if (known) return known;
  const names = new Set();
  namesByRule.set(key, names);
  const [, body] = new RegExp(`^${rule}\\s*:([^;]*);`, "m").exec(parser);
  // A gate holds up to the end of its alternative, also within parentheses there.
  const around = [true];
  let isHere = true;
  for (const [part] of body.matchAll(/\{[^}]*\}\?|[()|]|\w+/g)) {
    if (part === "(") {
      around.push(isHere);
    } else if (part === ")") {
      isHere = around.pop();
    } else if (part === "|") {
      isHere = around.at(-1);
    } else if (part.startsWith("{")) {
      isHere &&= isOpen(part, version);
    } else if (isHere && part.endsWith("_SYMBOL")) {
      names.add(part.slice(0, -"_SYMBOL".length));
    } else if (isHere && /^[a-z]/.test(part)) {
      for (const name of namesIn(part, parser, version)) names.add(name);
    }
  }
  return names;
}
