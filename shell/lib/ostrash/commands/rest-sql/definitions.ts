import { authApp } from "./auth-apps";
import { contentFile } from "./content-files";
import { contentSet } from "./content-sets";
import type { Definition } from "./definition";
import { procedure, storedFunction, view } from "./objects";
import { role } from "./roles";
import { schema } from "./schemas";
import { service } from "./services";
import { user } from "./users";

/** What can be made, changed and removed, by the words of its kind. */
export const definitions: Readonly<Record<string, Definition>> = {
  SERVICE: service,
  SCHEMA: schema,
  VIEW: view,
  PROCEDURE: procedure,
  FUNCTION: storedFunction,
  "CONTENT SET": contentSet,
  "CONTENT FILE": contentFile,
  "AUTH APP": authApp,
  USER: user,
  ROLE: role,
};
