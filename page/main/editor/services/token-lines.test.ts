import { expect, it } from "vitest";
import { tokenLines } from "./token-lines";

it("cuts tokens at the ends of lines", () => {
  const text = "a /* b\n\nc */ d";
  const tokens = [
    { type: "identifier", offset: 0, length: 1 },
    { type: "comment", offset: 2, length: 10 },
    { type: "identifier", offset: 13, length: 1 },
  ];
  expect(
    tokenLines(text, tokens).map(({ column, length, line, type }) => {
      return `${type} ${line}:${column}+${length}`;
    }),
  ).toEqual(["identifier 0:0+1", "comment 0:2+4", "comment 2:0+4", "identifier 2:5+1"]);
});

it("looks for the end of a long line once, not for each token", () => {
  const tokens = Array.from({ length: 1_000_000 }, (_, index) => {
    return { type: "number", offset: index * 5, length: 1 };
  });
  expect(tokenLines("1234,".repeat(tokens.length), tokens)).toHaveLength(tokens.length);
});
