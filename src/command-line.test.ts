/*
 * Compares the whole result for each argument vector, so stray options would show up too. When an
 * option is repeated, the last value wins.
 */
import { expect, it } from "vitest";
import { parseCommandLineArguments } from "./command-line";

it.each([
  [["--ostrash-runtime-dir=/a=b"], { "ostrash-runtime-dir": "/a=b" }],
  [["--x", "value", "--y"], { x: "value", y: "true" }],
  [["--x", "--y"], { x: "true", y: "true" }],
  [["--x", ""], { x: "true" }],
  [["-x", "loose", "--y=1", "loose"], { y: "1" }],
  [["--x=1", "--x", "2"], { x: "2" }],
])("reads %j", (args, options) => {
  // The parser skips the first element, even though this one looks like an option.
  expect(parseCommandLineArguments(["--executable", ...args])).toEqual(options);
});
