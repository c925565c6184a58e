// The backend takes longest to come up, so it starts while the page's own code is still being read.
// The page connects again when it can listen, and tells the user then if that fails.
window.backendBridge?.connect().catch(() => {});

const { startPage } = await import("./app/start");
startPage(document.getElementById("root") as HTMLElement, {
  main: async () => (await import("./features")).MainWindow,
  migration: async () => (await import("./migration/migration-sub-app")).MigrationSubApp,
  fileViewer: async () => (await import("./file-viewer/file-viewer")).FileViewer,
});

export {};
