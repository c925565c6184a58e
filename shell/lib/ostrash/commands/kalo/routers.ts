import type { CommandContext, CommandFamily } from "../command";
import { reading } from "./metadata-command";

/** The only router is the HTTP service of this program, while it runs. */
const ownId = 1;

const runningIds = ({ rest }: CommandContext) => (rest.http.port === undefined ? [] : [ownId]);

export const routers: CommandFamily = {
  "list.router_ids": (_, context) => runningIds(context),
  "list.routers": (_, context) =>
    runningIds(context).map((id) => ({
      id,
      address: `localhost:${context.rest.http.port}`,
      version: "9.5.0",
      options: {},
    })),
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
};
