const signs = ["⊕", "⊘", "⊗"];

/** The versions that added, deprecated and removed something, as " (⊕ 5.7.8, ⊗ 8.0.0)". */
export function versionMarks(versions: readonly (string | undefined)[]): string {
  const marks = signs.flatMap((sign, i) => (versions[i] ? `${sign} ${versions[i]}` : []));
  return marks.length > 0 ? ` (${marks.join(", ")})` : "";
}
