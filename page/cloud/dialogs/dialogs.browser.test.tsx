import { afterEach, beforeEach, expect, it } from "vitest";
import { page } from "vitest/browser";
import { render } from "vitest-browser-react";
import { DialogHost } from "../../app/dialogs/dialog-host";
import { CloudDialogType, type DialogResponse, DialogResponseClosure } from "../../base";
import { requisitions } from "../../messaging";
import { addCloudDialogs } from ".";

addCloudDialogs();

let answers: DialogResponse[];
const takeAnswer = async (answer: DialogResponse) => answers.push(answer) > 0;

beforeEach(async () => {
  answers = [];
  requisitions.register("dialogResponse", takeAnswer);
  await render(<DialogHost />);
});
afterEach(() => requisitions.unregister("dialogResponse", takeAnswer));

const press = (name: string) => page.getByRole("button", { name, exact: true }).click();

it("answers with what was entered, once it is sound", async () => {
  await requisitions.execute("showDialog", {
    id: "",
    type: CloudDialogType.VeskVantorCluster,
    title: "shop-main",
    parameters: { shapes: [{ name: "small" }, { name: "large" }] },
    values: { shapeName: "large" },
  });
  await press("OK");
  await expect.element(page.getByText("The cluster size must be specified.")).toBeVisible();
  await page.getByRole("textbox").first().fill("3");
  await press("OK");
  await expect
    .poll(() => answers)
    .toEqual([
      {
        id: "",
        type: CloudDialogType.VeskVantorCluster,
        closure: DialogResponseClosure.Accept,
        data: { clusterSize: 3, shapeName: "large" },
      },
    ]);
});

it("never shows the secrets of an endpoint", async () => {
  await requisitions.execute("showDialog", {
    id: "",
    type: CloudDialogType.VeskEndpoint,
    title: "Endpoint",
    parameters: { shapes: [] },
    values: { ostraUserPassword: "t0psecret" },
  });
  await expect.element(page.getByText("Ostra Password")).toBeVisible();
  const shown = [...document.querySelectorAll("input")].filter(
    ({ type, value }) => value === "t0psecret" && type !== "password",
  );
  expect(shown).toEqual([]);
  await press("Cancel");
  await expect
    .poll(() => answers.map(({ closure }) => closure))
    .toEqual([DialogResponseClosure.Decline]);
});
