export interface ObjectName {
  schema?: string;
  name: string;
}

/** Whether two names mean the same: capitals make no difference, in any alphabet. */
export function sameName(one: string, other: string): boolean {
  return one === other || (one.length === other.length && nameKey(one) === nameKey(other));
}

/** A form that is equal for such names, and for texts that hold them. */
export function nameKey(name: string): string {
  // The small letter of "Σ" depends on whether something follows.
  return name.toLowerCase().replaceAll("ς", "σ");
}

/** The same for all names that mean one table. */
export const tableKey = (schema: string, name: string): string => nameKey(`${schema}.${name}`);

/** The one that is called so. Where two names differ in their capitals alone, the exact one is meant. */
export function findNamed<T extends { name: string }>(all: T[], name: string): T | undefined {
  return all.find((one) => one.name === name) ?? all.find((one) => sameName(one.name, name));
}

export const systemSchemas = [
  "information_schema",
  "ostra",
  "ostra_tasks",
  "performance_schema",
  "sys",
];

export function isSystemSchema(name: string): boolean {
  return systemSchemas.some((one) => sameName(one, name));
}
