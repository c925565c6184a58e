import { expect, it } from "vitest";
import { browserEnvironment } from "./chromium";

it.runIf(process.platform === "linux").each([
  [{}, { LC_CTYPE: "C.UTF-8" }],
  [
    { LC_ALL: "C", LANG: "de_DE.UTF-8" },
    { LC_ALL: "", LANG: "C", LC_CTYPE: "C.UTF-8" },
  ],
  [{ LANG: "de_DE" }, { LANG: "de_DE", LC_CTYPE: "C.UTF-8" }],
  [{ LC_CTYPE: "el_GR.utf8" }, { LC_CTYPE: "el_GR.utf8" }],
  [{ LANG: "de_DE.UTF-8" }, { LANG: "de_DE.UTF-8" }],
])("lets the browser read names of files in any alphabet: %j", (given, expected) => {
  expect(browserEnvironment(given)).toMatchObject(expected);
});
