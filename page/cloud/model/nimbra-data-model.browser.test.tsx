import { beforeEach, expect, it, vi } from "vitest";
import { reloadLoaded } from "../../app/entries/reloading";
import { setUi, type UiLayer, ui } from "../../base";
import { signIn } from "../../main/connections/testing/sign-in";
import { MessageScheduler, ShellInterfaceShellSession } from "../../messaging";
import type { NimbraCompartmentEntry, NimbraTreeEntry } from "./entries";
import { NimbraDataModel } from "./nimbra-data-model";

let model: NimbraDataModel;
let messages: string[];

beforeEach(async () => {
  vi.restoreAllMocks();
  messages = [];
  const say = (kind: string) => async (text: string) => void messages.push(`${kind}: ${text}`);
  setUi({
    ...ui,
    showInformationMessage: say("info"),
    showWarningMessage: say("warning"),
    showErrorMessage: say("error"),
  } as UiLayer);
  await signIn();
  model = new NimbraDataModel();
  await model.initialize();
});

/** Opens an entry as the tree does. */
async function open<Entry extends NimbraTreeEntry>(entry: Entry): Promise<Entry> {
  entry.state.expandedOnce = true;
  await entry.refresh?.();
  return entry;
}

const below = (entry: NimbraTreeEntry) => (entry.getChildren?.() ?? []).map((one) => one.caption);

function find(list: readonly NimbraCompartmentEntry[], name: string): NimbraCompartmentEntry {
  return list.find(({ caption }) => caption === name)!;
}

/** Fails or delays the requests with a command. */
function intercept(command: string, answer: () => Promise<never> | Promise<void>): void {
  const send = MessageScheduler.get.sendRequest.bind(MessageScheduler.get);
  vi.spyOn(MessageScheduler.get, "sendRequest").mockImplementation(async (request, ...rest) => {
    if (request.requestType === command) await answer();
    return send(request, ...rest);
  });
}

it("shows the root and the current compartment of a profile, with all that is in them", async () => {
  const [first, second] = model.profiles;
  expect(below(await open(first))).toEqual(["harbour", "Development"]);
  expect(below(await open(second))).toEqual(["harbour-training"]);
  const [root, current] = first.compartments;
  // Asked twice at a time, as by a double click on "reload".
  expect(await Promise.all([current.refresh(), current.refresh()])).toEqual([true, true]);
  const { compartmentDetails, computeInstances, dbSystems } = current;
  expect(below(current)).toEqual([
    "Web Shop",
    "shop-main",
    "reporting",
    "shop-web",
    computeInstances[1].instance.id,
    "shop-bastion",
    "shop-balancer",
  ]);
  expect(dbSystems.flatMap(below)).toEqual(["Vantor Cluster (2 nodes)", "Vantor Cluster (0 node)"]);
  const twin = find((await open(root)).compartments, "Development");
  expect(twin.compartmentDetails).toBe(compartmentDetails);
  expect(twin.id).not.toBe(current.id);
});

it("shows the other lists when one is refused, and says so once", async () => {
  const [profile] = model.profiles;
  await open(profile);
  const audit = find((await open(profile.compartments[0])).compartments, "Audit");
  expect(await audit.refresh()).toBe(false);
  await reloadLoaded<NimbraTreeEntry>(profile);
  expect(below(audit)).toEqual(["log-keeper"]);
  expect(messages).toEqual([
    "warning: Not authorized to list the Ostra DB Systems in this compartment.",
  ]);
  expect(audit.state.failure).toBeUndefined();

  intercept("vesk.list.bastions", () => Promise.reject(new Error("The line is busy.")));
  await audit.refresh();
  // The tree asks again when such an entry is opened the next time.
  expect(audit.state.failure).toBe("The bastions could not be listed: The line is busy.");
});

it("shows a bastion that was made beside a DB System, wherever that is seen", async () => {
  const [profile] = model.profiles;
  await open(profile);
  const production = find((await open(profile.compartments[0])).compartments, "Production");
  const [{ details }] = (await open(production)).dbSystems;
  const { quor } = new ShellInterfaceShellSession();
  const bastion = await quor.createBastion(profile.profileData.profile, details.id, false);
  await model.updateBastions(details.id);
  expect(below(production)).toEqual(["shop-live", bastion?.name]);
});

it("moves the mark of the current compartment, and keeps open what is open", async () => {
  const [profile] = model.profiles;
  await open(profile);
  const root = await open(profile.compartments[0]);
  const production = await open(find(root.compartments, "Production"));
  expect(await production.makeCurrent()).toBe(true);
  await reloadLoaded<NimbraTreeEntry>(profile);
  expect(below(profile)).toEqual(["harbour", "Production"]);
  expect(find(root.compartments, "Production")).toBe(production);
  expect(production.compartmentDetails.isCurrent).toBe(true);
  expect(below(production)).toEqual(["shop-live"]);
  await find(root.compartments, "Development").makeCurrent();
  expect(messages).toEqual([
    "info: Production in DEFAULT is now the current compartment.",
    "info: Development in DEFAULT is now the current compartment.",
  ]);
});

it("can be asked again after a failure, and drops what comes after a log-out", async () => {
  model.clear();
  intercept("vesk.list.config_profiles", () => Promise.reject(new Error("No configuration.")));
  await expect(model.initialize()).rejects.toThrow("No configuration.");
  expect([model.profiles, model.failure]).toEqual([[], "No configuration."]);

  vi.restoreAllMocks();
  await model.initialize();
  expect([model.profiles.length, model.failure]).toEqual([3, undefined]);

  let answer = () => {};
  intercept("vesk.list.config_profiles", () => new Promise<void>((resolve) => (answer = resolve)));
  const late = model.updateProfiles();
  model.clear();
  answer();
  await late;
  expect(model.profiles).toEqual([]);
});
