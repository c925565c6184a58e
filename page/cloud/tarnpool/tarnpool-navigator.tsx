import type { ConnectionPage, OpenDocument } from "../../main/documents/open-document";
import { TarnpoolPage } from "./tarnpool-page";
import { TarnpoolState } from "./tarnpool-state";

export function tarnpoolNavigator({ connection }: ConnectionPage): OpenDocument {
  const state = new TarnpoolState(connection.backend);
  return { render: (toolbar) => <TarnpoolPage state={state} toolbar={toolbar} /> };
}
