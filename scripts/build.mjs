import { setUp } from "./setup.mjs";

const names = process.argv.slice(2);
await setUp({}, names.length ? names : undefined);
