import { versionMarks } from "./version-marks";

/** The names of arguments in a form of a function; its own keywords are in capitals. */
const argumentNames = /\b([a-z]\w*|[A-Z])\b/g;

/**
 * The help for a built-in function of the server, made from its line in the table: the forms in
 * which it is called, and what it gives, each as Markdown.
 */
export function functionRecord(line: string): string[] {
  const [name, added, deprecated, removed, type, forms, parameters, sentence] = line.split("\t");
  const described = parameters.split(";").filter(Boolean);
  const blocks = forms
    .split(";")
    .filter(Boolean)
    .map((form) => {
      const own = described.filter((each) =>
        form.match(argumentNames)?.includes(/^\w+/.exec(each)![0]),
      );
      const lines = own.map((each) => `- ${each.replace(/^\w+/, "`$&`")}`);
      return [`**${name}**${form.replace(argumentNames, "`$1`")}`, ...lines].join("\n");
    });
  return [
    [...blocks, `returns: ${type}`].join("\n\n"),
    `_**System Function**_${versionMarks([added, deprecated, removed])}\n\n${sentence}`,
  ];
}
