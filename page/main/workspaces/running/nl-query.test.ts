import { expect, it } from "vitest";
import { laidOut } from "./nl-query";

it("lays generated SQL out by its clauses, but for what stands in quotes and small letters", () => {
  const sql = "SELECT a FROM t INNER JOIN u WHERE b = 'x AND y' AND c and d ORDER BY a";
  expect(laidOut(sql)).toBe(`SELECT a 
FROM t 
    INNER JOIN u 
WHERE b = 'x AND y' 
    AND c and d 
ORDER BY a`);
});
