import { setVariableHintLink, variableLink } from "./help-links";
import { versionMarks } from "./version-marks";

/** What follows below the description of these variables. */
const databaseNote = `\n\n> The server sets it whenever the default database changes. \
Without a default database it has the value that is set for the whole server.`;
const notes: Record<string, string> = {
  character_set_database: databaseNote,
  collation_database: databaseNote,
};

/**
 * The help for a variable of the server, made from its line in the table: the declaration, the
 * properties and the description, each a text in Markdown. What is not known is left out.
 */
export function variableRecord(line: string): string[] {
  const [
    name,
    type,
    added,
    deprecated,
    removed,
    preset,
    least,
    greatest,
    valid,
    dynamic,
    scope,
    setVariable,
    anchor,
    sentence,
  ] = line.split("\t").map((cell) => (cell === "?" ? undefined : cell));

  const values = [
    preset && `default: \`${preset}\``,
    least && `min: \`${least}\``,
    greatest && `max: \`${greatest}\``,
    valid && "valid values:",
  ].filter(Boolean);
  const properties = [
    dynamic && `dynamic: ${dynamic}`,
    // Only variables that show the server's state have no scope.
    scope !== undefined && `scope: ${scope}`,
    `[SET_VAR hint](${setVariableHintLink}) ${setVariable === "yes" ? "supported" : "not supported"}`,
  ].filter(Boolean);
  const header = [
    `_**System Variable**_${versionMarks([added, deprecated, removed])}`,
    values.join(", "),
    valid && `- \`${valid.replaceAll(";", "`\n- `")}\``,
    properties.join(", "),
  ];

  const link = variableLink(
    /^(sys|stat)var$/.test(anchor ?? "") ? `${anchor}_${name}` : (anchor ?? ""),
  );
  return [
    `\`\`\`ostra\ndeclare @@${name} ${type ?? ""}\n\`\`\``,
    header.filter(Boolean).join("\n\n"),
    `${sentence ? `${sentence} ` : ""}[[online documentation](${link})].${notes[name!] ?? ""}`,
  ];
}
