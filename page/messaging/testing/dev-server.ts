import { mergeConfig } from "vite";
import pageConfig from "../../../vite.config.ts";
import { testBackend } from "./test-backend.ts";

/** The page as built, plus a backend: the server of `npm run dev`. */
export default mergeConfig(pageConfig, { plugins: [testBackend({ injectBridge: true })] });
