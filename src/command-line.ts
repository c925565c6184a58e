/** Option names and their values; an option without a value holds "true". */
export type CommandLineArguments = Readonly<Record<string, string>>;

/** Reads the options of an argument vector whose first element is the executable. */
export function parseCommandLineArguments(argv: readonly string[]): CommandLineArguments {
  const options = new Map<string, string>();
  for (let index = 1; index < argv.length; ++index) {
    const element = argv[index];
    if (!element.startsWith("--")) continue;
    const option = element.slice(2);
    const equals = option.indexOf("=");
    const next = argv[index + 1];
    if (equals >= 0) {
      options.set(option.slice(0, equals), option.slice(equals + 1));
    } else if (next && !next.startsWith("--")) {
      options.set(option, next);
      ++index;
    } else {
      options.set(option, "true");
    }
  }
  return Object.fromEntries(options);
}
