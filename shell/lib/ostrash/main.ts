import { setFlagsFromString } from "node:v8";
import { backupProgramFlag } from "./backups/program/flags";
import { consoleProcessFlag, runConsoleProcess } from "./console/javascript-process";
import { formattingFlag, runFormatting } from "./formatting/format-aside";
import { copyingFlag } from "./migration/copying/tasks";
import { restServiceFlag } from "./rest/http/lending";
import { sessionProcessFlag } from "./sessions/session-channel";

// This one makes long loops faster while they run, and some of them wrong: restored files had other bytes.
if (process.version.startsWith("v26.")) setFlagsFromString("--no-maglev-osr");

// The same file runs the backend and, started by it, each database session, console, backup, copy,
// REST service and formatting of a long text.
if (process.argv.includes(sessionProcessFlag)) {
  const { runSessionProcess } = await import("./sessions/session-process");
  runSessionProcess();
} else if (process.argv.includes(consoleProcessFlag)) {
  runConsoleProcess();
} else if (process.argv[2] === backupProgramFlag) {
  const { runBackupProgram } = await import("./backups/program");
  await runBackupProgram(process.argv.slice(3));
} else if (process.argv[2] === copyingFlag) {
  const { runMigrationCopying } = await import("./migration/copying");
  runMigrationCopying();
} else if (process.argv[2] === formattingFlag) {
  await runFormatting();
} else if (process.argv[2] === restServiceFlag) {
  const { runRestService } = await import("./rest/http/server");
  runRestService();
} else {
  const { startBackend } = await import("./backend");
  startBackend();
}
