import type { Page } from "playwright";
import { expect } from "vitest";
import type { notifications } from "./user";

/** The columns of his table. Nobody changes a tag, so it tells whose value one is. */
const [id, tag, name, n] = [0, 1, 2, 3];

/** The table takes no larger one into `n`. */
export const largest = 8999;

/** What stands in the rows on the screen, and where the keys are. */
const look = (page: Page) =>
  page.evaluate(async () => {
    // A user sees what is drawn, which follows the last key.
    for (let frame = 0; frame < 2; frame++) await new Promise(requestAnimationFrame);
    return [...document.querySelectorAll(".resultGrid .tabulator-row")].map((row) => {
      const cells = [...row.querySelectorAll(".tabulator-cell")];
      const isAdded = row.matches(".added");
      const isOpen = (cell: Element) => cell.querySelector(".cellEditorHost") !== null;
      return {
        values: cells.map(
          (cell) =>
            cell.querySelector("input")?.value ??
            (cell.querySelector(".writtenText") ?? cell).textContent,
        ),
        isMarked: cells.map((cell) => isAdded || isOpen(cell) || cell.matches(".changed")),
        isAdded,
        isDeleted: row.matches(".deleted"),
        isOpen: cells.some(isOpen),
        /** The column. */
        focus: cells.findIndex((cell) => cell.contains(document.activeElement)),
      };
    });
  });

type SeenRow = Awaited<ReturnType<typeof look>>[number];

/** Fills in rows as a person does, and knows what is to become of each value. */
export class Clerk {
  /** What he has done, for whoever looks for the reason of a failure. */
  log = "";
  /** What is to stand in the rows, by their tags. */
  private readonly meant = new Map<string, string[]>();
  private readonly deleted = new Set<string>();
  private count = 100;

  constructor(
    private readonly page: Page,
    /** Past the client. */
    private readonly stored: () => string[][],
    private readonly told: Awaited<ReturnType<typeof notifications>>,
    private readonly pick: (count: number) => number,
  ) {
    for (const row of stored()) this.meant.set(row[tag], row);
  }

  /** Does something of a long day. */
  async act(): Promise<void> {
    const chosen = this.one(this.actions);
    this.log += `\n${chosen.name} `;
    await this.answer();
    await this.returnToTab();
    await this.findRows();
    // Why a change was refused lies over the rows until the next key.
    const reason = this.page.locator(".sqlPreviewHost");
    if ((await reason.isVisible()) && (await this.focused())) await this.press("ArrowUp");
    if (await reason.isVisible()) await this.click("#viewGridButton");
    await chosen.call(this);
  }

  private readonly actions: readonly (() => Promise<unknown>)[] = [
    this.openCell,
    this.goOn,
    this.typeList,
    this.addRow,
    this.markRow,
    this.typeLetters,
    this.typeTooMuch,
    this.applyAndGoOn,
    this.applyAndGoOn,
    this.applyAndGoOn,
    this.discard,
    this.refresh,
    this.turnPage,
    this.runAgain,
    this.keepBusy,
    this.keepBusy,
    this.stop,
    this.rest,
  ];

  private async openCell(column = this.one([name, n]), text?: string, from = 0): Promise<boolean> {
    const rows = await look(this.page);
    const fitting = rows.flatMap(({ isDeleted, values }, index) =>
      isDeleted || !values[tag] || Number(values[n]) < from ? [] : [index],
    );
    if (fitting.length === 0) return false;
    const row = this.page.locator(".resultGrid .tabulator-row").nth(this.one(fitting));
    // It can be gone by now.
    const cell = row.locator(".tabulator-cell").nth(column);
    await cell.dblclick({ timeout: 1500 }).catch(() => {});
    if (!(await this.type(text))) return false;
    await this.press(this.one(["Enter", "Tab", "ArrowDown", "ArrowUp"]));
    return true;
  }

  private async goOn(): Promise<void> {
    await this.enter();
    for (let count = 1 + this.pick(4); count > 0; count--) {
      await this.press(this.one(["Enter", "Tab", "Shift+Tab", "ArrowDown", "ArrowUp"]));
      await this.type();
    }
  }

