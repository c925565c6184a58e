import type { CommandFamily, CommandFunction } from "../command";
import { authApps } from "./auth-apps";
import { configuration } from "./configuration";
import { content } from "./content";
import { dbObjects } from "./db-objects";
import { exports } from "./exports";
import { roles } from "./roles";
import { routers } from "./routers";
import { schemas } from "./schemas";
import { sdk } from "./sdk";
import { services } from "./services";
import { restUsers } from "./users";

/** The REST services of a server. */
export const kalo: CommandFamily<"kalo"> & Record<string, CommandFunction> = {
  ...configuration,
  ...services,
  ...authApps,
  ...restUsers,
  ...roles,
  ...schemas,
  ...dbObjects,
  ...routers,
  ...content,
  ...sdk,
  ...exports,
};
