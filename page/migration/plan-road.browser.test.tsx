import { createRef } from "react";
import { expect, it } from "vitest";
import { page } from "vitest/browser";
import { render } from "vitest-browser-react";
import { MigrationSubStepId, MigrationSubStepStatus } from "../../protocol/migration-records";
import { DialogHost } from "../app";
import { requisitions, ShellInterface, ShellInterfaceSqlEditor } from "../messaging";
import { signIn } from "../messaging/testing/sign-in";
import { MigrationSubApp } from "./migration-sub-app";
import { type FormValues, sentValue } from "./plan/settings";
import type { MigrationState } from "./state";

const { MIGRATION_CHECKS, NIMBRA_PROFILE, SCHEMA_SELECTION, TARGET_OPTIONS } = MigrationSubStepId;

const source = { name: "Shop", user: "root", host: "localhost", port: "3306", password: "" };

async function openWindow() {
  const windowRef = createRef<MigrationSubApp>();
  const screen = await render(
    <>
      <MigrationSubApp ref={windowRef} />
      <DialogHost />
    </>,
  );
  const { assistant } = windowRef.current!;
  const until = (isReached: (state: MigrationState) => boolean) =>
    expect.poll(() => isReached(assistant.state)).toBe(true);
  await until(({ tiles }) => tiles.length > 0);
  void requisitions.execute(
    "setCommandLineArguments",
    JSON.stringify({ migrate: btoa(JSON.stringify(source)) }),
  );
  return { assistant, until, close: () => screen.unmount() };
}

/** A table without a primary key, which the checks find. */
async function makeIssue(): Promise<void> {
  const [sample] = await ShellInterface.dbConnections.listDbConnections(1);
  const editor = new ShellInterfaceSqlEditor();
  await editor.startSession("source");
  await editor.openConnection(sample.id, undefined, { password: "" });
  await editor.execute("CREATE TABLE shop.notes (note TEXT)");
  await editor.closeSession();
}

/** What the backend takes: one switch can be on in several ways. */
const meaningOf = (values: FormValues) =>
  Object.fromEntries(Object.entries(values).map(([name, value]) => [name, sentValue(name, value)]));

const next = () => page.getByRole("button", { name: "Next" }).click();

it("plans with the real backend, and finds the plan again as it was left", async () => {
  await signIn();
  await makeIssue();
  const { assistant, close, until } = await openWindow();
  await expect.element(page.getByRole("radio", { name: "Cold Migration" })).toBeVisible();
  await next();

  await page.getByRole("switch", { name: "Migrate All Objects" }).click();
  const row = page.getByRole("row", { name: /^shop / });
  await row.getByRole("button", { name: "all" }).first().click();
  await page.getByRole("checkbox", { name: "price_changes" }).click();
  await page.getByRole("button", { name: "OK" }).click();
  await next();

  // While the checks run, they have the same names as what they find.
  await expect.element(page.getByText(/^Review the detected issues/)).toBeVisible();
  await page.getByText("Tables without a primary key").click();
  await page.getByRole("combobox").filter({ hasText: "Ignore Issue" }).click();
  await page.getByText("Exclude Objects").click();
  await next();

  await until(({ backendState, isAdvancing, isFetchingShapes }) => {
    const isOpen = backendState[TARGET_OPTIONS]?.status === MigrationSubStepStatus.IN_PROGRESS;
    return isOpen && !isAdvancing && !isFetchingShapes;
  });
  await page.getByRole("combobox").filter({ hasText: "nimbra-west-1" }).click();
  await page.getByText("nimbra-east-1").click();
  // Until then the window may be covered, and a list that is open below it closes.
  await until(({ backendRequestInProgress, isFetchingShapes, shapes }) => {
    const isThere = Object.keys(shapes).some((key) => key.includes("nimbra-east-1"));
    return isThere && !backendRequestInProgress && !isFetchingShapes;
  });
  await page
    .getByRole("combobox")
    .filter({ hasText: /^Standard Development/ })
    .click();
  await page.getByText(/^Heavy Production/).click();
  await next();
  const rule = page.getByText(/Enter a password of/);
  await expect.element(rule).toBeVisible();
  await until(({ backendRequestInProgress, isAdvancing }) => {
    return !backendRequestInProgress && !isAdvancing;
  });
  const left = assistant.state.formGroupValues;
  await page.getByRole("textbox", { name: "Password", exact: true }).fill("S");
  await expect.element(rule).toBeVisible();
  await close();

  const again = await openWindow();
  await again.until(({ currentSubStepId }) => currentSubStepId === NIMBRA_PROFILE);
  // The template is known as soon as the shapes have come.
  await expect
    .poll(() => meaningOf(again.assistant.state.formGroupValues))
    .toEqual(meaningOf(left));
  expect(again.assistant.state.backendState[SCHEMA_SELECTION]?.values).toMatchObject({
    filter: { tables: { exclude: ["`shop`.price_changes"] } },
  });
  expect(Object.values(again.assistant.state.issueResolution)).toContain("EXCLUDE_OBJECT");
  expect(again.assistant.state.backendState[MIGRATION_CHECKS]?.status).toBe(
    MigrationSubStepStatus.FINISHED,
  );
});
