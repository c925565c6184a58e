import { expect, it } from "vitest";
import { takeSecrets } from "./connection-secrets";

it("takes secrets out of a connection, whatever way they came in", () => {
  const { clean, secrets } = takeSecrets({
    user: "ann",
    password: "1",
    ssh: "joe:p@ss:2@jump:22",
    "ssh-identity-file": "~/.ssh/id",
    "extra-options": { "api-key": "3", pass: "4", "ssh-pass": "5", bypass: "yes", empty: "" },
    urls: ["ostra://bob:6@db:3306", "c:\\data\\me@home.db"],
  });
  expect(clean).toEqual({
    user: "ann",
    ssh: "joe@jump:22",
    "ssh-identity-file": "~/.ssh/id",
    "extra-options": { bypass: "yes", empty: "" },
    urls: ["ostra://bob@db:3306", "c:\\data\\me@home.db"],
  });
  expect(Object.fromEntries(secrets)).toEqual({
    password: "1",
    "ssh-password": "p@ss:2",
    "api-key": "3",
    pass: "4",
    "ssh-pass": "5",
    "urls-password": "6",
  });
});
