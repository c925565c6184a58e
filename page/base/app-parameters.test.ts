import { expect, it } from "vitest";
import { AppParameters } from "./app-parameters";

it.each([
  ["?subApp=migration&app", { subApp: "migration", hideStatusBar: true, embedded: true }],
  ["?fontSize=14px&editorFontSize=big&inDevelopment", { fontSize: 14, inDevelopment: true }],
  ["?inDevelopment=false&view=a&view=b", { inDevelopment: false }],
])("reads the flags of the address %s", (search, expected) => {
  const none = { embedded: false, hideStatusBar: false, testsRunning: false, inDevelopment: false };
  const parameters = new AppParameters();
  parameters.read(search);
  expect({ ...parameters }).toEqual({ ...none, ...expected });
  expect(parameters.get("view")).toBe(search.includes("view") ? "b" : undefined);
});
