import { expect, it } from "vitest";
import type { MigrationState } from "../state";
import { getMigrationSetupStatusMessage } from "./busy-text";
import { parseNimbraSignInInfo } from "./sign-in-info";

const url = "https://signin.example";

it.each([
  [
    { message: "Open", info: { url } },
    { message: "Open", info: { url } },
  ],
  [JSON.stringify({ message: "Open", info: { url } }), { message: "Open", info: { url } }],
  ["  Waiting for you ", { message: "Waiting for you" }],
  ["{broken", { message: "{broken" }],
  ['"quoted"', { message: '"quoted"' }],
  ["  ", { message: "Signing in to Nimbra..." }],
  [null, { message: "Signing in to Nimbra..." }],
])("reads the progress of the sign-in from %o", (value, info) => {
  expect(parseNimbraSignInInfo(value)).toEqual(info);
});

it.each([
  ["Ready?", "Ready? This may"],
  ["Almost there", "Almost there. This may"],
  [undefined, "Signing in to Nimbra... This may"],
])("tells why it takes longer behind %s", (nimbraSignInStatusMessage, start) => {
  const state = {
    nimbraLoginInProgress: true,
    isFetchingVcns: true,
    nimbraNewApiKeyUploadedThisSession: true,
  } as MigrationState;
  const text = getMigrationSetupStatusMessage({ ...state, nimbraSignInStatusMessage });
  expect(text?.startsWith(start)).toBe(true);
  expect(getMigrationSetupStatusMessage({ ...state, nimbraSignInStatusMessage: text })).toBe(text);
});
