/*
 * Shows the storage page over a backend that answers from memory, so that measurements hold the
 * work of the page and no network. One state is shared by two functions on `window`: `showStorage`
 * renders it on the upload tab, and `upload` runs the real upload code against it. `showStorage`
 * has to come first and its tree has to be loaded, because `upload` reads its target from the
 * first root.
 */
import { createRoot } from "react-dom/client";
import { TarnpoolNavigatorTab } from "../page/app";
import { newFile, uploadFiles } from "../page/cloud/storage/upload";
import { TarnpoolPage } from "../page/cloud/tarnpool/tarnpool-page";
import { type TarnpoolBackend, TarnpoolState } from "../page/cloud/tarnpool/tarnpool-state";

const objects = Array.from({ length: 20_000 }, (_, index) => ({
  name: `object-${index}.txt`,
  size: index,
  timeModified: "2026-01-31T10:20:30Z",
}));
const files = Array.from({ length: 200 }, (_, index) => `/tmp/file-${index}.pdf`);
const reportsPerFile = 50;

const state = new TarnpoolState({
  moduleSessionId: "one",
  executeService: async () => ({ rows: [["shop"]] }),
  getCatalogObjects: async () => ["shop", "ostra_tasks"],
  quor: {
    getVeskConfigProfiles: async () => [{ profile: "DEFAULT", tenancy: "root", isCurrent: true }],
    getCurrentCompartmentId: async () => "root",
    getCompartmentById: async () => ({ id: "root", name: "root" }),
    getVeskCompartments: async () => [],
    getVeskBuckets: async () => [{ name: "bucket", namespace: "n", compartmentId: "root" }],
    getVeskBucketObjects: async () => ({ prefixes: [], objects }),
    getVeskGetTarnpoolStatus: async () => ({}),
    createVeskBucketObjects: async (...args: unknown[]) => {
      // The seventh argument is the callback that takes reports of progress. It is called 200 × 50
      // = 10,000 times in all.
      const tell = args[6] as (data: object) => void;
      for (const filePath of files) {
        for (let report = 0; report < reportsPerFile; report++) {
          tell({ result: { data: { filePath, totalFileSize: 50, bytesUploaded: 1 } } });
        }
        // A timer after each file's 50 reports lets the browser draw in between. Without it,
        // nothing could be drawn before the last report.
        await new Promise((resolve) => setTimeout(resolve));
      }
    },
  },
} as unknown as TarnpoolBackend);

Object.assign(window, {
  showStorage: () => {
    const host = document.createElement("div");
    host.style.cssText = "display: flex; width: 1200px; height: 700px";
    document.body.replaceChildren(host);
    state.showTab(TarnpoolNavigatorTab.Upload);
    createRoot(host).render(
      <TarnpoolPage state={state} toolbar={{ navigation: [], auxiliary: [] }} />,
    );
  },
  upload: async () => {
    state.change({ files: files.map(newFile), target: state.storage.roots[0].children?.[0] });
    await uploadFiles(state);
  },
});
