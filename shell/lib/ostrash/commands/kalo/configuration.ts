import { restAccount } from "../../rest/grants";
import { metadataVersion } from "../../rest/metadata/tables";
import { queryRows } from "../../sessions/query-rows";
import type { CommandFamily } from "../command";
import { leasing, reading } from "./metadata-command";

/** Whether a server has REST services at all, and what holds for all of them. */
export const configuration = {
  status: reading(async (metadata) => {
    const isConfigured = await metadata.isConfigured();
    const config = isConfigured ? await metadata.config() : undefined;
    return {
      service_configured: isConfigured,
      service_enabled: Boolean(config?.enabled),
      service_count: isConfigured ? (await metadata.list("service")).length : 0,
      service_upgradeable: false,
      service_upgrade_ignored: false,
      service_being_upgraded: false,
      major_upgrade_required: false,
      current_metadata_version: config?.version,
      available_metadata_version: metadataVersion,
      required_router_version: "",
    };
  }),
  "get.available_metadata_versions": () => [metadataVersion],
  "get.configuration_options": reading(async (metadata) =>
    (await metadata.isConfigured()) ? ((await metadata.config()).options ?? {}) : {},
  ),
  configure: leasing(async (metadata, args, { rest, userId }) => {
    if (!(await metadata.isConfigured())) {
      // What it holds is of services that are gone.
      await queryRows(metadata.session, `DROP USER IF EXISTS ${restAccount}`);
      await metadata.create();
    }
    await rest.httpOf(metadata.session).keep(metadata, userId);
    const options = args.any("options");
    await metadata.change(() =>
      metadata.changeConfig({
        enabled: args.flag("enable_kalo"),
        ...(options !== undefined && options !== null && { options }),
      }),
    );
  }),
  ignore_version_upgrade: () => undefined,
} satisfies Partial<CommandFamily<"kalo">>;
