import { startBackend } from "./backend";
import { consoleProcessFlag, runConsoleProcess } from "./console/javascript-process";
import { sessionProcessFlag } from "./sessions/session-channel";

// The same file runs the backend and, started by it, each database session and console.
if (process.argv.includes(sessionProcessFlag)) {
  const { runSessionProcess } = await import("./sessions/session-process");
  runSessionProcess();
} else if (process.argv.includes(consoleProcessFlag)) {
  runConsoleProcess();
} else {
  startBackend();
}
