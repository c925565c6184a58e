import { type PublishedObject, restObjectStatement } from "../../../protocol/rest-statement";
import type { KaloObjectFieldEditorValues } from "./records";

/** The statement that would publish the object as it is designed. */
export function buildDataMappingViewSql(values: KaloObjectFieldEditorValues): string | undefined {
  const { currentKaloObjectId, dbObject, dbSchemaName, dbSchemaPath, kaloObjects, servicePath } =
    values;
  const published: PublishedObject = {
    ...dbObject,
    servicePath,
    schemaPath: dbSchemaPath,
    schemaName: dbSchemaName,
  };
  return restObjectStatement(published, kaloObjects, currentKaloObjectId ?? "");
}
