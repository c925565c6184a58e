/*
 * Drives the page through opening a bucket, standing idle and uploading, and returns one figure
 * for each. The steps build on each other: the bucket opened first stays open for the other two.
 */
import { withPage } from "./shared/with-page.mjs";

/** The navigator with a large bucket, and with many reports of an upload. */
export function run() {
  return withPage("tarnpool", async ({ page, runAnew, workingTime }) => {
    // The growth of `workingTime` while the action runs, rounded: from 1200.2 to 1530.9 gives 331.
    const workOf = async (action) => {
      const start = await workingTime();
      await action();
      return Math.round((await workingTime()) - start);
    };
    await runAnew("showStorage");
    const bucket = page.getByText("bucket", { exact: true });
    await bucket.waitFor();
    const opening = await workOf(async () => {
      await bucket.click();
      await page.getByText("object-0.txt").waitFor();
    });
    const idling = await workOf(() => page.waitForTimeout(30_000));
    const uploading = await workOf(() => page.evaluate("upload()"));
    return [
      { name: "opening a bucket of 20,000 objects", unit: "ms", value: opening },
      { name: "work of 30 s with it open", unit: "ms", value: idling },
      { name: "showing 10,000 reports of an upload", unit: "ms", value: uploading },
    ];
  });
}
