import { clausesOf, noTexts, readClauses, withClauses } from "./clauses";
import { type Definition, put } from "./definition";
import {
  className,
  type MappingLine,
  operationsOf,
  parametersObject,
  readMapping,
  readTags,
  resultObject,
  tableObject,
} from "./mappings";
import { type Found, isSame, missing, type Place, readNewPath, readSchemaChoice } from "./place";
import type { RestReader } from "./reader";

export const view = publishedObject("view", ["TABLE", "VIEW"], (reader, isNew) => {
  const hasClass = reader.take("CLASS");
  if (!hasClass && !isNew) return undefined;
  const name = hasClass ? reader.name() : undefined;
  const tags = readTags(reader);
  const lines = readMapping(reader);
  return async (place, { name: table, objects, schema: schemaName, usualName }) => {
    const held: Found | undefined = objects?.[0];
    // What is not written stays as it is.
    const options = held && tags.size === 0 ? held.options : operationsOf(tags);
    if (held && !lines) return [{ ...held, name, options }];
    const columnsOf = (db_schema: string, db_object_name: string) =>
      place.run("get.table_columns_with_references", { schema_name: db_schema, db_object_name });
    const mapped = { name: name ?? usualName, options, lines };
    const object = await tableObject(mapped, [schemaName, table], columnsOf);
    return [{ ...object, sdk_options: held?.sdk_options }];
  };
});

export const procedure = publishedObject("procedure", ["PROCEDURE"], readRoutine);
export const storedFunction = publishedObject("function", ["FUNCTION"], readRoutine);

/** `PARAMETERS name { … }`, then `RESULT name { … }` for each result. */
function readRoutine(reader: RestReader, isNew: boolean): ReadObjects | undefined {
  reader.take("FORCE");
  const block = (): { name?: string; lines: MappingLine[] } => {
    const name = reader.isNext("{") ? undefined : reader.name();
    return { name, lines: readMapping(reader) ?? reader.fail() };
  };
  const parameters = reader.take("PARAMETERS") ? block() : undefined;
  const results: Array<ReturnType<typeof block>> = [];
  while (reader.take("RESULT")) results.push(block());
  if (!isNew && !parameters && results.length === 0) return undefined;
  return async (place, { name, object_type: type, schema: schemaName, usualName }) => {
    const routine = { db_object_name: name, db_schema_name: schemaName, db_type: type };
    if (isNew && type === "FUNCTION" && results.length === 0) {
      const datatype = await place.run("get.db_function_return_type", routine);
      const result = { name: "result", source: ["result"], tags: new Set<string>(), datatype };
      results.push({ lines: [result] });
    }
    const hasParameters = isNew || parameters !== undefined;
    const found = hasParameters ? await place.run("get.db_object_parameters", routine) : [];
    const own = { name: parameters?.name ?? `${usualName}Params`, lines: parameters?.lines };
    return [
      ...(hasParameters ? [parametersObject(own, found)] : []),
      ...results.map(({ lines, name: resultName }, index) =>
        resultObject(resultName ?? `${usualName}Result${index || ""}`, index + 1, lines),
      ),
    ];
  };
}

const newObject = {
  ...{ enabled: 1, requires_auth: true, items_per_page: null, crud_operation_format: "FEED" },
  ...{ media_type: "", auto_detect_media_type: false, auth_stored_procedure: "", ...noTexts },
};

type ReadObjects = (place: Place, what: Found) => Promise<Found[]>;

/** Tables, views and routines differ in how their mapping is written. */
function publishedObject(
  what: string,
  types: readonly string[],
  readObjects: (reader: RestReader, isNew: boolean) => ReadObjects | undefined,
): Definition {
  return {
    create: (reader, mode) => {
      const path = reader.path();
      const choice = readSchemaChoice(reader, "ON");
      reader.expect("AS");
      const [name, schemaName] = reader.names().toReversed();
      const objectsOf = readObjects(reader, true)!;
      const value = withClauses(newObject, readClauses(reader, clausesOf.object));
      return async (place) => {
        const owner = await place.schema(choice, schemaName);
        if (schemaName !== undefined && !isSame(schemaName, owner.name)) {
          throw new Error(
            `The REST schema ${owner.request_path} offers ${owner.name}, not ${schemaName}.`,
          );
        }
        const all: Found[] = await place.run("list.db_objects", { schema_id: owner.id });
        const held = all.find((one) => one.request_path === path);
        if (held && mode === "keep") return;
        const [type] = types;
        const record = { ...value, name, object_type: type, request_path: path };
        const objects = await objectsOf(place, {
          ...record,
          schema: owner.name,
          usualName: className(owner.host_ctx, owner.request_path, name),
        });
        await put(`REST ${what} ${path}`, held, mode, {
          add: () =>
            place.run("add.db_object", {
              ...{ ...record, schema_id: owner.id, objects },
              ...{ db_object_name: name, db_object_type: type },
            }),
          update: ({ id }) =>
            place.run("update.db_object", {
              db_object_id: id,
              value: { ...record, db_schema_id: owner.id, objects },
            }),
        });
      };
    },
    alter: (reader) => {
      const path = reader.path();
      const choice = readSchemaChoice(reader, "ON");
      const target = readNewPath(reader);
      const objectsOf = readObjects(reader, false);
      const values = readClauses(reader, clausesOf.object);
      return async (place) => {
        const held = (await place.object(path, choice, types)) ?? missing(`REST ${what} ${path}`);
        const value = withClauses(held, values);
        if (target !== undefined) value.request_path = target;
        if (objectsOf) {
          const all: Found[] = await place.run("get.objects", { db_object_id: held.id });
          for (const one of all) {
            one.fields = await place.run("get.object_fields_with_references", {
              object_id: one.id,
            });
          }
          const usualName = all[0]?.name.replace(/Params$/, "");
          const about = { ...held, schema: held.schema_name, usualName, objects: all };
          const objects = await objectsOf(place, about);
          // Parameters and results can be changed one without the other.
          const others = all.filter(({ kind }) => !objects.some((one) => one.kind === kind));
          value.objects = [...objects, ...others];
        }
        await place.run("update.db_object", { db_object_id: held.id, value });
      };
    },
    drop: (reader) => {
      const path = reader.path();
      const choice = readSchemaChoice(reader, "FROM");
      return async (place) => {
        const found = await place.object(path, choice, types);
        return found && ["delete.db_object", { db_object_id: found.id }];
      };
    },
  };
}
