import { reloadLoaded } from "../../app/entries/reloading";
import { ui } from "../../base";
import type { CdmEntry } from "../../main/connections/tree/cdm-entry";
import type { DocumentPlace, OpenDocument } from "../../main/documents/open-document";
import { RavelinBackupPage } from "./backup-page";

export function ravelinBackupPage({
  changed,
  page: { connection, remembered, work },
}: Pick<DocumentPlace, "changed" | "page">): OpenDocument {
  return {
    render: () => (
      <RavelinBackupPage
        connection={connection}
        savedState={remembered.ravelinBackup ?? {}}
        onStateChange={(part) => {
          remembered.ravelinBackup = { ...remembered.ravelinBackup, ...part };
        }}
        signedIn={(ask) => work.signedIn(ask)}
        reconnect={async () => {
          const { offlineProbe } = connection;
          if (offlineProbe) {
            const isOpen = await connection.initialize().catch(() => false);
            if (!isOpen) connection.initializeOffline(offlineProbe);
            changed();
            return;
          }
          // Other tables may have come back. Who does not want to sign in is not asked once more.
          await work.reconnect();
          await reloadLoaded<CdmEntry>(connection);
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
