/*
 * Checks that secrets are split off from a connection's record while the rest stays as it was, and
 * that values of the wrong type are found by name. The taking yields a cleaned copy and a flat
 * Map, so the tests compare both halves.
 */
import { expect, it } from "vitest";
import { takeSecrets, unusableOption, unusableSetting } from "./connection-secrets";

it("takes secrets out of a connection, whatever way they came in", () => {
  const { clean, secrets } = takeSecrets({
    user: "ann",
    password: "1",
    ssh: " joe:p@ /ss:2@jump:22 ",
    "ssh-identity-file": "~/.ssh/id",
    "extra-options": { "api-key": "3", pass: "4", "ssh-pass": "5", bypass: "yes", empty: "" },
    urls: ["ostra://bob:6@db:3306", "https://db:8443/v@2", "c:\\data\\me@home.db"],
  });
  expect(clean).toEqual({
    user: "ann",
    ssh: " joe@jump:22 ",
    "ssh-identity-file": "~/.ssh/id",
    "extra-options": { bypass: "yes", empty: "" },
    urls: ["ostra://bob@db:3306", "https://db:8443/v@2", "c:\\data\\me@home.db"],
  });
  expect(Object.fromEntries(secrets)).toEqual({
    password: "1",
    "ssh-password": "p@ /ss:2",
    "api-key": "3",
    pass: "4",
    "ssh-pass": "5",
    "urls-password": "6",
  });
});

it("leaves all else as it is, however much it looks like a secret", () => {
  const options = {
    host: "db",
    user: "corp:joe@example.com",
    schema: "a:b@c",
    "ssl-cipher": "HIGH:!aNULL:!MD5:@STRENGTH",
    "ssl-key": "/keys/private-key.pem",
    db_file: "/a:b@c",
    ssh: "joe@jump:22",
  };
  expect(takeSecrets(options)).toEqual({ clean: options, secrets: new Map() });
});

it.each([
  ["ssh://joe@jump:22", "ssh://joe@jump:22", undefined],
  ["ssh://joe:p@jump:22", "ssh://joe@jump:22", "p"],
  ["joe@corp://p@jump", "joe@corp@jump", "//p"],
])("takes the password alone out of %s", (ssh, clean, password) => {
  const taken = takeSecrets({ ssh });
  expect([taken.clean.ssh, taken.secrets.get("ssh-password")]).toEqual([clean, password]);
});

it("finds an option that is no text", () => {
  const wrong = [{ dbFile: 5 }, { host: 1 }, { "compression-algorithms": 7 }, { ssh: null }];
  expect(wrong.map(unusableOption)).toEqual(["dbFile", "host", "compression-algorithms", "ssh"]);
  // Only own names of the option table count, so the inherited "toString" is no known option.
  expect(unusableOption({ host: "db", port: 3306, toString: 5 })).toBeUndefined();
});

it("finds a setting that cannot be shown", () => {
  const wrong = [{ default_editor: {} }, { badge: 5 }, { ravelinBackup: { backupUser: null } }];
  expect(wrong.map(unusableSetting)).toEqual(["default_editor", "badge", "ravelinBackup"]);
  const usable = { defaultEditor: "DB Script", ravelin_backup: { backup_user: "ann" }, mine: {} };
  expect(unusableSetting(usable)).toBeUndefined();
});
