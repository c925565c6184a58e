import { createRoot } from "react-dom/client";
import { RavelinBackupPage } from "../page/admin/backup/backup-page";
import { activity, backupStatus } from "../page/admin/backup/testing/samples";
import { ShellInterface } from "../page/messaging";

const recentActivity = Array.from({ length: 2000 }, (_, index) =>
  activity(`backup_${index}`, { profile: `Job ${index % 7}` }),
);
const answer = JSON.stringify(backupStatus({ recentActivity }));

let polls = 0;
Object.assign(ShellInterface.tolm, {
  getSetupState: async () => ({ status: JSON.parse(answer) }),
  // A new record each time, as it comes from the backend.
  getStatus: async () => {
    polls++;
    return JSON.parse(answer);
  },
});

Object.assign(window, {
  showBackups: () => {
    const host = document.createElement("div");
    host.style.cssText = "display: flex; width: 1200px; height: 700px";
    document.body.replaceChildren(host);
    createRoot(host).render(
      <RavelinBackupPage
        connection={{
          details: { options: {} } as never,
          isOffline: false,
          backend: { moduleSessionId: "one" },
        }}
        savedState={{}}
        onStateChange={() => {}}
        signedIn={(ask) => ask()}
        reconnect={async () => {}}
      />,
    );
  },
  countPolls: () => polls,
});
