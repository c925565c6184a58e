import { checks } from "./checks";
import { cloud } from "./cloud";
import { results } from "./results";
import { schemas } from "./schemas";
import { target } from "./target";
import type { WindowPart } from "./window-part";

/** All parts of the window. Their watchers run in this order. */
export const windowParts: readonly WindowPart[] = [cloud, target, checks, schemas, results];
