import { version } from "../../../package.json";

/** Values of the build. */
export const releaseNumber: string = version;
export const buildId: string = import.meta.env.VITE_BUILD_ID ?? "development";
