import { test } from "vitest";
import {
  createAppFolder,
  HostApplication,
  removeAppFolder,
  type StartOptions,
} from "./host-application";

/** A test with the whole client. `start` may be called again, and finds what earlier starts have left. */
export const it = test
  .extend("folder", () => createAppFolder())
  .extend("start", async ({ folder, task }, { onCleanup }) => {
    const started: HostApplication[] = [];
    onCleanup(async () => {
      for (const application of started) {
        if (task.result?.errors) console.log(await application.whatWasSeen());
        await application.end();
      }
      removeAppFolder(folder);
    });
    return ({ args, environment }: StartOptions = {}) => {
      const options = { args, environment: { OSTRA_TEST_BROWSER: "1", ...environment } };
      const application = new HostApplication(folder, options);
      started.push(application);
      return application;
    };
  });
