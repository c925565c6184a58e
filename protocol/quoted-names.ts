/** A name as statements of the Ostra server take it, whatever it holds. */
export function quotedName(name: string): string {
  return `\`${name.replaceAll("`", "``")}\``;
}

/** The same for a name with those of what it lies in, as a table in its schema. */
export const quoted = (...names: string[]) => names.map((name) => quotedName(name)).join(".");
