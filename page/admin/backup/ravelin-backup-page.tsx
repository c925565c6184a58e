import { ui } from "../../base";
import type { ConnectionPage, OpenDocument } from "../../main/documents/open-document";
import { RavelinBackupPage } from "./backup-page";

export function ravelinBackupPage({ connection, remembered, work }: ConnectionPage): OpenDocument {
  return {
    render: () => (
      <RavelinBackupPage
        connection={connection}
        savedState={remembered.ravelinBackup ?? {}}
        onStateChange={(part) => {
          remembered.ravelinBackup = { ...remembered.ravelinBackup, ...part };
        }}
        reconnect={async () => {
          const { offlineProbe } = connection;
          if (offlineProbe) {
            const isOpen = await connection.initialize().catch(() => false);
            if (!isOpen) connection.initializeOffline(offlineProbe);
            return;
          }
          await work.reconnect();
          // Other tables may have come back.
          await connection.refresh();
        }}
      />
    ),
    // Nobody else could end it, or tell how it went.
    mayLeave: async () => {
      if (!remembered.ravelinBackup?.restore?.isUnderWay) return true;
      void ui.showInformationMessage(
        "A backup is being restored. Wait for its end, or abort it first.",
      );
      return false;
    },
  };
}
