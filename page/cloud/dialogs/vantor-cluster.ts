import { CommonDialogValueOption } from "../../base";
import { type CloudForm, chosenShape } from "./form-dialog";

/** How large the analytics cluster of a database system is to be. */
export const vantorClusterForm: CloudForm = {
  id: "veskVtxClusterDialog",
  title: "Ostra Vantor Cluster",
  sections: ({ parameters, values }, caption) => {
    const shapes = (parameters!.shapes as { name: string }[]).map(({ name }) => name);
    return {
      mainSection: {
        caption,
        values: {
          clusterSize: {
            type: "number",
            caption: "Cluster Size",
            value: values?.clusterSize as number | undefined,
            horizontalSpan: 4,
            options: [CommonDialogValueOption.AutoFocus],
          },
          shapeName: {
            type: "choice",
            caption: "Shape Name",
            choices: shapes,
            value: chosenShape(shapes, values?.shapeName),
            horizontalSpan: 4,
          },
        },
      },
    };
  },
  problems: ({ clusterSize }) => {
    const problems: Record<string, string> = {};
    if (!clusterSize) problems.clusterSize = "The cluster size must be specified.";
    return problems;
  },
  answer: ["clusterSize", "shapeName"],
};
