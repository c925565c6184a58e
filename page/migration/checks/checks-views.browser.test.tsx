import { expect, it } from "vitest";
import { page } from "vitest/browser";
import {
  MigrationCheckStatus,
  MigrationSubStepId,
  type MigrationSubStepState,
  MigrationSubStepStatus,
} from "../../../protocol/migration-records";
import { renderView } from "../testing/window-of-view";
import { MigrationChecks } from "./migration-checks";
import { MigrationTypeView } from "./migration-type";

const { MIGRATION_CHECKS, MIGRATION_TYPE } = MigrationSubStepId;

const held = (id: MigrationSubStepId, data: object) => ({
  backendState: {
    [id]: {
      id,
      status: MigrationSubStepStatus.IN_PROGRESS,
      values: {},
      data,
      errors: [],
    } as MigrationSubStepState,
  },
});

it("lets the user decide on each issue, and shows its text without anything that could run", async () => {
  const issue = {
    checkId: "noKey",
    level: "WARNING",
    title: "Tables without a key",
    description: 'See <a href="https://docs.example.com" target="_self">why</a><script>1</script>',
    objects: ["table:shop.a:b", "user:'u'@'%'", "sequence:s"],
    choices: ["EXCLUDE_OBJECT", "IGNORE"],
  };
  const assistant = await renderView(MigrationChecks, MIGRATION_CHECKS, {
    ...held(MIGRATION_CHECKS, {
      checkStatus: MigrationCheckStatus.DONE,
      issues: [issue, { title: "nameless" }],
    }),
    issueResolution: { noKey: "EXCLUDE_OBJECT" },
  });
  const item = page.getByTestId("migration-compatibility-issue");
  await expect.element(item).toHaveTextContent("Resolve with EXCLUDE_OBJECT");
  await item.click();

  await expect.element(item.getByText("shop.a:b")).toBeVisible();
  await expect.element(item.getByText("sequence - s")).toBeVisible();
  await expect.element(item.getByRole("link", { name: "why" })).toHaveAttribute("target", "_blank");
  expect(item.element().querySelector("script")).toBeNull();

  await item.getByRole("combobox").click();
  await page.getByText("Ignore Issue").click();
  expect(assistant.state.issueResolution).toEqual({ noKey: "IGNORE" });
});

it("keeps the chosen connectivity while a cold migration needs none", async () => {
  const assistant = await renderView(MigrationTypeView, MIGRATION_TYPE, {
    ...held(MIGRATION_TYPE, { allowedTypes: ["cold"] }),
    formGroupValues: { type: "hot", connectivity: "ssh-tunnel" },
  });
  await expect.element(page.getByText(/You must manually start a SSH tunnel/)).toBeVisible();
  await page.getByRole("radio", { name: "Cold Migration" }).click();
  await expect.element(page.getByText("Network Connectivity")).not.toBeInTheDocument();
  expect(assistant.state.formGroupValues).toMatchObject({
    type: "cold",
    connectivity: "ssh-tunnel",
  });
});
