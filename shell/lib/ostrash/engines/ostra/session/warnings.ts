import { EngineError } from "../../engine";

export interface Warning {
  level: "Note" | "Warning" | "Error";
  code: number;
  message: string;
}

/** What the last statement had to say, for SHOW WARNINGS. */
export class Warnings {
  list: Warning[] = [];

  constructor(private readonly most: () => number) {}

  get errors(): Warning[] {
    return this.list.filter(({ level }) => level === "Error");
  }

  get isFull(): boolean {
    return this.list.length >= this.most();
  }

  add = (message: string, code: number, level: Warning["level"] = "Warning"): void => {
    if (!this.isFull) this.list.push({ level, code, message });
  };

  /** Tells of an error that does not end the statement. */
  tolerate({ message, code }: EngineError): void {
    this.add(message, code);
  }

  /** Throws, or leaves a note where the statement says IF EXISTS or IF NOT EXISTS. */
  refuse({ message, code }: EngineError, tolerant: boolean): void {
    if (!tolerant) throw new EngineError(message, code);
    this.add(message, code, "Note");
  }
}
