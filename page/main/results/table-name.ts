const namePart = /`((?:``|[^`])*)`|"((?:""|[^"])*)"|\[([^\]]*)\]|([^.`"[\s]+)/g;

/** The names in a reference such as "shop.`odd.name`", as a statement wrote it. */
export function tableNameParts(reference: string): string[] {
  return Array.from(reference.matchAll(namePart), ([, ticked, quoted, bracketed, bare]) => {
    return ticked?.replaceAll("``", "`") ?? quoted?.replaceAll('""', '"') ?? bracketed ?? bare;
  });
}
