import { expect, it } from "vitest";
import { parseOstraShellExtraArguments } from "./ostrash-runtime";

it.each([
  [undefined, []],
  ["  \t ", []],
  ["--a  --b=c", ["--a", "--b=c"]],
  [`"two words" 'it"s' ""`, ["two words", 'it"s']],
  [`--path="C:\\dir\\\\x"y`, ["--path=C:\\dir\\xy"]],
  [`"say \\"hi\\""`, ['say "hi"']],
  [`a\\ b "open end`, ["a\\", "b", "open end"]],
])("splits %j", (text, tokens) => {
  expect(parseOstraShellExtraArguments(text)).toEqual(tokens);
});
