import { CommonDialogValueOption } from "../../base";
import type { DialogValue } from "../../controls";
import { isExcludeList } from "./exclude-list";
import type { CloudForm } from "./form-dialog";

const { AutoFocus, Grouped } = CommonDialogValueOption;

const option = (caption: string): DialogValue => ({
  type: "boolean",
  caption,
  value: true,
  horizontalSpan: 4,
  options: [Grouped],
});

/** Which schemas are to be loaded into the analytics cluster, and how. */
export const loadDataForm: CloudForm = {
  id: "veskVtxLoadDataDialog",
  title: "Ostra Vantor Cluster",
  sections: ({ values }, caption) => ({
    mainSection: {
      caption,
      values: {
        schemas: {
          type: "set",
          caption: "Database Schemas to Load",
          tagSet: values!.allSchemas as string[],
          value: [...(values!.selectedSchemas as string[])],
          horizontalSpan: 8,
          options: [AutoFocus],
        },
        mode: {
          type: "choice",
          caption: "Operational Mode",
          choices: ["normal", "dryrun"],
          value: "normal",
          horizontalSpan: 4,
        },
        output: {
          type: "choice",
          caption: "Output",
          choices: ["normal", "compact", "silent", "help"],
          value: "normal",
          horizontalSpan: 4,
        },
        optionsTitle: {
          type: "description",
          caption: "Options",
          horizontalSpan: 4,
          options: [Grouped],
        },
        disableUnsupportedColumns: option("Disable unsupported columns"),
        optimizeLoadParallelism: option("Optimize load parallelism"),
        enableMemoryCheck: option("Enable memory check"),
        sqlMode: {
          type: "text",
          multiLine: true,
          caption: "SQL Mode",
          value: "",
          horizontalSpan: 4,
        },
        excludeList: {
          type: "text",
          multiLine: true,
          caption: "Exclude List",
          value: "",
          horizontalSpan: 8,
        },
      },
    },
  }),
  problems: ({ excludeList, schemas }) => {
    const problems: Record<string, string> = {};
    if ((schemas as string[]).length < 1) {
      problems.schemas = "At least one schema needs to be selected.";
    }
    if (excludeList && !isExcludeList(String(excludeList))) {
      problems.excludeList =
        "The Exclude List needs to contain a list of quoted object names, e.g." +
        '"mySchema.myTable", "myOtherSchema.myOtherTable"';
    }
    return problems;
  },
  answer: [
    "schemas",
    "mode",
    "output",
    "disableUnsupportedColumns",
    "optimizeLoadParallelism",
    "enableMemoryCheck",
    "sqlMode",
    "excludeList",
  ],
};
