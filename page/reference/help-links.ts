/** Where the server's documentation stands. */
const documentation = "https://docs.example.com/doc/manual/8.0/en";

/** The page that tells what the SET_VAR hint is. */
export const setVariableHintLink = `${documentation}/optimizer-hints.html#optimizer-hints-set-var`;

export function variableLink(anchor: string): string {
  return `${documentation}/server-system-variables.html#${anchor}`;
}
