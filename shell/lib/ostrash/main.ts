import { startBackend } from "./backend";
import { sessionProcessFlag } from "./sessions/session-channel";

// The same file runs the backend and, started by it, each database session.
if (process.argv.includes(sessionProcessFlag)) {
  const { runSessionProcess } = await import("./sessions/session-process");
  runSessionProcess();
} else {
  startBackend();
}
