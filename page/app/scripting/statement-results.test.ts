import { expect, it } from "vitest";
import { shiftQELStacktraceLineNumbers } from "./statement-results";

it("moves a stack trace to the lines of the editor, and finds its last place", () => {
  const trace = ["<js>:3:5-9", "/ostra/sql/session.js:7:1-2", "<js>:1-4:2-8", "at native code"];
  expect(shiftQELStacktraceLineNumbers(trace.join("\n\n"), 10)).toEqual({
    message: `Exception Stack Trace: 
<js>:13:5-9
/ostra/sql/session.js:7:1-2
<js>:11-14:2-8
at native code`,
    range: { startLineNumber: 11, startColumn: 2, endLineNumber: 14, endColumn: 8 },
  });
  expect(shiftQELStacktraceLineNumbers(null, 10)).toBeUndefined();
  const long = shiftQELStacktraceLineNumbers("a:1:1-1\n".repeat(60), 0);
  expect(long?.message.split("\n")).toHaveLength(51);
});
