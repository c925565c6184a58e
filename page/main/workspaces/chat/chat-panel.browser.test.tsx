import { expect, it } from "vitest";
import { page, userEvent } from "vitest/browser";
import { render } from "vitest-browser-react";
import type { ConnectionPage } from "../../documents/open-document";
import { Chat } from "./chat";
import { ChatPanel } from "./chat-panel";

it("leaves what is written before the prompt alone when an answer brings the next one", async () => {
  const chat = new Chat();
  chat.hasLanguages = false;
  for (const name of ["schema", "history", "tables", "docs", "model"]) {
    chat.openSection(`${name}Section`, false);
  }
  chat.openSection("promptSection", true);
  chat.learn(chat.conversation, { prompt: "Which tables?" });
  await render(<ChatPanel page={{ remembered: { chat } } as ConnectionPage} />);
  const field = page.getByRole("textbox", { name: "Generated Prompt" });
  await expect.element(field).toHaveValue("Which tables?");

  (field.element() as HTMLElement).focus();
  await userEvent.keyboard("{Control>}a{/Control}Be ");
  chat.learn(chat.conversation, { prompt: "How many rows?" });
  await userEvent.keyboard("brief.");
  await expect.element(field).toHaveValue("Be brief.");
  expect(chat.options.preamble).toBe("Be brief.");

  (document.activeElement as HTMLElement).blur();
  chat.learn(chat.conversation, { prompt: "Since when?" });
  await expect.element(field).toHaveValue("Since when?");
});