  /** From paper: once the first value is taken, he looks at the screen only when all is typed. */
  private async typeList(): Promise<void> {
    await this.enter();
    const rows = await look(this.page);
    const first = rows.findIndex(({ focus }) => focus >= name);
    // A new row gets its tag first.
    if (first < 0 || rows.slice(first).some(({ values }) => !values[tag])) return;
    if (!(await this.type())) return;
    await this.press("Enter");
    const column = rows[first].focus;
    const typed = Array.from({ length: 1 + this.pick(3) }, () => this.newValue(column));
    for (const text of typed) await this.press(...text, "Enter");
    for (const [index, text] of typed.entries())
      await this.follow(text, column, rows[first + 1 + index]);
  }

  private async addRow(): Promise<void> {
    await this.click("#addRowButton");
    await this.page.waitForTimeout(200);
    if ((await this.focused())?.values[tag] !== "") return;
    if ((await this.focused())?.focus === id) await this.press("Tab");
    for (let count = 0; count < 3 && (await this.type()); count++) await this.press("Tab");
  }

  private async markRow(): Promise<void> {
    const rows = await look(this.page);
    const index = this.pick(rows.length);
    if (rows.length < 4 || rows[index].isAdded) return;
    await this.click(`.resultGrid .tabulator-row >> nth=${index}`, "right");
    await this.click(":text('Delete Row (Mark/Unmark)')");
    for (const { isDeleted, values } of await look(this.page)) {
      if (isDeleted) this.deleted.add(values[tag]);
      else this.deleted.delete(values[tag]);
    }
  }

  /** Where only numbers can stand. */
  private async typeLetters(): Promise<void> {
    await this.enter(n);
    const row = await this.focused();
    if (row?.focus !== n || row.isOpen || !row.values[tag]) return;
    await this.press("x", "Enter");
    await this.hear("x is not taken");
    await this.press("Escape");
  }

  /** What the cell takes, and the table refuses. */
  private async typeTooMuch(): Promise<void> {
    if (!(await this.openCell(n, String(largest + this.count++)))) return;
    await this.apply();
    await this.rest();
    if ((await look(this.page)).some(({ isMarked }) => isMarked.includes(true)))
      await this.hear("Not applied");
    if (this.pick(3) > 0) await this.openCell(n, undefined, largest + 1);
  }

  private async apply(): Promise<void> {
    if (await this.focused()) await this.press("Control+Enter");
    else await this.click("#applyButton");
  }

  private async applyAndGoOn(): Promise<void> {
    await this.apply();
    await this.one([this.goOn, this.typeList, this.addRow]).call(this);
  }

  private async discard(): Promise<void> {
    const rows = await look(this.page);
    if (await this.click("#rollbackButton")) this.giveUp(rows);
  }

  private async refresh(): Promise<void> {
    await this.click("#refreshButton");
  }

  private async turnPage(): Promise<void> {
    if (!(await this.click("#previousPageButton"))) await this.click("#nextPageButton");
    await this.answer();
  }

  private async runAgain(): Promise<void> {
    await this.click("#desktopTitlebarRunButton :text('Run')");
    await this.answer();
  }

  /** There are none when the script was stopped, or when all of a page are gone. */
  private async findRows(): Promise<void> {
    while ((await look(this.page)).length === 0) {
      await this.runAgain();
      await this.untilDone();
    }
  }

  /** Who leaves it with "Commit" is led to the other one when that is done. */
  private async returnToTab(): Promise<void> {
    const tab = this.page.getByRole("tab").filter({ hasText: "Untitled.sql" });
    if ((await tab.getAttribute("aria-selected")) !== "true") await tab.click();
  }

