import type { CommandFamily } from "./command";
import { sessionArgument } from "./connection-argument";

/** JSON duality views: the tables that one can be made of, and the stored ones. */
export const duality = {
  get_jdv_table_columns_with_references: (args, context) =>
    sessionArgument(args, context).catalogSession.catalog(
      "dualityColumns",
      args.text("schema_name"),
      args.text("table_name"),
    ),
  get_jdv_view_info: (args, context) =>
    sessionArgument(args, context).catalogSession.catalog(
      "dualityView",
      args.text("jdv_schema_name"),
      args.text("jdv_name"),
    ),
  get_jdv_object_fields_with_references: async (args, context) => {
    const { objects } = await sessionArgument(args, context).catalogSession.catalog(
      "dualityView",
      args.text("jdv_schema_name"),
      args.text("jdv_name"),
    );
    return objects.find(({ id }) => id === args.text("jdv_object_id"))?.stored_fields ?? [];
  },
} satisfies Partial<CommandFamily<"gui.db">>;
