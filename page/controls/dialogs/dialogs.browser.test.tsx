import { type ChangeEvent, createRef } from "react";
import { expect, onTestFinished, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { render } from "vitest-browser-react";
import { DialogResponseClosure } from "../../base";
import { requisitions } from "../../messaging";
import { Button } from "../button";
import { Dropdown } from "../dropdown";
import { DropdownItem } from "../dropdown-item";
import { Input } from "../input";
import { Portal } from "../popups/portal";
import { ConfirmDialog } from "./confirm-dialog";
import { Dialog, LateDialogs } from "./dialog";
import { PasswordDialog } from "./password-dialog";

test("Escape is for the topmost portal alone, even if that one ignores it", async () => {
  const closed: string[] = [];
  const refs = ["lower", "upper"].map((id) => ({ id, ref: createRef<Portal>() }));
  await render(
    refs.map(({ id, ref }) => (
      <Portal key={id} ref={ref} id={id} onClose={(cancelled) => closed.push(`${id} ${cancelled}`)}>
        {id}
      </Portal>
    )),
  );
  const [lower, upper] = refs.map(({ ref }) => ref.current as Portal);

  lower.open();
  upper.open({ closeOnEscape: false });
  await expect.poll(() => Portal.portalStack.length).toBe(2);
  await userEvent.keyboard("{Escape}");
  expect(closed).toEqual([]);

  upper.updateOptions({ closeOnEscape: true });
  await expect.poll(() => upper.state.options.closeOnEscape).toBe(true);
  await userEvent.keyboard("{Escape}{Escape}");
  expect(closed).toEqual(["upper true", "lower true"]);
  await expect.poll(() => document.querySelectorAll(".portal").length).toBe(0);
});

test("a portal that is opened again while its owner hears of the closing stays open", async () => {
  const ref = createRef<Portal>();
  const onClose = vi.fn((_cancelled: boolean) => ref.current?.open());
  const screen = await render(
    <Portal ref={ref} onClose={onClose}>
      <Input value="question" />
    </Portal>,
  );

  ref.current?.open();
  await expect.element(screen.getByRole("textbox")).toBeVisible();
  const first = document.querySelector(".portal input");
  ref.current?.close(false);

  await expect.poll(() => document.querySelector(".portal input") !== first).toBe(true);
  await expect.element(screen.getByRole("textbox")).toBeVisible();
  expect(onClose.mock.calls).toEqual([[false, expect.anything()]]);
});

test("a dialog that comes late takes no letter of what is being typed, and waits longer for a password", async () => {
  const ref = createRef<Dialog>();
  const texts = { name: "", password: "" };
  const note = (event: ChangeEvent<HTMLInputElement>) => {
    texts[event.target.name as "name"] = event.target.value;
  };
  let lastKey = 0;
  const screen = await render(
    <div onKeyDownCapture={({ timeStamp }) => (lastKey = timeStamp)}>
      <input name="name" aria-label="Name" onChange={note} />
      <input name="password" type="password" aria-label="Secret" onChange={note} />
      <Dialog ref={ref} content={<Input autoFocus />} />
    </div>,
  );
  const isShown = () => document.querySelector(".portal") !== null;
  await screen.getByLabelText("Name").click();
  await userEvent.keyboard("an");
  // So long ago was the last key, whatever the machine takes for it.
  let pause = 900;
  const clock = vi.spyOn(performance, "now").mockImplementation(() => lastKey + pause);
  onTestFinished(() => void clock.mockRestore());
  ref.current?.open();
  expect([ref.current?.isOpen, isShown()]).toEqual([true, false]);
  await userEvent.keyboard("n");
  expect(isShown()).toBe(false);
  pause = 1100;
  await expect.poll(isShown).toBe(true);
  ref.current?.close(false);

  await screen.getByLabelText("Secret").click();
  await userEvent.keyboard("se");
  ref.current?.open();
  await new Promise((resolve) => setTimeout(resolve, 250));
  await userEvent.keyboard("cret{Enter}");
  await expect.poll(isShown).toBe(true);
  expect(texts).toEqual({ name: "ann", password: "secret" });
  ref.current?.close(false);
});

test("a dialog that comes late waits until a list is closed", async () => {
  const ref = createRef<Dialog>();
  const screen = await render(
    <>
      <Dropdown aria-label="Workspace">
        <DropdownItem id="home" caption="Home" />
      </Dropdown>
      <Dialog ref={ref} content={<Input autoFocus />} />
    </>,
  );
  await screen.getByRole("combobox").click();
  await expect.element(screen.getByRole("option")).toBeVisible();
  ref.current?.open();
  await screen.getByRole("option").click();
  await expect.element(screen.getByRole("dialog")).toBeVisible();
  ref.current?.close(false);
});

test("a dialog that loads waits for the answer to a question, and the next one opens from within it", async () => {
  const [question, late, inner] = [1, 2, 3].map(() => createRef<Dialog>());
  const screen = await render(
    <>
      <Dialog ref={question} caption="Question" />
      <LateDialogs>
        <Dialog ref={late} caption="Late" content={<Dialog ref={inner} caption="Inner" />} />
      </LateDialogs>
    </>,
  );
  question.current?.open();
  await expect.element(screen.getByText("Question")).toBeVisible();
  late.current?.open();
  await userEvent.keyboard("{Escape}");
  expect(question.current?.isOpen).toBe(false);
  await expect.element(screen.getByText("Late")).toBeVisible();
  inner.current?.open();
  await expect.element(screen.getByText("Inner")).toBeVisible();
  await userEvent.keyboard("{Escape}{Escape}");
});

test("a dialog keeps the focus inside and gives it back", async () => {
  const ref = createRef<Dialog>();
  const screen = await render(
    <>
      <Button id="opener" caption="Open" onClick={() => ref.current?.open()} />
      <Dialog
        ref={ref}
        caption="Edit"
        content={<Input id="name" autoFocus value="" />}
        actions={{ end: [<Button key="ok" id="ok" caption="OK" />] }}
      />
    </>,
  );
  const focused = () => document.activeElement?.id;

  document.getElementById("opener")?.focus();
  await userEvent.keyboard("{Enter}");
  await expect.element(screen.getByRole("dialog")).toBeVisible();
  expect(focused()).toBe("name");

  await userEvent.tab();
  expect(focused()).toBe("ok");
  await userEvent.tab();
  expect(focused()).toBe("closeButton");
  await userEvent.tab({ shift: true });
  expect(focused()).toBe("ok");

  // As when the field that had the focus goes away.
  (document.activeElement as HTMLElement).blur();
  await userEvent.tab();
  expect(focused()).toBe("closeButton");

  await userEvent.keyboard("{Escape}");
  await expect.poll(focused).toBe("opener");
});

test("Enter stands for the main button of a dialog also after a click on its text", async () => {
  const ref = createRef<Dialog>();
  const onClick = vi.fn();
  const ok = <Button key="ok" caption="OK" isDefault onClick={onClick} />;
  const screen = await render(<Dialog ref={ref} content="Sure?" actions={{ end: [ok] }} />);
  ref.current?.open();
  await screen.getByText("Sure?").click();
  await userEvent.keyboard("{Enter}");
  expect(onClick).toHaveBeenCalledOnce();
  ref.current?.close(false);
});

test("a dialog that opened below another program's takes the focus when that gives it back", async () => {
  const ref = createRef<Dialog>();
  const ok = <Button key="ok" id="ok" caption="OK" isDefault />;
  await render(
    <>
      <Button id="behind" caption="Behind" />
      <Dialog ref={ref} caption="Question" actions={{ end: [ok] }} />
    </>,
  );
  const above = document.body.appendChild(document.createElement("dialog"));
  above.showModal();
  ref.current?.open();
  await expect.poll(() => document.getElementById("ok")).not.toBeNull();
  above.remove();
  document.getElementById("behind")?.focus();
  expect(document.activeElement?.id).toBe("ok");
  await userEvent.keyboard("{Escape}");
  await expect.poll(() => document.activeElement?.id).toBe("behind");
});

test("a disabled dialog ignores Escape until it is enabled again", async () => {
  const ref = createRef<Dialog>();
  const dialog = (disabled: boolean) => <Dialog ref={ref} caption="Busy" disabled={disabled} />;
  const screen = await render(dialog(false));
  ref.current?.open();

  await screen.rerender(dialog(true));
  await userEvent.keyboard("{Escape}");
  expect(ref.current?.isOpen).toBe(true);

  await screen.rerender(dialog(false));
  await userEvent.keyboard("{Escape}");
  expect(ref.current?.isOpen).toBe(false);
});

test("a dialog stays where it is when its content grows too long for the window", async () => {
  await page.viewport(1200, 950);
  onTestFinished(() => page.viewport(1200, 800));
  const ref = createRef<Dialog>();
  const dialog = (height: number) => (
    <Dialog ref={ref} caption="Growing" content={<div style={{ height }} />} />
  );
  const { rerender } = await render(dialog(300));
  ref.current?.open();
  await expect.poll(() => document.querySelector(".dialog")).not.toBeNull();
  const { top } = document.querySelector(".dialog")!.getBoundingClientRect();
  await rerender(dialog(2000));

  const grown = document.querySelector(".dialog")!.getBoundingClientRect();
  expect([grown.top, grown.bottom < 950]).toEqual([top, true]);
});

test("the title bar moves a dialog, what stands on it doesn't", async () => {
  const ref = createRef<Dialog>();
  await render(<Dialog ref={ref} caption={<b id="caption">Move me</b>} content="Content" />);
  ref.current?.open();
  await expect.poll(() => document.querySelector(".dialog .title")).not.toBeNull();

  const frame = document.querySelector(".dialog") as HTMLElement;
  const bar = frame.querySelector(".title") as HTMLElement;
  /** Drags from a place on the title bar by 30 pixels to the right and 20 down. */
  const drag = async (x: number) => {
    const { left, top } = bar.getBoundingClientRect();
    await userEvent.dragAndDrop(bar, document.body, {
      sourcePosition: { x, y: 22 },
      targetPosition: { x: left + x + 30, y: top + 42 },
    });
    return frame.style.transform.replace(/\.\d+/g, "");
  };
  const caption = document.getElementById("caption") as HTMLElement;

  expect(await drag(caption.offsetLeft - bar.offsetLeft + 10)).toBe("");
  expect(await drag(200)).toBe("translate(30px, 20px)");
  expect(await drag(200)).toBe("translate(60px, 40px)");
});

test.each([
  ["accept", DialogResponseClosure.Accept],
  ["refuse", DialogResponseClosure.Decline],
  ["alternative", DialogResponseClosure.Alternative],
  ["closeButton", DialogResponseClosure.Cancel],
])("a confirm dialog closed by %s reports that once, with the check box", async (id, closure) => {
  const ref = createRef<ConfirmDialog>();
  const onClose = vi.fn();
  const screen = await render(<ConfirmDialog ref={ref} onClose={onClose} />);
  const buttons = { accept: "&Yes", refuse: "&No", alternative: "Later", default: "&Yes" };
  ref.current?.show("Drop it?", buttons, undefined, ["It is gone then."], { a: 1 }, "all", "All");

  // The focus is on a button, so the question must be told with the dialog.
  const question = screen.getByRole("dialog", { name: "Confirm" });
  await expect.element(question).toBeVisible();
  const told = question.element().ariaDescribedByElements!;
  expect(told.map(({ textContent }) => textContent).join()).toContain("Drop it?");
  await screen.getByRole("checkbox").click();
  expect(document.querySelector(".default")?.textContent).toBe("Yes");
  await userEvent.click(document.getElementById(id) as HTMLElement);

  expect(onClose.mock.calls).toEqual([[closure, { a: 1, all: true }]]);
});

test("the password dialog tells an empty password from a cancelled one", async () => {
  const ref = createRef<PasswordDialog>();
  const screen = await render(<PasswordDialog ref={ref} />);
  const ask = (request: object) => ref.current?.show({ requestId: "1", ...request });

  const accepted = ask({ user: "ada" });
  await screen.getByText("OK").click();
  expect(await accepted).toBe("");

  const cancelled = ask({});
  await expect.element(screen.getByRole("dialog")).toBeVisible();
  await userEvent.keyboard("{Escape}");
  expect(await cancelled).toBeUndefined();

  const abandoned = ask({});
  await expect.element(screen.getByRole("dialog")).toBeVisible();
  void requisitions.execute("socketStateChanged", false);
  expect(await abandoned).toBeUndefined();
});

test("the password dialog accepts only what it was asked for", async () => {
  const ref = createRef<PasswordDialog>();
  const screen = await render(<PasswordDialog ref={ref} />);
  const answer = ref.current?.show({ requestId: "1", confirmPassword: true });

  await expect.element(screen.getByText("Enter a password.")).toBeVisible();
  await userEvent.keyboard("secret{Enter}");
  await expect.element(screen.getByText("Confirm the password.")).toBeVisible();
  await userEvent.tab();
  await userEvent.keyboard("secre{Enter}");
  await expect.element(screen.getByText("Passwords do not match.")).toBeVisible();
  await expect.element(screen.getByText("OK")).toHaveClass("disabled");
  await userEvent.keyboard("t{Enter}");

  expect(await answer).toBe("secret");
});
