import { expect, it } from "vitest";
import { endpointForm } from "./endpoint";
import { isExcludeList } from "./exclude-list";

it.each([
  ['"a.b", "c.d"', true],
  ['"a.b",\n"c.d"', true],
  ["a.b, c.d", false],
  ['"a.b" "c.d", x', false],
  ["x\n\ny", true],
])("the exclude list %j is sound: %s", (text, isSound) => {
  expect(isExcludeList(text)).toBe(isSound);
});

it("reads exclude lists as their pattern says, in a time that grows with them alone", () => {
  const pattern = /^("[^\n]*"\s*,\s*)*$/m;
  const signs = ['"', '"', ",", " ", "\n", "a"];
  const differences: string[] = [];
  for (let number = 0; number < signs.length ** 6; number++) {
    const text = Array.from({ length: 6 }, (_, at) => signs[Math.floor(number / 6 ** at) % 6]);
    const list = text.join("");
    if (isExcludeList(list) !== pattern.test(`${list},`)) differences.push(list);
  }
  expect(differences).toEqual([]);
  expect(isExcludeList(`${'"a", '.repeat(50_000)}x`)).toBe(false);
});

const endpoint = {
  instanceName: "router",
  ostraUserName: "ann",
  ostraUserPassword: "x",
  createDbConnection: true,
  domainName: "db.example.com",
  publicIp: true,
  sslCertificate: true,
  portForwarding: true,
  kalo: true,
};

it.each<[object, string[]]>([
  [{}, []],
  [{ cpuCount: 512, memorySize: 1 }, []],
  [{ cpuCount: 0, memorySize: 1025 }, ["cpuCount", "memorySize"]],
  [{ domainName: "" }, ["sslCertificate", "domainName"]],
  [{ publicIp: false }, ["sslCertificate", "domainName"]],
  [{ portForwarding: false }, ["createDbConnection"]],
  [
    { portForwarding: false, kalo: false },
    ["portForwarding", "sslCertificate", "createDbConnection"],
  ],
])("an endpoint with %j has problems at %j", (change, keys) => {
  const problems = endpointForm.problems({ ...endpoint, ...change });
  expect(Object.keys(problems).sort()).toEqual(keys.sort());
});
