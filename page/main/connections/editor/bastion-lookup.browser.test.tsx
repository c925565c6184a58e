import { beforeEach, expect, it, vi } from "vitest";
import { type ConnectionDetails, setUi, type UiLayer, ui } from "../../../base";
import { MessageScheduler } from "../../../messaging";
import { signIn } from "../testing/sign-in";
import { BastionLookup } from "./bastion-lookup";
import type { BastionFields } from "./bastion-section";
import { newConnectionRecord } from "./connection-record";

const messages: string[] = [];
/** What the dialog shows. */
let shown: Record<string, string | string[]>;
let lookup: BastionLookup;

const system = (name: string) => `nimbrad1.dbsystem.harbour.${name}`;
const bastion = "nimbrad1.bastion.harbour.shop-bastion";

beforeEach(async () => {
  vi.restoreAllMocks();
  messages.length = 0;
  const showErrorMessage = async (text: string) => void messages.push(text);
  setUi({ ...ui, showErrorMessage } as UiLayer);
  await signIn();
  shown = {};
  const put = (text: string, key: string) => {
    shown[key] = text;
  };
  const fields: BastionFields = {
    beginValueUpdating: put,
    updateInputValue: put,
    updateDropdownValue: (choices, chosen, key) => {
      shown[key] = [chosen, ...choices];
    },
  };
  lookup = new BastionLookup(
    () => fields,
    () => undefined,
  );
});

function record(options: Record<string, string>): ConnectionDetails {
  const details = newConnectionRecord("/", []);
  return { ...details, options: { ...details.options, ...options } } as ConnectionDetails;
}

/** Holds back the answers to a command. */
function hold(command: string): () => void {
  const send = MessageScheduler.get.sendRequest.bind(MessageScheduler.get);
  let release = () => {};
  const released = new Promise<void>((resolve) => (release = resolve));
  vi.spyOn(MessageScheduler.get, "sendRequest").mockImplementation(async (request, ...rest) => {
    const answer = await send(request, ...rest);
    if (request.requestType === command) await released;
    return answer;
  });
  return release;
}

it("finds the bastion that leads to a DB System, and names both", async () => {
  lookup.begin(record({ "profile-name": "DEFAULT", "ostra-db-system-id": system("shop-main") }));
  expect(await lookup.findBastion()).toBe(bastion);
  lookup.showNames();
  await expect
    .poll(() => shown)
    .toEqual({ bastionName: "shop-bastion", ostraDbSystemName: "shop-main" });

  lookup.changeDbSystem(system("gone"));
  await expect.poll(() => shown.ostraDbSystemName).toBe("<error loading vesk database info>");
  expect(messages).toEqual([expect.stringContaining("Get QUOR Database Error: ")]);
  lookup.changeDbSystem("");
  await expect.poll(() => shown.ostraDbSystemName).toBe("");
});

it("offers a stored profile that is gone, and none", async () => {
  lookup.begin(record({ "profile-name": "OLD" }));
  await lookup.loadProfiles("");
  expect(shown.profileName).toEqual(["OLD", " ", "OLD", "DEFAULT", "TRAINING", "ARCHIVE"]);
  lookup.begin(record({}));
  await lookup.loadProfiles("");
  expect(shown.profileName).toEqual(["DEFAULT", " ", "DEFAULT", "TRAINING", "ARCHIVE"]);
});

it("puts nothing into the fields of the next connection", async () => {
  const place = { "profile-name": "DEFAULT", "ostra-db-system-id": system("shop-live") };
  const isShown = lookup.begin(record(place));
  const release = hold("vesk.create.bastion");
  const created = lookup.createBastion(isShown);
  const other = lookup.begin(record({ ...place, "bastion-id": bastion }));
  lookup.showNames();
  await expect.poll(() => shown.bastionName).toBe("shop-bastion");
  release();
  expect(await created).toBe(true);
  expect([isShown(), other()]).toEqual([false, true]);
  expect(shown).toMatchObject({ bastionId: "Loading...", bastionName: "shop-bastion" });
});
