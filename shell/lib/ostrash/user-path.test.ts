/*
 * Checks that userPath normalizes full paths, puts the home folder in place of a leading "~", and
 * throws on relative ones.
 */
import { homedir } from "node:os";
import { expect, it } from "vitest";
import { userPath } from "./user-path";

it("takes full paths and those below the user's own folder, and no others", () => {
  expect(userPath("/data/../data/shop.db")).toBe("/data/shop.db");
  expect(userPath("~/shop.db")).toBe(`${homedir()}/shop.db`);
  for (const path of ["shop.db", "./shop.db", "~ann/shop.db"]) {
    expect(() => userPath(path)).toThrow("is no full path");
  }
});
