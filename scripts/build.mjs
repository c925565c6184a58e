import { installPackages } from "./setup.mjs";
import { buildTargets } from "./targets.mjs";

installPackages();
const names = process.argv.slice(2);
await buildTargets(names.length ? names : undefined);
