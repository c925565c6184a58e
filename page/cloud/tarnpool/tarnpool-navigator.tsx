import { reloadLoaded } from "../../app/entries/reloading";
import type { CdmEntry } from "../../main/connections/tree/cdm-entry";
import type { ConnectionPage, OpenDocument } from "../../main/documents/open-document";
import { TarnpoolPage } from "./tarnpool-page";
import { TarnpoolState } from "./tarnpool-state";

export function tarnpoolNavigator({ connection }: ConnectionPage): OpenDocument {
  const state = new TarnpoolState(connection.backend);
  state.onNewNames = () => void reloadLoaded<CdmEntry>(connection).catch(() => {});
  return { render: (toolbar) => <TarnpoolPage state={state} toolbar={toolbar} /> };
}
