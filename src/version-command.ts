export interface PackageManifest {
  productName?: string;
  name?: string;
  version?: string;
}

/** Answers "--version" and "-v" on the standard output. True when that was all that was asked. */
export function handleVersionCommand(
  argv: readonly string[],
  manifest: PackageManifest,
  print: (text: string) => void = console.log,
) {
  const asked = argv.slice(1).some((element) => element === "--version" || element === "-v");
  if (asked) print(`${manifest.productName ?? manifest.name} ${manifest.version}`);
  return asked;
}
