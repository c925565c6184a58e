import { spawnSync } from "node:child_process";
import { existsSync, mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { join } from "node:path";

const folders = ["ostra", "sqlite"];

const notice =
  "// Generated from the grammar above this folder by: node scripts/build.mjs grammars\n";

/** Generates the recognizers of the named grammars, or of all, into `generated` beside them. */
export function generateAll(names = folders) {
  for (const name of names) generate(join(import.meta.dirname, name));
}

function generate(home) {
  const names = existsSync(home) ? readdirSync(home) : [];
  const grammars = names.filter((name) => name.endsWith(".g4"));
  if (grammars.length === 0) return;

  const output = join(home, "generated");
  rmSync(output, { recursive: true, force: true });
  mkdirSync(output);
  for (const name of grammars) {
    writeFileSync(join(output, name), readFileSync(join(home, name), "utf8"));
  }
  const joined = joinParts(join(home, "grammar"));
  if (joined) writeFileSync(join(output, joined.name), joined.text);

  // The lexer comes first: the parser reads its token numbers.
  const all = readdirSync(output).sort(
    (a, b) => Number(a.includes("Parser")) - Number(b.includes("Parser")),
  );
  const command = ["--no-install", "antlr-ng", "-Dlanguage=TypeScript", "-o", ".", ...all];
  const { status } = spawnSync("npx", command, {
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
