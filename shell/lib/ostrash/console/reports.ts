interface Report {
  description: string;
  /** The statement that answers it, made of what the user writes behind its name. */
  statement(given: string): string;
}

const reports: Record<string, Report | undefined> = {
  query: {
    description: "Runs the statement behind it",
    statement: (given) => given || refuse("The report query takes a statement."),
  },
  threads: {
    description: "Lists the sessions of the server",
    statement: (given) =>
      given ? refuse("The report threads takes no arguments.") : "SHOW FULL PROCESSLIST",
  },
};

/** What \show answers when it names no report. */
export const reportList = Object.entries(reports)
  .map(([name, report]) => `${name.padEnd(9)}${report!.description}`)
  .join("\n");

export function reportStatement(command: string): string {
  const [, name, given] = /^(\S+)\s*(.*)$/s.exec(command)!;
  const key = name.toLowerCase();
  const report = Object.hasOwn(reports, key) ? reports[key] : undefined;
  return report ? report.statement(given) : refuse(`Unknown report: ${name}`);
}

function refuse(reason: string): never {
  throw new Error(reason);
}
