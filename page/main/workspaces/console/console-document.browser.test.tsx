import { expect, it } from "vitest";
import { userEvent } from "vitest/browser";
import { render } from "vitest-browser-react";
import { setUi, type UiLayer, ui } from "../../../base";
import { signIn } from "../../connections/testing/sign-in";
import type { StandalonePlace } from "../../documents/open-document";
import { ConsoleDocument } from "./console-document";

it("runs what is meant of a block, and nothing that was only begun or is to be explained", async () => {
  await signIn();
  const told: string[] = [];
  setUi({ ...ui, showInformationMessage: async (text) => void told.push(text) } as UiLayer);
  const details = { sessionId: "test", caption: "Console", dbConnectionId: 1 };
  const entry = { id: "console", details } as unknown as StandalonePlace["entry"];
  const console = await ConsoleDocument.open({ entry, changed: () => {} });
  const { unmount } = await render(
    <div style={{ display: "flex", height: 600 }}>{console.render()}</div>,
  );
  const blocks = () => [...console.state.model.executionContexts!];
  const answers = () =>
    blocks().map(({ presentation }) => presentation.data.output.map(({ content }) => content));
  const isAnswered = (text: string) => expect.poll(() => answers().flat().join()).toContain(text);
  await isAnswered("Welcome");
  await userEvent.keyboard("\\sql{Control>}{Enter}{/Control}");
  await isAnswered("SQL mode");

  await userEvent.keyboard("SET @a = 1;{Enter}DO 1;{Control>}{Shift>}{Enter}{/Shift}{/Control}");
  await isAnswered("Query OK");
  const [block] = blocks().slice(-1);
  expect(block.presentation.data.output).toMatchObject([{ index: 1 }]);
  await console.runBlock(block, { explain: true });
  expect(told).toEqual([expect.stringContaining("EXPLAIN")]);
  expect(block.presentation.data.output).toHaveLength(1);

  console.selectSchema("sys");
  await isAnswered("Default schema set to `sys`.");
  expect(blocks().map(({ code }) => code)).toContain("SET @a = 1;\nDO 1;");
  await unmount();
  await console.end();
});
