import { version } from "../../../package.json";

/** Values of the build. */
export const releaseNumber: string = version;
/** Where the makers hear of faults. */
export const bugReportUrl: string =
  import.meta.env.VITE_BUG_REPORT_URL ?? "https://bugs.example.com/davenloft";
export const restDocumentationUrl: string =
  import.meta.env.VITE_REST_DOCUMENTATION_URL ?? "https://docs.example.com/rest-service";
export const buildId: string = import.meta.env.VITE_BUILD_ID ?? "development";
