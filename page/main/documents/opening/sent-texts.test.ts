import { expect, it } from "vitest";
import { sendText } from "./sent-texts";

it("hands texts to the host in the order of the wishes, also where one takes a while to write", async () => {
  const sent: string[] = [];
  const send = (text: string | Promise<string>) =>
    sendText("notebook", text, (content) => sent.push(content));
  const slow = new Promise<string>((resolve) => setTimeout(resolve, 50, "first"));
  await Promise.all([send(slow), send("second")]);
  expect(sent).toEqual(["first", "second"]);
});
