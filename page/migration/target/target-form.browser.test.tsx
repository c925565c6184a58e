import { expect, it } from "vitest";
import { page, userEvent } from "vitest/browser";
import { MigrationSubStepId } from "../../../protocol/migration-records";
import { requestValues } from "../backend/request-values";
import { CloudView } from "../cloud/profile-form";
import { renderView } from "../testing/window-of-view";
import { clusterOfSize } from "./shape-groups";

const { NIMBRA_PROFILE, TARGET_OPTIONS } = MigrationSubStepId;

const form = (formGroupValues = {}) =>
  renderView(CloudView, NIMBRA_PROFILE, {
    hasNimbraConfig: true,
    compartments: [
      { id: "t", name: "tenancy" },
      { id: "a", name: "Apps", compartmentId: "t" },
      { id: "b", name: "Blue", compartmentId: "a" },
    ],
    formGroupValues: { profile: "DEFAULT", availableProfiles: "DEFAULT", ...formGroupValues },
  });

it("sends the number that a field shows", async () => {
  const assistant = await form();
  const sent = () => requestValues(assistant.state, TARGET_OPTIONS).database;
  const size = page.elementLocator(document.getElementById("database.storageSizeGB")!);
  await size.fill("7");
  expect(sent()).toMatchObject({ storageSizeGB: 7 });
  await userEvent.tab();
  await expect.element(size).toHaveValue("50");
  expect(sent()).toMatchObject({ storageSizeGB: 50 });
  await size.click();
  await userEvent.keyboard("{ArrowDown}");
  expect(sent()).toMatchObject({ storageSizeGB: 50 });
});

it("switches the cluster off with its last node, and on again with the first", () => {
  const options = ["0", "Vantor.Free", "Vantor.32GB"].map((id) => ({ id, label: id }));
  const held = { "database.vantorClusterSize": "2", "database.vantorShapeName": "Vantor.32GB" };
  const off = clusterOfSize(held, options, "0");
  expect(off).toMatchObject({ "database.vantorShapeName": "0", "database.enableVantor": "" });
  expect(clusterOfSize({ ...held, ...off }, options, "1")).toEqual({
    "database.vantorClusterSize": "1",
    "database.vantorShapeName": "Vantor.Free",
    "database.enableVantor": "database.enableVantor",
  });
  expect(clusterOfSize(held, options, "3")).not.toHaveProperty(["database.vantorShapeName"]);
});

it("finds a compartment by the keyboard, and shows the way to it", async () => {
  const assistant = await form();
  const group = page.getByText("Nimbra Compartment").element().parentElement!;
  const box = group.querySelector<HTMLElement>("[role=combobox]")!;
  box.focus();
  await userEvent.keyboard("{Enter}");
  await expect.element(page.getByRole("textbox", { name: "Filter items" })).toHaveFocus();
  await userEvent.keyboard("bl{ArrowDown}{Enter}");
  await expect.element(box).toHaveTextContent("Apps / Blue");
  expect(assistant.state.formGroupValues["hosting.compartmentId"]).toBe("b");
});
