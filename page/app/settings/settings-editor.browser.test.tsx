import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { render } from "vitest-browser-react";
import { requisitions, webSession } from "../../messaging";
import { Settings } from "./settings";
import { SettingsEditor } from "./settings-editor";

beforeEach(async () => {
  vi.spyOn(webSession, "saveProfile").mockClear().mockResolvedValue(true);
  document.body.style.height = "500px";
  await render(
    <div style={{ height: 500 }}>
      <SettingsEditor onBack={() => {}} />
    </div>,
  );
});
afterEach(() => {
  vi.useRealTimers();
  return requisitions.execute("userLoggedOut");
});

const cell = (id: string) => document.getElementById(id)!;

/** Goes into the field of a setting. What is typed there is stored a second later, by the test's clock. */
async function focusField(id: string): Promise<HTMLInputElement> {
  cell(id).scrollIntoView();
  const field = cell(id).querySelector("input")!;
  await userEvent.click(field);
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  return field;
}

const markedCategory = () => document.querySelector(".tabulator-selected")?.textContent;

it("finds settings while the user types, advanced ones on request", async () => {
  const shown = () => document.querySelectorAll("section.settingsListCell").length;
  const all = shown();
  await userEvent.keyboard("worker");
  await expect.element(page.getByText("1 Settings Found")).toBeVisible();
  await page.getByRole("checkbox", { name: "Show Advanced Settings" }).click();
  await expect.element(page.getByText("4 Settings Found")).toBeVisible();
  await page.getByLabelText("Clear Search Input").click();
  await expect.poll(() => cell("theming.themes")?.className).toBe("settingsListCell");
  await page.getByRole("checkbox", { name: "Show Advanced Settings" }).click();
  await expect.poll(shown).toBe(all);
});

it("marks a changed setting, stores it a second later and leaves the focus where it is", async () => {
  const id = "editor.wordWrapColumn";
  const field = await focusField(id);
  await userEvent.keyboard("{ControlOrMeta>}a{/ControlOrMeta}100");
  expect([Settings.get(id), cell(id).className]).toEqual([100, "settingsListCell nonDefault"]);
  vi.advanceTimersByTime(990);
  expect(webSession.saveProfile).not.toHaveBeenCalled();
  vi.advanceTimersByTime(10);
  expect(webSession.saveProfile).toHaveBeenCalledTimes(1);
  expect(document.activeElement).toBe(field);
  await userEvent.keyboard("{ControlOrMeta>}a{/ControlOrMeta}120");
  expect(cell(id).className).toBe("settingsListCell");
});

it("keeps a setting as it was while its field makes no sense", async () => {
  const id = "editor.dbVersion";
  const field = await focusField(id);
  await userEvent.keyboard("{ControlOrMeta>}a{/ControlOrMeta}9.");
  expect(Settings.get(id)).toBeUndefined();
  await expect.element(page.getByText("Enter a version such as 8.0.25.")).toBeVisible();
  await userEvent.keyboard("5.0");
  expect([Settings.get(id), field.value]).toEqual(["9.5.0", "9.5.0"]);
});

it("takes no part of a number that is too large as a whole", async () => {
  const id = "sql.limitRowCount";
  const field = await focusField(id);
  await userEvent.keyboard("{ControlOrMeta>}a{/ControlOrMeta}20000");
  expect([Settings.get(id), field.value]).toEqual([undefined, "20000"]);
  await userEvent.keyboard("{Backspace}");
  expect([Settings.get(id), field.value]).toEqual([2000, "2000"]);
  await userEvent.keyboard("0{Tab}");
  expect([Settings.get(id), field.value]).toEqual([undefined, "1000"]);
});

it("lets tree and list follow each other", async () => {
  const list = document.getElementById("settingsValueList")!;
  const tree = page.getByRole("treegrid", { name: "Settings" });
  await tree.getByText("Shell Session").click();
  expect(list.scrollTop).toBeGreaterThan(0);
  await new Promise(requestAnimationFrame);
  expect(markedCategory()).toBe("Shell Session");

  list.scrollTop = cell("editor.reformatter.keywordCase").offsetTop - list.offsetTop;
  await expect.poll(markedCategory).toBe("SQL Reformatter");
  list.scrollTop = 0;
  await expect.poll(markedCategory).toBe("General");
  expect(page.getByText("SQL Reformatter").elements()).toHaveLength(1);
});
