import { Component, createRef, type ReactNode } from "react";
import { expect, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import { render } from "vitest-browser-react";
import { DialogResponseClosure, DialogType } from "../../base";
import { AwaitableValueEditDialog } from "./awaitable-value-edit-dialog";
import { DialogHub } from "./dialog-hub";
import type { DialogSection, DialogValidation, DialogValue, DialogValues } from "./dialog-values";
import { ValueEditDialog, type ValueEditDialogProperties } from "./value-edit-dialog";
import type { CustomEditorProperties } from "./value-editors";

const { Accept, Decline } = DialogResponseClosure;

function form(...sections: Array<Partial<DialogSection>>): DialogValues {
  return {
    id: "form",
    sections: new Map(
      sections.map((section, index) => [`section${index}`, { values: {}, ...section }]),
    ),
  };
}

async function showForm(
  values: DialogValues,
  properties: ValueEditDialogProperties = {},
  contexts?: string[],
) {
  const ref = createRef<ValueEditDialog>();
  const screen = await render(<ValueEditDialog ref={ref} {...properties} />);
  ref.current?.show(values, { title: "Edit", contexts });
  await expect.element(screen.getByRole("dialog")).toBeVisible();
  return { screen, dialog: ref.current as ValueEditDialog };
}

const byId = (id: string) => document.getElementById(id) as HTMLElement;

test("edits go into the given record, each with its value and a validation", async () => {
  const log: unknown[] = [];
  const onChange = (value: unknown) => log.push(value);
  const values: Record<string, DialogValue> = {
    name: { type: "text", value: "a", onChange },
    port: { type: "number", value: 1, max: 500, onChange },
    days: { type: "number", value: 1, whole: true, onChange },
    open: { type: "boolean", caption: "Open", onChange },
    kind: { type: "choice", value: "old", choices: ["one", "two"], onChange },
    tags: { type: "set", value: [], tagSet: ["x", "y"], onChange },
  };
  const onValidate = vi.fn(() => ({ messages: {} }));
  const { screen } = await showForm(form({ values }), { onValidate });
  expect(onValidate).not.toHaveBeenCalled();
  expect(byId("kind").textContent).toBe("old");

  await userEvent.type(byId("name"), "b");
  await userEvent.fill(byId("port"), "-");
  await userEvent.fill(byId("port"), "900");
  await userEvent.fill(byId("days"), "2.75");
  await screen.getByText("Open").click();
  byId("kind").focus();
  await userEvent.keyboard("{ArrowDown}");
  await userEvent.click(byId("tags"));
  await screen.getByRole("checkbox", { name: "y" }).click();

  const typed = ["ab", 500, 2, true, "one", ["y"]];
  expect(log).toEqual(typed);
  expect(onValidate).toHaveBeenCalledTimes(typed.length);
  expect(Object.values(values).map(({ value }) => value)).toEqual(typed);
});

test("an accepted form is handed over once, however often Enter is pressed", async () => {
  let finish: (answer: boolean) => void = () => {};
  const onClose = vi.fn((_closure: DialogResponseClosure) => {
    return new Promise<boolean>((resolve) => {
      finish = resolve;
    });
  });
  const onValidate = vi.fn(async () => ({ messages: {} }));
  const values = { name: { type: "text", value: "a" } } as const;
  const { dialog, screen } = await showForm(form({ values }), { onClose, onValidate });

  byId("name").focus();
  await userEvent.keyboard("{Enter}{Enter}");
  await expect.element(screen.getByText("OK")).toHaveClass("disabled");
  await userEvent.keyboard("{Enter}");
  expect(onClose).toHaveBeenCalledTimes(1);

  // The owner couldn't save it.
  finish(false);
  await expect.element(screen.getByText("OK")).not.toHaveClass("disabled");

  dialog.preventConfirm(true);
  await userEvent.keyboard("{Enter}");
  dialog.preventConfirm(false);
  expect(onClose).toHaveBeenCalledTimes(1);

  await screen.getByText("OK").click();
  finish(true);
  await expect.poll(() => document.querySelector(".dialog")).toBeNull();
  expect(onClose.mock.calls.map(([closure]) => closure)).toEqual([Accept, Accept]);
});

test("what was cancelled while it was checked doesn't accept the next form", async () => {
  const onClose = vi.fn((_closure: DialogResponseClosure) => undefined);
  const checks: Array<(validation: DialogValidation) => void> = [];
  const onValidate = () => new Promise<DialogValidation>((resolve) => checks.push(resolve));
  const values = { name: { type: "text", value: "a" } } as const;
  const { dialog, screen } = await showForm(form({ values }), { onClose, onValidate });
  await screen.getByText("OK").click();
  await screen.getByText("Cancel").click();
  dialog.show(form({ values }));
  checks[0]({ messages: {} });
  await screen.getByText("OK").click();
  await expect.poll(() => checks.length).toBe(2);
  expect(onClose.mock.calls.map(([closure]) => closure)).toEqual([Decline]);
});

test("a form with messages stays open, and shows what they are about", async () => {
  const onClose = vi.fn();
  const onValidate = (closing: boolean, { sections }: DialogValues): DialogValidation => {
    const isWrong = closing && sections.get("section0")?.values.name.value !== "ok";

    return isWrong
      ? { messages: { limit: "Too low.\n".repeat(20) }, requiredContexts: ["advanced"] }
      : { messages: {} };
  };
  const longText: DialogValue = { type: "text", multiLine: true, multiLineCount: 60 };
  const { screen } = await showForm(
    form(
      { values: { name: { type: "text", value: "o" }, note: longText } },
      { contexts: ["advanced"], values: { limit: { type: "number", value: 1 } } },
    ),
    { onClose, onValidate, advancedActionCaption: "Advanced" },
  );
  expect(byId("limit")).toBeNull();

  await screen.getByText("OK").click();
  await expect.element(screen.getByRole("alert")).toBeInViewport({ ratio: 0.95 });
  await expect.element(screen.getByRole("checkbox")).toHaveClass("checked");
  await expect.element(byId("limit")).toHaveFocus();
  expect(onClose).not.toHaveBeenCalled();

  await userEvent.type(byId("name"), "k{Enter}");
  await expect.poll(() => onClose.mock.calls.length).toBe(1);
});

test("a slow answer to an earlier edit doesn't replace that to a later one", async () => {
  const answers: Array<(message?: string) => void> = [];
  const onValidate = () =>
    new Promise<{ messages: Record<string, string> }>((resolve) => {
      answers.push((message) => resolve({ messages: message ? { name: message } : {} }));
    });
  const { screen } = await showForm(form({ values: { name: { type: "text" } } }), { onValidate });

  await userEvent.type(byId("name"), "ab");
  answers[1]("late");
  answers[0]();
  await expect.element(screen.getByText("late")).toBeVisible();
});

test("pages of a group keep the user's choice, and Cancel the user's edits", async () => {
  const onClose = vi.fn();
  const onSelectTab = vi.fn();
  const values = form(
    { groupName: "g", caption: "First", values: { a: { type: "text", value: "1" } } },
    { groupName: "g", caption: "Second", values: { b: { type: "text", value: "2" } } },
  );
  const { dialog, screen } = await showForm(values, { onClose, onSelectTab });

  await screen.getByText("Second").click();
  await userEvent.type(byId("b"), "3");
  dialog.updateInputValue("new", "b");
  await expect.element(byId("b")).toHaveValue("new");
  await userEvent.keyboard("{Control>}{PageUp}{/Control}");
  await expect.element(byId("a")).toHaveFocus();
  await screen.getByText("Cancel").click();

  expect(onSelectTab.mock.calls).toEqual([["Second"], ["First"]]);
  expect(onClose.mock.calls).toEqual([[Decline, values, undefined]]);
  expect(values.sections.get("section1")?.values.b.value).toBe("new");
});

test("linked fields edit the active entry of a relation", async () => {
  const people = [
    { id: 1, caption: "ada", mail: "a@x" },
    { id: 2, caption: "grace", mail: undefined },
    { id: 3, caption: "new", mail: "" },
  ];
  const onChange = vi.fn();
  const { screen } = await showForm(
    form({
      values: {
        people: { type: "relation", value: people, relations: { mail: "address" }, onChange },
        address: { type: "text", caption: "Mail" },
      },
    }),
  );

  await userEvent.type(byId("people.mail"), "y");
  expect(onChange.mock.calls).toEqual([["a@xy", expect.anything()]]);

  await screen.getByText("grace").click();
  await expect.poll(() => byId("people.mail")).toBeNull();
  await screen.getByText("grace").click({ button: "right" });
  await screen.getByText("Remove Selected Entry").click();
  await expect.poll(() => people.map(({ caption }) => caption)).toEqual(["ada", "new"]);
  await expect.element(byId("people.mail")).toHaveValue("a@xy");
});

test("entries of a matrix are added, renamed and removed in a new record", async () => {
  const onChange = vi.fn();
  const options: DialogValue = { type: "matrix", value: { a: "1", b: "2" }, onChange };
  const { screen } = await showForm(form({ values: { options } }));

  await screen.getByText("a", { exact: true }).dblClick();
  await expect.element(byId("name")).toHaveValue("a");
  await userEvent.fill(byId("name"), "c");
  await userEvent.keyboard("{Enter}");
  await expect.poll(() => options.value).toEqual({ b: "2", c: "1" });

  // The same by keys alone.
  screen.getByRole("grid").element().focus();
  await userEvent.keyboard("{ArrowDown}{Enter}");
  await expect.element(byId("name")).toHaveValue("b");
  await userEvent.keyboard("{Escape}");

  await screen.getByText("b", { exact: true }).click();
  await userEvent.click(byId("buttonRemoveEntry"));
  await expect.poll(() => options.value).toEqual({ c: "1" });
  expect(onChange.mock.calls.map(([name]) => name)).toEqual(["c", "b"]);
});

class Counter extends Component<CustomEditorProperties<number>> {
  override render(): ReactNode {
    const { onDataChange, values = 0 } = this.props;
    const readOutput = () => log.push(document.querySelector("output")?.textContent);

    return (
      <button type="button" onClick={() => onDataChange?.(values + 1, readOutput)}>
        Count <output>{values}</output>
      </button>
    );
  }
}

const log: unknown[] = [];

class CountDialog extends AwaitableValueEditDialog {
  override get id(): string {
    return "countDialog";
  }

  override async show(start: number): Promise<unknown> {
    const count: DialogValue = { type: "custom", value: start, component: <Counter /> };
    const { closure } = await this.doShow(() => form({ values: { count } }), { title: "Count" });
    return closure === Accept ? count.value : closure;
  }
}

test("a dialog can be awaited, and its custom editors report whole values", async () => {
  const ref = createRef<CountDialog>();
  const screen = await render(<CountDialog ref={ref} />);

  const accepted = ref.current?.show(4);
  await screen.getByText("Count 4").click();
  expect(log).toEqual(["5"]);
  expect(byId("countDialog")).not.toBeNull();
  await screen.getByText("OK").click();
  expect(await accepted).toBe(5);

  const declined = ref.current?.show(1);
  await screen.getByText("Cancel").click();
  expect(await declined).toBe(Decline);
});

class CountHub extends DialogHub<DialogType> {
  protected readonly dialogTypes = [[DialogType.Prompt, LateCountDialog]] as const;
}

class LateCountDialog extends CountDialog {
  override show = async () => {
    await new Promise((resolve) => setTimeout(resolve));
    return super.show(4);
  };
}

test("a dialog that comes late opens on the page where it was asked for", async () => {
  const hub = createRef<CountHub>();
  const [one, other] = [{}, {}];
  const pages = [one, other];
  const draw = (page: object, open = pages) => <CountHub ref={hub} page={page} pages={open} />;
  const screen = await render(draw(one));
  const ask = () => hub.current!.showDialog({ type: DialogType.Prompt, id: "" });
  const accepted = ask();
  await screen.rerender(draw(other));
  expect(await ask()).toBe(DialogResponseClosure.Cancel);
  await new Promise((resolve) => setTimeout(resolve, 300));
  expect(byId("countDialog")).toBeNull();
  await screen.rerender(draw(one));
  await screen.getByText("OK").click();
  expect(await accepted).toBe(4);

  const closed = ask();
  await screen.rerender(draw(other, [other]));
  expect(await closed).not.toBe(Accept);
  expect(byId("countDialog")).toBeNull();
});
