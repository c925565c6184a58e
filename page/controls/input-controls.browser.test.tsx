import { Component, type ReactNode, useState } from "react";
import { expect, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import { render } from "vitest-browser-react";
import { CheckState, DropdownVariant } from "../base";
import { requisitions } from "../messaging";
import { Button } from "./button";
import { Checkbox } from "./checkbox";
import { Dropdown, type DropdownProperties } from "./dropdown";
import { DropdownItem } from "./dropdown-item";
import { Input, type InputProperties } from "./input";
import { Search, type SearchProperties } from "./search";
import { UpDown } from "./up-down";

test("a button leaves the focus where the user types, and keeps its click to itself", async () => {
  const clicked = vi.fn();
  const outside = vi.fn();
  const screen = await render(
    <div onClick={outside}>
      <input aria-label="query" />
      <Button caption="Run" onClick={(_event, props) => clicked(props.className)} className="x" />
      <Button caption="Off" disabled onClick={clicked} />
    </div>,
  );

  await screen.getByLabelText("query").click();
  outside.mockClear();
  await screen.getByText("Run").click();
  expect(document.activeElement).toBe(screen.getByLabelText("query").element());
  expect(clicked.mock.calls).toEqual([["x"]]);
  expect(outside).not.toHaveBeenCalled();

  await screen.getByText("Off").click({ force: true });
  expect(clicked).toHaveBeenCalledTimes(1);
  expect(outside).toHaveBeenCalledTimes(1);
});

test("a button leaves keys with Ctrl to the window", async () => {
  const clicked = vi.fn();
  const outside = vi.fn();
  await render(
    <div onKeyDown={({ key }) => outside(key)}>
      <Button onClick={clicked} />
    </div>,
  );
  await userEvent.keyboard("{Tab}{Control>}{Enter}{/Control}");
  expect(outside).toHaveBeenCalledWith("Enter");
  expect(clicked).not.toHaveBeenCalled();
});

test("the middle button pastes what is selected where it is pressed, and not elsewhere", async () => {
  const screen = await render(
    <>
      <input aria-label="query" defaultValue="ab" />
      <Button caption="Run" />
    </>,
  );
  // What is selected belongs to the whole machine: another test may just have changed it.
  const isRefused: boolean[] = [];
  const note = (event: MouseEvent) => isRefused.push(event.defaultPrevented);
  window.addEventListener("mouseup", note);
  await screen.getByText("Run").click({ button: "middle" });
  await screen.getByLabelText("query").click({ button: "middle" });
  window.removeEventListener("mouseup", note);
  expect(isRefused).toEqual([true, false]);
});

test("a held Enter presses a button once, and not the one that it brought the focus to", async () => {
  const log = vi.fn();
  const screen = await render(
    <>
      <Button
        id="ask"
        onClick={() => {
          log("ask");
          document.getElementById("answer")?.focus();
        }}
      />
      <Button id="answer" onClick={() => log("answer")} />
    </>,
  );
  screen.container.querySelector<HTMLElement>("#ask")!.focus();
  await userEvent.keyboard("{Enter>4/}");
  expect(log.mock.calls).toEqual([["ask"]]);
});

test("Enter means the field alone, not the text that it brought the focus to", async () => {
  const screen = await render(
    <>
      <textarea aria-label="text" />
      <Input onConfirm={() => screen.getByLabelText("text").element().focus()} />
    </>,
  );
  await screen.getByRole("textbox").last().click();
  await userEvent.keyboard("{Enter}");
  await expect.element(screen.getByLabelText("text")).toHaveFocus();
  await expect.element(screen.getByLabelText("text")).toHaveValue("");
});

test("the Tab key leads past a disabled button", async () => {
  await render(
    <>
      <Button id="first" />
      <Button disabled />
      <Button id="last" />
    </>,
  );
  document.getElementById("first")?.focus();
  await userEvent.tab();
  expect(document.activeElement?.id).toBe("last");
});

test("a button with a request raises it in place of its click handler, by mouse and key", async () => {
  const clicked = vi.fn();
  const served = vi.fn(() => true);
  requisitions.register("profileLoaded", served);
  const screen = await render(
    <Button caption="Commit" requestType="profileLoaded" onClick={clicked} />,
  );

  await screen.getByText("Commit").click();
  (screen.getByText("Commit").element() as HTMLElement).focus();
  await userEvent.keyboard("{Enter}");
  requisitions.unregister("profileLoaded", served);

  expect(served).toHaveBeenCalledTimes(2);
  expect(clicked).not.toHaveBeenCalled();
});

test.each([
  ["{Enter}", {}, ["confirm a"]],
  ["{Shift>}{Enter}{/Shift}", {}, ["confirm a"]],
  ["{Enter}", { multiLine: true }, []],
  ["{Shift>}{Enter}{/Shift}", { multiLine: true }, ["confirm a"]],
  ["{Enter}", { multiLine: true, multiLineSwitchEnterKeyBehavior: true }, ["confirm a"]],
  ["{Escape}", {}, ["cancel"]],
  ["{Escape}", { onCustomKeyDown: () => true }, []],
])("%s in a field with %o leads to %o", async (keys, properties, expected) => {
  const events: string[] = [];
  await render(
    <Input
      autoFocus
      value="a"
      onConfirm={(_event, { value }) => events.push(`confirm ${value}`)}
      onCancel={() => events.push("cancel")}
      {...(properties as InputProperties)}
    />,
  );

  await userEvent.keyboard(keys);
  expect(events).toEqual(expected);
});

test("a check box shows the state of its owner, not its own", async () => {
  const changes: CheckState[] = [];
  const screen = await render(
    <Checkbox
      caption="Follow"
      checkState={CheckState.Indeterminate}
      onChange={(state) => changes.push(state)}
    />,
  );

  const box = screen.getByRole("checkbox");
  await box.click();
  await box.click();
  (box.element() as HTMLElement).focus();
  await userEvent.keyboard(" ");

  expect(changes).toEqual([CheckState.Checked, CheckState.Checked, CheckState.Checked]);
  await expect.element(box).toHaveClass("indeterminate");
});

class NumberOwner extends Component<{ initial?: number | bigint | string; max?: number }> {
  override state = { value: this.props.initial };

  override render(): ReactNode {
    return (
      <>
        <UpDown
          value={this.state.value}
          max={this.props.max}
          placeholder={10}
          onChange={(value) => this.setState({ value })}
        />
        <output>{String(this.state.value)}</output>
      </>
    );
  }
}

test("half a number stays in the field until it is one", async () => {
  const screen = await render(<NumberOwner initial={7} />);
  const field = screen.getByRole("textbox");
  const stored = () => document.querySelector("output")?.textContent;

  await userEvent.clear(field);
  await userEvent.type(field, "-");
  await expect.element(field).toHaveValue("-");
  expect(stored()).toBe("");

  await userEvent.type(field, "1.");
  await expect.element(field).toHaveValue("-1.");
  await userEvent.type(field, "5");
  expect(stored()).toBe("-1.5");

  await userEvent.type(field, "x{ArrowDown}");
  await expect.element(field).toHaveValue("-1.5x");
  await userEvent.tab();
  await expect.element(field).toHaveValue("-1.5");
});

test.each([
  { start: undefined, max: undefined, stepped: "11", shown: "11" },
  { start: 11, max: 10, stepped: "11", shown: "10" },
  {
    start: "12345678901234567890",
    max: undefined,
    stepped: "12345678901234567891",
    shown: "12345678901234567891",
  },
])("a step up from $start gives $stepped", async ({ max, shown, start, stepped }) => {
  const screen = await render(<NumberOwner initial={start} max={max} />);

  await userEvent.click(document.getElementById("up") as HTMLElement);
  expect(document.querySelector("output")?.textContent).toBe(stepped);
  await expect.element(screen.getByRole("textbox")).toHaveValue(shown);
});

test("a search field reports complete values and leaves the state to its owner", async () => {
  const changes: unknown[] = [];
  const buttons = { matchCase: true, useRegExp: true, clearAll: true, hideClearAllWhenEmpty: true };
  const search = (values: SearchProperties["values"]) => (
    <Search
      buttons={buttons}
      values={values}
      onChange={(_event, _props, changed) => changes.push(changed)}
    />
  );
  const screen = await render(search({ value: "a", useRegExp: true }));

  await screen.getByRole("button", { name: "Match Case" }).click();
  await screen.getByRole("button", { name: "Use Regular Expression" }).click();
  await screen.getByRole("button", { name: "Clear Search Input" }).click();
  await userEvent.type(screen.getByRole("textbox"), "b");
  await userEvent.keyboard("{Escape}");

  const common = { matchCase: false, matchWholeWord: false, useRegExp: true };
  expect(changes).toEqual([
    { ...common, value: "a", matchCase: true },
    { ...common, value: "a", useRegExp: false },
    { ...common, value: "" },
    { ...common, value: "ab" },
    { ...common, value: "" },
  ]);
  await screen.rerender(search({ value: "" }));
  expect(document.getElementById("clearAll")).toBeNull();
});

function Choice({ chosen, ...properties }: { chosen: string[] } & DropdownProperties) {
  const [selection, select] = useState(new Set(["view"]));
  return (
    <Dropdown
      {...properties}
      selection={selection}
      onSelect={(_, ids) => {
        chosen.push([...ids].join());
        select(ids);
      }}
    >
      {["table", "view", "event", "trigger", "stored program", "stored result"].map((id) => (
        <DropdownItem key={id} id={id} caption={id} />
      ))}
    </Dropdown>
  );
}

test("a closed drop-down chooses what a key leads to, and opens for one of several and in a title", async () => {
  const chosen: string[] = [];
  const screen = await render(<Choice chosen={chosen} />);
  const box = screen.getByRole("combobox");
  /** At a time of their own: a word ends where the keys rest. */
  const press = (timeStamp: number, keys: Iterable<string>) => {
    for (const key of keys) {
      const event = new KeyboardEvent("keydown", { key, bubbles: true });
      box.element().dispatchEvent(Object.defineProperty(event, "timeStamp", { value: timeStamp }));
    }
  };
  press(0, "tri");
  press(2000, ["End", "Home", "ArrowUp", "ArrowDown"]);
  press(4000, "stored r");
  const keys = ["trigger", "stored result", "table", "stored result", "table"];
  expect(chosen).toEqual([...keys, "stored program", "stored result"]);
  await expect.element(box).toHaveAttribute("aria-expanded", "false");
  await screen.rerender(<Choice chosen={chosen} variant={DropdownVariant.AiryDropdown} />);
  press(6000, "tri");
  await expect.element(box).toHaveAttribute("aria-expanded", "true");
  expect(chosen.at(-1)).toBe("stored result");
  press(6000, ["Enter"]);
  expect(chosen.at(-1)).toBe("trigger");
  await expect.element(box).toHaveAttribute("aria-expanded", "false");
  await screen.rerender(<Choice chosen={chosen} multiSelect />);
  press(8000, "ev");
  await expect.element(box).toHaveAttribute("aria-expanded", "true");
  press(8000, ["Enter"]);
  expect(chosen.at(-1)).toBe("trigger,event");
});

test("a drop-down tells which entry of its list the keys are at", async () => {
  const screen = await render(
    <Dropdown aria-label="Kind" selection="view" onSelect={() => {}}>
      {["table", "view", "event"].map((id) => (
        <DropdownItem key={id} id={id} caption={id} />
      ))}
    </Dropdown>,
  );
  const box = screen.getByRole("combobox", { name: "Kind" }).element() as HTMLElement;
  const heard = () => {
    const { ariaSelected, textContent } = box.ariaActiveDescendantElement ?? {};
    return [box.ariaExpanded, textContent, ariaSelected];
  };
  box.focus();
  await userEvent.keyboard("{Alt>}{ArrowDown}{/Alt}");
  await expect.poll(heard).toEqual(["true", "view", "true"]);
  await userEvent.keyboard("{ArrowDown}");
  await expect.poll(heard).toEqual(["true", "event", "false"]);
  await userEvent.keyboard("{Escape}");
  await expect.poll(heard).toEqual(["false", undefined, undefined]);
  // These are keys of the window.
  await userEvent.keyboard("{Control>}{Enter}{PageDown}{/Control}");
  expect(box.ariaExpanded).toBe("false");
});
