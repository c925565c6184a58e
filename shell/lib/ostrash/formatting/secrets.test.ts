import { expect, it } from "vitest";
import { withoutSecrets } from "./secrets";

it.each([
  ["create user 'a'@'b' identified by 'x', c identified with 'p' by \"y\" comment 'z'"],
  ["alter user a identified by 'x' replace 'y' password expire"],
  ["set password for 'a'@'b' = 'x'; select 'b' = 'b'"],
  ["SET PASSWORD = PASSWORD('x')"],
  ["create user a identified by /* new */ N'x' 'y', b identified by _utf8mb4 'x'"],
  ["change replication source to source_user='a', source_password='x', source_port=1"],
  [
    "create rest auth app a vendor b app id 'z' app secret 'x' url 'z'; alter rest auth app a client secret \"y\"",
  ],
  ["-- it's new\ncreate server s options (user 'a', password 'x')"],
])("masks the passwords in %s", (sql) => {
  expect(withoutSecrets(sql)).toBe(sql.replace(/'[xy]'|"y"/g, "'***'"));
});

it.each([
  "select 'my password', 'x' from t where name = 'x'",
  "select 'The password isn''t = x', 'identified by them'",
  "select identified, replace(a, 'x', 'y') from t",
])("leaves %s as it is", (sql) => {
  expect(withoutSecrets(sql)).toBe(sql);
});

it.each([
  "prepare p from 'alter user a identified by ''x'''",
  `set @sql = "set password for 'a' = 'x'"; prepare p from @sql`,
  "prepare p from 'alter user a identified with p by \\'x\\' account unlock'",
])("masks the passwords of a statement within a text: %s", (sql) => {
  const masked = withoutSecrets(sql);
  expect(masked).toMatch(/(by|=) \*\*\*['"]/);
  expect(masked).not.toContain("x");
});

it("keeps nothing behind the word in a text that cannot be read", () => {
  expect(withoutSecrets("create user a identified by 'x")).not.toContain("x");
});
