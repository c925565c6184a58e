import { randomUUID } from "node:crypto";
import { quoted } from "../../../../protocol/quoted-names";
import { CommandArguments, isRecord } from "../arguments";
import type { DatabaseSession } from "../sessions/database-session";
import { queryRows } from "../sessions/query-rows";

export interface ChatTable {
  schema_name: string;
  table_name: string;
}

interface FoundSegment extends ChatTable {
  title: string;
  segment: string;
  matches: number;
}

/** The most that an answer goes back to. */
const mostSegments = 5;

/**
 * Answers a question from the loaded documents. No language model can be reached, so the answer
 * quotes the segments that have most words in common with the question.
 */
export async function answer(
  session: DatabaseSession,
  question: string,
  options: Record<string, unknown>,
  send: (data: Record<string, unknown>) => void,
): Promise<void> {
  if (session.target.dbType !== "Ostra") {
    throw new Error("The chat needs an Ostra server with Vantor. This connection has none.");
  }
  const given = new CommandArguments(options);
  send({ info: "Searching the documents ..." });
  const tables = await tablesFor(session, given);
  const found: FoundSegment[] = [];
  for (const table of tables) found.push(...(await search(session, table, wordsOf(question))));
  const most = Math.max(...found.map(({ matches }) => matches));
  const best = found
    .filter(({ matches }) => matches > most / 2)
    .sort((one, other) => other.matches - one.matches)
    .slice(0, mostSegments);
  const text = answerText(tables.length > 0, best);
  for (const token of text.match(/\S+\s*/g) ?? []) send({ token });
  const used = tables.filter((table) => best.some((segment) => isSame(segment, table)));
  send({
    conversation_id: given.optionalText("conversation_id") ?? randomUUID(),
    chat_history: historyWith(given, question, text),
    // A locked list stays as the user has left it.
    ...(!given.any("lock_table_list") && { tables: used }),
    documents: best.map(({ title, segment }) => ({ title, segment })),
    ...(given.any("return_prompt") === true && { prompt: promptFor(given, question, best) }),
  });
}

const isSame = (one: ChatTable, other: ChatTable) =>
  one.schema_name === other.schema_name && one.table_name === other.table_name;

async function tablesFor(
  session: DatabaseSession,
  options: CommandArguments,
): Promise<ChatTable[]> {
  const loaded = (await queryRows(
    session,
    "SELECT schema_name, table_name FROM ostra_tasks.vector_table_i WHERE loaded",
  )) as unknown as ChatTable[];
  const schema = options.optionalText("schema_name");
  const chosen = options.any("lock_table_list")
    ? ((options.any("tables") ?? []) as ChatTable[]).filter(isRecord)
    : undefined;
  return loaded.filter(
    (table) =>
      (!schema || table.schema_name === schema) &&
      (!chosen || chosen.some((one) => isSame(one as unknown as ChatTable, table))),
  );
}

/** Words that stand in any question. */
const common = new Set(
  (
    "about and are can did does for from has have how into its may much many our say says should " +
    "that the their them then there they this was what when where which who why will with you your"
  ).split(" "),
);

function wordsOf(question: string): string[] {
  const words = question.toLowerCase().match(/[\p{L}\p{N}]{3,}/gu) ?? [];
  return [...new Set(words)].filter((word) => !common.has(word)).slice(0, 20);
}

async function search(
  session: DatabaseSession,
  table: ChatTable,
  words: string[],
): Promise<FoundSegment[]> {
  if (words.length === 0) return [];
  const matches = words.map(() => "(INSTR(LOWER(segment), ?) > 0)").join(" + ");
  const rows = await queryRows(
    session,
    `SELECT document_name, segment, ${matches} AS matches FROM ${quoted(table.schema_name, table.table_name)}
     HAVING matches > 0 ORDER BY matches DESC, document_id, segment_number LIMIT ${mostSegments}`,
    words,
  );
  return rows.map((row) => ({
    ...table,
    title: String(row.document_name).replace(/^nimbra:\/\/[^/]*\//, ""),
    segment: String(row.segment),
    matches: Number(row.matches),
  }));
}

function answerText(hasDocuments: boolean, found: FoundSegment[]): string {
  if (!hasDocuments) return "No documents are loaded that this chat could answer from.";
  if (found.length === 0) return "The loaded documents say nothing about this.";
  return `The documents say:\n\n${found.map(({ segment }) => segment).join("\n\n")}`;
}

/** A question that is asked again replaces what was said before. */
function historyWith(options: CommandArguments, question: string, text: string) {
  const id = options.optionalText("chat_query_id");
  const history = options.has("chat_history") ? options.list("chat_history").filter(isRecord) : [];
  const entry = { chat_query_id: id, user_message: question, chat_bot_message: text };
  const isAgain = id !== undefined && history.some(({ chat_query_id }) => chat_query_id === id);
  if (!isAgain) return [...history, entry];
  return history.map((one) => (one.chat_query_id === id ? entry : one));
}

function promptFor(options: CommandArguments, question: string, found: FoundSegment[]): string {
  const parts = [
    options.optionalText("preamble"),
    ...found.map(({ title, segment }) => `${title}: ${segment}`),
    `Question: ${question}`,
  ];
  return parts.filter(Boolean).join("\n\n");
}
