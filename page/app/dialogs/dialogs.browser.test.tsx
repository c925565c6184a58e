import { type ReactNode, useRef } from "react";
import { afterEach, beforeEach, expect, it } from "vitest";
import { page, userEvent } from "vitest/browser";
import { render } from "vitest-browser-react";
import {
  CloudDialogType,
  type DialogResponse,
  DialogResponseClosure,
  DialogType,
} from "../../base";
import { NotificationCenter, PasswordDialog } from "../../controls";
import { requisitions } from "../../messaging";
import { DialogHost } from "./dialog-host";
import { PageMessages } from "./page-messages";

let messages: PageMessages;
const answers: DialogResponse[] = [];

function Page(): ReactNode {
  const notificationCenter = useRef<NotificationCenter>(null);
  const passwordDialog = useRef<PasswordDialog>(null);
  messages = new PageMessages({
    notificationCenter: () => notificationCenter.current,
    passwordDialog: () => passwordDialog.current,
  });
  return (
    <>
      <input aria-label="Search" />
      <NotificationCenter ref={notificationCenter} />
      <PasswordDialog ref={passwordDialog} />
      <DialogHost />
    </>
  );
}

const takeAnswer = async (answer: DialogResponse) => answers.push(answer) > 0;

beforeEach(async () => {
  answers.length = 0;
  requisitions.register("dialogResponse", takeAnswer);
  await render(<Page />);
});
afterEach(() => requisitions.unregister("dialogResponse", takeAnswer));

const button = (name: string) => page.getByRole("button", { name, exact: true });

it("asks for texts one after the other, and gives the focus back", async () => {
  await page.getByLabelText("Search").click();
  const first = messages.showInputBox("New Schema", "name", "Schema:", "shop");
  await expect.element(page.getByText("New Schema")).toBeVisible();
  await expect(DialogHost.showDialog({ id: "x", type: DialogType.Select })).rejects.toThrow(
    "Select dialog already active.",
  );
  expect(await requisitions.execute("showDialog", { id: "x", type: DialogType.Prompt })).toBe(
    false,
  );
  await userEvent.keyboard("crm{Enter}");
  expect(await first).toBe("crm");

  const second = messages.showInputBox("Another");
  await expect.element(page.getByText("Another")).toBeVisible();
  await userEvent.keyboard("{Escape}");
  expect(await second).toBeUndefined();
  await expect.element(page.getByLabelText("Search")).toHaveFocus();
});

it("asks for the values of a form, and again while something is wrong with them", async () => {
  const values = {
    name: { type: "text", caption: "Name" },
    size: { type: "number", caption: "Size", value: 3 },
  } as const;
  const ask = () =>
    DialogHost.showForm({
      title: "New Shop",
      values,
      problems: ({ name }) => ({ name: name ? "" : "A name is needed." }),
    });
  const first = ask();
  await expect.element(page.getByText("New Shop")).toBeVisible();
  await userEvent.keyboard("{Enter}");
  await expect.element(page.getByText("A name is needed.")).toBeVisible();
  await userEvent.keyboard("north{Tab}12{Enter}");
  expect(await first).toEqual({ name: "north", size: 12 });

  const second = ask();
  const fields = page.getByRole("dialog").getByRole("textbox");
  await expect.element(fields.first()).toHaveValue("");
  await userEvent.keyboard("{Escape}");
  expect(await second).toBeUndefined();
});

it("tells the buttons of a question apart", async () => {
  const ask = async (press: () => Promise<void>) => {
    const answer = messages.confirm("Close the tab?", "Discard", "Keep", "Save");
    await expect.element(page.getByText("Close the tab?")).toBeVisible();
    await press();
    return answer;
  };
  expect(await ask(() => button("Discard").click())).toBe("Discard");
  expect(await ask(() => button("Save").click())).toBe("Save");
  expect(await ask(() => button("Keep").click())).toBeUndefined();
  expect(await ask(() => userEvent.keyboard("{Escape}"))).toBe("Keep");
  // Enter keeps, also after a click beside the question.
  const pressBeside = async () => {
    await page
      .elementLocator(document.querySelector(".portal") as Element)
      .click({ position: { x: 5, y: 5 } });
    await userEvent.keyboard("{Enter}");
  };
  expect(await ask(pressBeside)).toBeUndefined();
});

it("answers requests of the hub with an event", async () => {
  await requisitions.execute("showDialog", {
    id: "explain",
    type: DialogType.Confirm,
    parameters: { prompt: "Run it?", accept: "Run", checkboxId: "quiet", checkboxCaption: "Quiet" },
    data: { tab: 7 },
  });
  await page.getByRole("checkbox", { name: "Quiet" }).click();
  await button("Run").click();
  const options = ["a", "b", "c"];
  const request = { id: "pick", type: DialogType.Select, parameters: { options, default: 2 } };
  await requisitions.execute("showDialog", request);
  await button("OK").click();
  await expect.poll(() => answers).toHaveLength(2);
  const closure = DialogResponseClosure.Accept;
  expect(answers).toMatchObject([
    { id: "explain", type: DialogType.Confirm, closure, data: { tab: 7, quiet: true } },
    { id: "pick", type: DialogType.Select, closure, values: { input: "b" } },
  ]);
  const unknown = { id: "", type: CloudDialogType.VeskEndpoint };
  expect(await requisitions.execute("showDialog", unknown)).toBe(false);
});

it("asks for one password at a time", async () => {
  const passwords = ["one", "two"].map((service) =>
    messages.requestPassword({ requestId: service, service }),
  );
  for (const service of ["one", "two"]) {
    await expect.element(page.getByText(service, { exact: true })).toBeVisible();
    expect(page.getByText("Enter Password").elements()).toHaveLength(1);
    await userEvent.keyboard(`for ${service}{Enter}`);
  }
  expect(await Promise.all(passwords)).toEqual(["for one", "for two"]);
});
