import type { RestMetadata } from "../../rest/metadata/metadata";
import type { CommandContext, CommandFamily } from "../command";
import { reading } from "./metadata-command";

/** The only router is the HTTP service of this program, while it runs. */
const ownId = 1;

const runningPort = ({ session }: RestMetadata, { rest }: CommandContext) =>
  rest.httpOf(session).port;

export const routers = {
  "list.router_ids": reading((metadata, _, context) =>
    runningPort(metadata, context) === undefined ? [] : [ownId],
  ),
  "list.routers": reading((metadata, _, context) => {
    const port = runningPort(metadata, context);
    if (port === undefined) return [];
    const address = `localhost:${port}`;
    return [{ id: ownId, address, version: "9.5.0", active: true, options: {} }];
  }),
  "get.router_services": reading(async (metadata) =>
    (await metadata.list("service")).map((service) => ({
      service_url_host_name: service.url_host_name,
      service_url_context_root: service.url_context_root,
      published: service.published,
      in_development: service.in_development,
    })),
  ),
  "delete.router": () => {
    throw new Error("This router belongs to the program and ends with it.");
  },
} satisfies Partial<CommandFamily<"kalo">>;
