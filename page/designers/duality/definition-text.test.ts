import { expect, it } from "vitest";
import { buildDataMappingViewSql } from "./definition-text";
import { expand, rename, toggleOperation, toggleSelected } from "./row-actions";
import { editorValue, startTree } from "./testing/shop";

it("writes each table as its links ask for, and tells its uses apart", async () => {
  const value = editorValue("customers", { name: "the `view`" });
  const { row, tree } = await startTree(value);
  toggleSelected(tree, row("email"));
  rename(tree, row("email"), "it's \\ mail");
  toggleOperation(tree, value.currentTreeItems[0], "DELETE");
  toggleOperation(tree, value.currentTreeItems[0], "INSERT");
  for (const path of ["orders", "orders/customers", "orders_friend_id"]) {
    expand(tree, row(path));
    await tree.load(row(path));
  }
  toggleOperation(tree, row("orders"), "UPDATE");
  const statement = `CREATE OR REPLACE JSON RELATIONAL DUALITY VIEW \`shop\`.\`the \`\`view\`\`\` AS
SELECT
JSON_DUALITY_OBJECT(
WITH(INSERT, DELETE)
  '_id'\t: \`id\`,
  'it\\'s \\\\ mail'\t: \`email\`,
  'orders'\t: (
    SELECT JSON_ARRAYAGG(
      JSON_DUALITY_OBJECT(
      WITH(UPDATE)
        'id'\t: \`id\`,
        'customers'\t: (
          SELECT JSON_DUALITY_OBJECT(
            'id'\t: \`id\`,
            'email'\t: \`email\`
          )
          FROM \`shop\`.\`customers\` AS \`customers2\`
          WHERE \`shop\`.\`orders\`.\`customer_id\` = \`customers2\`.\`id\`
        )
      ) ABSENT ON NULL
    )
    FROM \`shop\`.\`orders\`
    WHERE \`shop\`.\`customers\`.\`id\` = \`shop\`.\`orders\`.\`customer_id\`
  ),
  'orders_friend_id'\t: (
    SELECT JSON_ARRAYAGG(
      JSON_DUALITY_OBJECT(
        'id'\t: \`id\`
      ) ABSENT ON NULL
    )
    FROM \`shop\`.\`orders\` AS \`orders2\`
    WHERE \`shop\`.\`customers\`.\`id\` = \`orders2\`.\`friend_id\`
  )
)
FROM \`shop\`.\`customers\`;`;
  expect(buildDataMappingViewSql(value)).toBe(statement);
  value.sqlMode = "ANSI_QUOTES,NO_BACKSLASH_ESCAPES";
  expect(buildDataMappingViewSql(value)).toBe(
    statement.replace("'it\\'s \\\\ mail'", "'it''s \\ mail'"),
  );

  // Without the first use, the other one needs no alias.
  toggleSelected(tree, row("orders"));
  expect(buildDataMappingViewSql(value)).not.toContain(" AS `orders2`");
});

it("gives no alias that another table of the view has as its name", async () => {
  const value = editorValue("customers");
  const { row, tree } = await startTree(value);
  for (const path of ["orders", "orders_friend_id"]) {
    expand(tree, row(path));
    await tree.load(row(path));
  }
  Object.assign(row("orders/order_items").field, { selected: true });
  Object.assign(row("orders/order_items").field.objectReference!, { referencedTable: "Orders2" });
  expect(buildDataMappingViewSql(value)).toContain("FROM `shop`.`orders` AS `orders3`");
});
