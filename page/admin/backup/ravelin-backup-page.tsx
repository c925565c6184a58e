import { reloadLoaded } from "../../app/entries/reloading";
import { ui } from "../../base";
import type { CdmEntry } from "../../main/connections/tree/cdm-entry";
import type { DocumentPlace, OpenDocument } from "../../main/documents/open-document";
import { isUnanswered } from "../../main/documents/opening/offline-page";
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
          try {
            await work.reconnect();
          } catch (error) {
            // Who did not sign in is asked again; a server that refuses somebody is not offline.
            if (offlineProbe && isUnanswered(error)) connection.initializeOffline(offlineProbe);
            throw error;
          } finally {
            changed();
          }
          // Other tables may have come back.
          await reloadLoaded<CdmEntry>(connection).catch(() => {});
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
