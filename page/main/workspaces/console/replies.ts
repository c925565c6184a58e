import { type DBType, MessageType, unquote } from "../../../base";
import {
  type BackendColumn,
  type ColumnInfo,
  generateColumnInfo,
  type RowRecord,
} from "../../../controls";
import type { OutputItem, RowsRecord, TextRecord } from "../../editor/results/result-records";
import { changeStatus, type ReplyTotals, setStatus } from "./status-texts";

type Reply = Record<string, unknown>;

/** Turns what a console answers to a command into what its block shows, reply by reply. */
export class ConsoleReplies {
  /** Told ahead of the rows. */
  private columns: ColumnInfo[] = [];

  constructor(
    private readonly dbType: DBType,
    /** Position of the statement; -1 for what is no statement. */
    private readonly index: number,
  ) {}

  /** Nothing when there is nothing to show. The first form that fits decides. */
  read(reply: unknown): TextRecord | RowsRecord | undefined {
    if (Array.isArray(reply)) return this.text(`[\n${reply.map(objectLine).join("")}]`, "xml");
    const result = (reply ?? {}) as Reply;
    if ("documents" in result) return this.readDocuments(result);
    if ("Field 1" in result) {
      this.columns.push(...this.readColumns(result));
      return undefined;
    }
    if ("rows" in result) return this.readRows(result.rows as RowRecord[], result);
    if ("hasData" in result) return this.text(result.info);
    const names = Object.keys(result);
    if (names.length === 1 && names[0] in messageTypes) return this.readMessage(result);
    if ("value" in result) return this.text(result.value);
    if ("class" in result) return this.text(objectTag(result), "xml");
    return this.text(jsonOf(result), "json");
  }

  private readDocuments(result: Reply): TextRecord {
    const { documents, hasData, info, warnings = [] } = result;
    if (!hasData) return this.text(info);
    const { text = [] } = this.text(jsonOf(documents), "json");
    const items = (warnings as { message: string }[]).map(({ message }) => ({
      ...{ type: MessageType.Warning, index: this.index, language: "ansi" },
      content: `\n${message}`,
    }));
    const status = setStatus((documents as unknown[]).length, "document", result);
    const executionInfo = { type: typeOf(result), text: status };
    return { type: "text", text: [...text, ...items], executionInfo };
  }

  private readRows(rows: RowRecord[], totals: ReplyTotals): TextRecord | RowsRecord {
    const { columns } = this;
    this.columns = [];
    if (columns.length === 0) {
      const content = rows.length > 0 ? `${jsonOf(rows)}\n` : changeStatus(0, totals);
      const text = changeStatus(rows.length, totals);
      const language = rows.length > 0 ? "json" : "ansi";
      return { ...this.text(content, language), executionInfo: { text } };
    }
    const executionInfo = { type: typeOf(totals), text: setStatus(rows.length, "row", totals) };
    const plain = rows.map((row) => Object.fromEntries(Object.entries(row).map(withPlainValue)));
    return { type: "resultSetRows", rows: plain, columns, currentPage: 0, executionInfo };
  }

  private readMessage(result: Reply): TextRecord {
    const [[name, value]] = Object.entries(result);
    const content = (value as { message?: string })?.message ?? value;
    const type = messageTypes[name];
    return { ...this.text(content, "ansi", type), executionInfo: { type, text: "" } };
  }

  private readColumns(result: Reply): ColumnInfo[] {
    const described = Object.values(result) as { Name: string; Type: string; Length: number }[];
    const columns = described.map(
      ({ Length: length, Name, Type: type }): BackendColumn => ({
        name: unquote(Name),
        type,
        length,
      }),
    );
    return generateColumnInfo(this.dbType, columns, true);
  }

  private text(value: unknown, language = "ansi", type = MessageType.Info): TextRecord {
    const item: OutputItem = { type, index: this.index, content: String(value ?? ""), language };
    return { type: "text", text: [item], executionInfo: { text: "" } };
  }
}

const messageTypes: Record<string, MessageType> = {
  error: MessageType.Error,
  warning: MessageType.Warning,
  info: MessageType.Info,
  note: MessageType.Info,
  status: MessageType.Info,
};

const typeOf = ({ warningsCount = 0 }: ReplyTotals) =>
  warningsCount > 0 ? MessageType.Warning : undefined;

function jsonOf(value: unknown): string {
  const exact = (_name: string, member: unknown) =>
    typeof member === "bigint" ? String(member) : member;
  return JSON.stringify(value, exact, "\t");
}

/** JSON values stand in one line. NULL stays what it is. */
function withPlainValue([name, value]: [string, unknown]): [string, unknown] {
  const isPlain = typeof value !== "object" || value === null;
  return [name, isPlain ? value : JSON.stringify(value)];
}

function objectTag({ class: kind, name }: Reply): string {
  return `<${kind}${name ? `:${name}` : ""}>`;
}

const objectLine = (object: Reply) => `\t${objectTag(object)}\n`;
