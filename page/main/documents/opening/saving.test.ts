import { gunzipSync } from "node:zlib";
import { expect, it, vi } from "vitest";
import { EntityType } from "../../../app";
import { appParameters } from "../../../base";
import { requisitions } from "../../../messaging";
import type { DocumentTab } from "../open-document";
import { saveDocument } from "./saving";

it("hands texts to the host in the order of the wishes, long ones packed", async () => {
  appParameters.embedded = true;
  const sent = vi.spyOn(requisitions, "executeRemote").mockReturnValue(true);
  // Some letters lie where two parts of the text meet.
  const long = `a${"🙂".repeat(600_000)}`;
  const save = (text: string) => {
    const file = { version: 1, savedVersion: 0, content: () => text };
    const entry = { type: EntityType.Script, id: "s", caption: "Script" };
    return saveDocument({ document: { file }, entry } as unknown as DocumentTab, false);
  };
  await Promise.all([save(long), save("short")]);
  const texts = sent.mock.calls.map(([, data]) => {
    const { content, encoding } = data as { content: string; encoding?: string };
    return encoding ? gunzipSync(Buffer.from(content, "base64")).toString() : content;
  });
  expect(texts.map((text) => text.length)).toEqual([long.length, 5]);
  expect(texts[0] === long).toBe(true);
  sent.mockRestore();
});
