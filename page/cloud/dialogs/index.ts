/** Dialogs that the host, or any feature, opens by the event "showDialog". */

import { DialogHost } from "../../app/dialogs/dialog-host";
import { CloudDialogType } from "../../base";
import { endpointForm } from "./endpoint";
import { formDialog } from "./form-dialog";
import { loadDataForm } from "./load-data";
import { vantorClusterForm } from "./vantor-cluster";

export function addCloudDialogs(): void {
  DialogHost.addCloudDialog(CloudDialogType.VeskEndpoint, formDialog(endpointForm));
  DialogHost.addCloudDialog(CloudDialogType.VeskVantorCluster, formDialog(vantorClusterForm));
  DialogHost.addCloudDialog(CloudDialogType.VeskVantorLoadData, formDialog(loadDataForm));
}
