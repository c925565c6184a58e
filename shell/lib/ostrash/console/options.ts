/** What a console lets its user set. */
export class ConsoleOptions {
  /** How many rows of a result are shown; 0 stands for all. Half a million stop the page for half a minute. */
  maxRows = 100_000;

  /** Shows all options, or one, or sets it: "maxRows 100" or "maxRows=100". */
  run(command: string): string {
    const [, name, value] = /^([^\s=]*)\s*=?\s*(.*)$/s.exec(command)!;
    if (name !== "" && name !== "maxRows") throw new Error(`Unknown option: ${name}`);
    if (value !== "") {
      if (!/^\d{1,9}$/.test(value)) throw new Error("maxRows takes a whole number.");
      this.maxRows = Number(value);
    }
    return `maxRows  ${this.maxRows}`;
  }
}