  /** By another script of the same session. */
  private async keepBusy(): Promise<void> {
    const other = this.page.getByRole("tab").filter({ hasText: "Untitled-1.sql" });
    await other.click();
    await this.answer();
    if ((await other.getAttribute("aria-selected")) !== "true") return;
    await this.page.locator(".monaco-editor").first().click();
    await this.press("Control+Enter");
    await this.returnToTab();
    await this.page
      .locator(".resultGrid .tabulator-cell")
      .first()
      .click({ timeout: 1500 })
      .catch(() => {});
  }

  private async stop(): Promise<void> {
    await this.one([this.apply, this.refresh, this.turnPage, this.runAgain]).call(this);
    await this.click("#desktopTitlebarRunButton :text('Stop')");
  }

  /** Waits until nothing runs, and answers what comes up. */
  private async untilDone(): Promise<void> {
    const stop = this.page.locator("#desktopTitlebarRunButton :text('Stop')");
    for (let calm = 0; calm < 3; calm++) {
      await this.page.waitForTimeout(100);
      await this.answer();
      if (await stop.isVisible()) calm = 0;
    }
  }

  /** Looks what has become of all that was typed, when nothing goes on any more. */
  async rest(): Promise<void> {
    await this.untilDone();
    await this.returnToTab();
    if ((await this.focused())?.isOpen) await this.press("Enter");
    await this.findRows();
    await this.hearOfLost();
    const rows = new Map((await look(this.page)).map((row) => [row.values[tag], row]));
    const stored = new Map(this.stored().map((row) => [row[tag], row]));
    const actual = [...new Set([...stored.keys(), ...rows.keys()])].flatMap((each) => {
      const row = rows.get(each);
      const there = stored.get(each);
      // Nobody has typed anything into a row without a tag.
      if (row?.isDeleted || !(there || row?.isAdded)) return [];
      const values = [tag, name, n].map((column) =>
        row?.isMarked[column] ? row.values[column] : there?.[column],
      );
      return values.some(Boolean) ? [String(values)] : [];
    });
    const meant = [...this.meant.values()].filter((row) => !this.deleted.has(row[tag]));
    expect(actual.sort(), this.log.slice(-1500)).toEqual(
      meant.map((row) => String(row.slice(tag))).sort(),
    );
    this.log += "OK";
  }

  /** Into the cell that has the keys. False when that does not take the first letter. */
  private async type(text?: string): Promise<boolean> {
    const row = await this.focused();
    const column = row?.focus ?? -1;
    const isNew = row?.values[tag] === "";
    if (!row || (isNew ? column !== tag : column < name)) return false;
    const typed = text ?? this.newValue(column);
    this.log += `in ${row.values[tag]} `;
    await this.press(typed[0]);
    if (!(await this.focused())?.isOpen) {
      await this.hear(`${typed} is not taken`);
      return false;
    }
    await this.press(...typed.slice(1));
    return this.follow(typed, column, row);
  }

  /** Looks where a text has gone. */
  private async follow(text: string, column: number, wanted?: SeenRow): Promise<boolean> {
    const rows = await look(this.page);
    const found = rows.find(({ values }) => values.some((value) => value.includes(text)));
    if (!found) {
      await this.hear(`${text} is not taken`);
      return false;
    }
    const { values } = found;
    // A new row has none before it is typed.
    const row = wanted?.values[tag] || (column === tag && text);
    if (!values[column].includes(text) || values[tag] !== row)
      this.fail(`${text} went into ${values}, not into ${row}`);
    this.mean(row, column, values[column]);
    return true;
  }

  private newValue(column: number): string {
    const number = String(this.count++);
    if (column === n) return number;
    return (column === tag ? "T" : String.fromCharCode(97 + this.pick(26))) + number;
  }

  private mean(row: string, column: number, value: string): void {
    this.meant.set(row, (this.meant.get(row) ?? ["", row, "", ""]).with(column, value));
  }

  /** What is marked in these rows. */
  private giveUp(rows: readonly SeenRow[]): void {
    const stored = new Map(this.stored().map((row) => [row[tag], row]));
    for (const { isDeleted, isMarked, values } of rows) {
      const row = stored.get(values[tag]);
      if (isDeleted) this.deleted.delete(values[tag]);
      if (!row) this.meant.delete(values[tag]);
      for (const [column, value] of row?.entries() ?? [])
        if (isMarked[column]) this.mean(values[tag], column, value);
    }
  }

