import { execFileSync } from "node:child_process";
import { readFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { expect, it } from "vitest";

/** What each folder may use besides itself. A folder that is missing here may use nothing. */
const mayUse: Record<string, string> = {
  protocol: "",
  windowing: "",
  src: "protocol windowing",
  shell: "protocol",
  "page/base": "protocol",
  "page/themes": "page/base",
  "page/reference": "",
  "page/parsing": "protocol page/base page/reference",
  "page/messaging": "protocol page/base",
  "page/controls": "protocol page/base page/messaging page/reference",
  "page/app": "protocol page/base page/messaging page/controls page/themes page/reference",
  "page/file-viewer": "protocol page/base page/messaging page/controls page/themes page/app",
  "page/migration": "protocol page/base page/messaging page/controls page/themes page/app",
  "page/shortcuts": "",
  "page/main":
    "protocol page/base page/messaging page/controls page/themes page/app page/parsing page/reference",
  "page/admin": "protocol page/base page/messaging page/controls page/themes page/app page/main",
  "page/cloud": "protocol page/base page/messaging page/controls page/themes page/app page/main",
  "page/designers":
    "protocol page/base page/messaging page/controls page/themes page/app page/main",
  "page/rest": "protocol page/base page/messaging page/controls page/themes page/app page/main",
};

const folderOf = (file: string) => /^(page\/[^/]+|[^/]+)\//.exec(file)?.[1] ?? "";
const files = execFileSync("git", ["ls-files", "*.ts", "*.tsx"], { encoding: "utf8" })
  .split("\n")
  .filter(
    (file) =>
      /^(page|protocol|windowing|src|shell)\/.*\//.test(file) ||
      /^(protocol|windowing|src)\//.test(file),
  )
  .filter((file) => !/\.test\.tsx?$|\/testing\/|\/gallery\/|^page\/rest\/login\//.test(file));

it("keeps the folders apart", () => {
  const wrong = files.flatMap((file) => {
    const folder = folderOf(file);
    const allowed = [folder, ...(mayUse[folder] ?? "").split(" ")];
    return [...readFileSync(file, "utf8").matchAll(/(?:from|import)[ (]+"(\.[^"]+)"/g)]
      .map(([, path]) => folderOf(`${join(dirname(file), path)}/`))
      .filter((used) => !["package.json", "frontend", ""].includes(used) && !allowed.includes(used))
      .map((used) => `${file} uses ${used}`);
  });
  expect(wrong).toEqual([]);
});
