import { readFileSync, writeFileSync } from "node:fs";
import { readJson, writeJson } from "../../../../protocol/exact-json";
import { isRecord } from "../arguments";
import { answer } from "../cloud/chat";
import { tarnpoolStatus } from "../cloud/tarnpool-status";
import { userPath } from "../user-path";
import type { CommandFamily } from "./command";
import { sessionArgument } from "./connection-argument";

/** Documents in the analytics engine, and the chat about them. */
export const cogna = {
  "cogna.status": (args, context) => {
    sessionArgument(args, context);
    return { language_support: true };
  },
  "cogna.tarnpool_status": (args, context) =>
    tarnpoolStatus(sessionArgument(args, context).serviceSession, {
      schemaName: args.optionalText("schema_name"),
      memoryUsed: args.optionalNumber("memory_used"),
      memoryTotal: args.optionalNumber("memory_total"),
      tablesHash: args.optionalText("tarnpool_tables_hash"),
      tasksHash: args.optionalText("tarnpool_tasks_hash"),
    }),
  "cogna.chat": (args, context, request) =>
    answer(
      sessionArgument(args, context).serviceSession,
      args.text("prompt"),
      args.optionalRecord("options") ?? {},
      (data) => request.send({ data }),
    ),
  "cogna.save_chat_options": (args) => {
    const text = writeJson(args.record("options"), { indent: "  " });
    writeFileSync(userPath(args.text("file_path")), `${text}\n`);
  },
  "cogna.load_chat_options": (args) => {
    const path = userPath(args.text("file_path"));
    const text = readFileSync(path, "utf8");
    try {
      const options: unknown = readJson(text);
      if (isRecord(options)) return options;
    } catch {
      // What is wrong with it helps nobody who has chosen another file by mistake.
    }
    throw new Error(`"${path}" holds no chat options.`);
  },
} satisfies Partial<CommandFamily<"vesk">>;