  /** Whatever he is asked about his changes. */
  private async answer(): Promise<void> {
    await this.page.waitForTimeout(50);
    const dialog = this.page.getByRole("dialog");
    if (!(await dialog.isVisible())) return;
    const text = await dialog.innerText();
    if (!text.includes("currently being edited")) this.fail(`Asked: ${text}`);
    const answer = this.one(["Commit", "Commit", "Discard", "Cancel"]);
    this.log += `-> ${answer} `;
    const rows = await look(this.page);
    await dialog.getByText(answer, { exact: true }).click();
    if (answer === "Discard") this.giveUp(rows);
  }

  /** Fails when nothing is said, also a moment later. */
  private async hear(what: string): Promise<void> {
    for (let patience = 100; patience > 0; patience--) {
      const words = await this.words();
      if (words.length > 0) {
        this.log += `(${words.join("; ").slice(0, 200)}) `;
        return;
      }
      await this.page.waitForTimeout(100);
    }
    this.fail(`${what}, without a word`);
  }

  /** What the screen says beside the rows, and has said a moment ago. */
  private async words(moment = 20_000): Promise<string[]> {
    const texts = await this.page
      .locator(".cellProblem, .sqlPreviewHost .message, [role=dialog]")
      .allInnerTexts();
    const told = (await this.told.jsonValue()).filter(({ time }) => time > Date.now() - moment);
    return [...texts, ...told.map(({ text }) => text)].filter(
      (text) => !text.includes("committed successfully"),
    );
  }

  /** What was typed into rows that are gone is told, and so given back. */
  private async hearOfLost(): Promise<void> {
    for (const text of await this.words(60_000)) {
      const lost = /can no longer be found: (\w+)/.exec(text)?.[1];
      if (!lost) continue;
      const stored = new Map(this.stored().map((row) => [row[tag], row]));
      for (const row of [...this.meant.values()]) {
        const column = row.indexOf(lost);
        const there = stored.get(row[tag]);
        if (column < 0 || there?.[column] === lost) continue;
        this.log += `LOST ${lost} `;
        if (there) this.mean(row[tag], column, there[column]);
        else this.meant.delete(row[tag]);
      }
    }
  }

  /** At a human's speed. */
  private async press(...keys: string[]): Promise<void> {
    for (const key of keys) {
      this.log += key.length > 1 ? `${key} ` : key;
      await this.page.keyboard.press(key);
      await this.page.waitForTimeout(60 + this.pick(90));
    }
  }

  /** False when nobody could press that now. */
  private async click(selector: string, button: "left" | "right" = "left"): Promise<boolean> {
    const target = this.page.locator(selector).first();
    const isReady = target.waitFor({ timeout: 1500 }).then(() => target.isEnabled());
    if (!(await isReady.catch(() => false))) return false;
    // On a busy machine it can take long, and still be done.
    return target.click({ button, timeout: 20_000 }).then(
      () => true,
      () => false,
    );
  }

  /** Stays where the keys are, if that will do. */
  private async enter(column?: number): Promise<void> {
    const focus = (await this.focused())?.focus;
    if (focus !== undefined && (column ?? focus) === focus) return;
    const rows = await look(this.page);
    if (rows.length === 0) return;
    const row = `.resultGrid .tabulator-row >> nth=${this.pick(rows.length)}`;
    await this.click(`${row} >> .tabulator-cell >> nth=${column ?? this.one([name, n])}`);
  }

  private async focused(): Promise<SeenRow | undefined> {
    return (await look(this.page)).find(({ focus }) => focus >= 0);
  }

  private one<Item>(items: readonly Item[]): Item {
    return items[this.pick(items.length)];
  }

  private fail(text: string): never {
    throw new Error(`${text}\n${this.log.slice(-1500)}`);
  }
}
