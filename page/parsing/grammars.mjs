import { spawnSync } from "node:child_process";
import { createHash } from "node:crypto";
import {
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  writeFileSync,
} from "node:fs";
import { basename, join } from "node:path";
import { keywordTable } from "./keyword-table.mjs";

const folders = ["ostra", "sqlite"];

const notice =
  "// Generated from the grammar above this folder by: node scripts/build.mjs grammars\n";

/** Generates the recognizers whose grammar has changed into the `generated` folder beside it. */
export function generateAll() {
  for (const folder of folders) generate(join(import.meta.dirname, folder));
}

function generate(home) {
  const grammars = grammarsIn(home);
  const hash = createHash("sha256");
  for (const file of [import.meta.filename, join(import.meta.dirname, "keyword-table.mjs")]) {
    hash.update(readFileSync(file));
  }
  for (const text of grammars.values()) hash.update(text);
  const fingerprint = hash.digest("hex");
  const target = join(home, "generated");
  const mark = "grammar.sha256";
  if (existsSync(join(target, mark)) && readFileSync(join(target, mark), "utf8") === fingerprint) {
    return;
  }

  // The finished folder replaces the former one at once, since others may be reading it.
  const output = join(import.meta.dirname, "../../.cache", `${basename(home)}-${process.pid}`);
  rmSync(output, { recursive: true, force: true });
  mkdirSync(output, { recursive: true });
  for (const [name, text] of grammars) writeFileSync(join(output, name), text);

  const options = ["-Dlanguage=TypeScript", "-o", ".", ...grammars.keys()];
  const { status } = spawnSync("npx", ["--no-install", "antlr-ng", ...options], {
    cwd: output,
    stdio: ["ignore", process.stderr, process.stderr],
  });
  if (status !== 0) throw new Error(`The grammars in ${home} could not be generated.`);

  for (const name of readdirSync(output)) {
    const file = join(output, name);
    const text = readFileSync(file, "utf8");
    if (name.endsWith("Lexer.tokens"))
      writeFileSync(join(output, "tokens.ts"), tokenConstants(text));
    if (name.endsWith(".ts")) writeFileSync(file, notice + withTypeImports(text));
  }
  const [lexer, parser] = grammars.values();
  if (lexer.includes("serverVersion")) {
    writeFileSync(join(output, "keywords.ts"), notice + keywordTable(lexer, parser));
  }
  writeFileSync(join(output, mark), fingerprint);
  rmSync(target, { recursive: true, force: true });
  renameSync(output, target);
}

/** The texts of a folder's grammars by file name. The lexer comes first: it numbers the tokens. */
function grammarsIn(home) {
  const names = readdirSync(home).filter((name) => name.endsWith(".g4"));
  const files = names.map((name) => [name, readFileSync(join(home, name), "utf8")]);
  const joined = joinParts(join(home, "grammar"));
  if (joined) files.push([joined.name, joined.text]);
  return new Map(
    files.sort(([a], [b]) => Number(a.includes("Parser")) - Number(b.includes("Parser"))),
  );
}

/** A grammar too long for one file lies in parts, which are joined in the order of their names. */
function joinParts(folder) {
  if (!existsSync(folder)) return undefined;
  const parts = readdirSync(folder).filter((name) => name.endsWith(".g4part"));
  const text = parts
    .sort()
    .map((name) => readFileSync(join(folder, name), "utf8"))
    .join("\n");
  return { name: `${text.match(/^parser grammar (\w+);/m)[1]}.g4`, text };
}

/** The token types apart from the lexer class, whose base class needs them before it exists. */
function tokenConstants(text) {
  const types = [...text.matchAll(/^(\w+)=(\d+)$/gm)];
  return notice + types.map(([, token, type]) => `export const ${token} = ${type};\n`).join("");
}

/** The generator imports an interface like a value, which no module loader finds. */
function withTypeImports(text) {
  return text.replace(/^import \{(.*)\bParseTreeListener\b/m, "import {$1type ParseTreeListener");
}
