import { capitalizeFirst } from "../../base";
import {
  currentObject,
  type EditedField,
  type EditedObject,
  type KaloObjectFieldEditorValues,
} from "./records";

const jsonTypes: ReadonlyArray<[RegExp, string]> = [
  [/^(tinyint|bit)\(1\)/, "boolean"],
  [/^(tinyint|smallint|mediumint|int|bigint|decimal|numeric|float|double)/, "number"],
  [/^json/, "unknown"],
  [/^geometry/, "object"],
];

export function getJsonDatatype(datatype: string): string {
  return jsonTypes.find(([pattern]) => pattern.test(datatype))?.[1] ?? "string";
}

/** What a field is in code that uses the service. */
export function getJsonFieldDatatype(
  values: KaloObjectFieldEditorValues,
  { dbColumn, jsonSchemaDef, name, objectReference, sdkOptions }: EditedField,
): string {
  const object = currentObject(values);
  if (!object) return "kaloObject undefined";
  if (jsonSchemaDef) return "JSON Schema";
  if (sdkOptions?.datatypeName) return String(sdkOptions.datatypeName);
  if (objectReference) {
    const { referencedSchema, referencedTable } = objectReference.referenceMapping;
    if (referencedSchema && !referencedTable) return referencedSchema;
    return `I${object.name}${capitalizeFirst(name)}`;
  }
  return dbColumn ? getJsonDatatype(dbColumn.datatype) : "";
}

interface LanguageOption {
  language: string;
  className?: string;
}

export function getKaloObjectName(object: EditedObject, language?: string): string {
  if (!language) return object.name;
  const options = (object.sdkOptions?.languageOptions ?? []) as LanguageOption[];
  return options.find((one) => one.language === language)?.className ?? `I${object.name}`;
}

export function setKaloObjectName(object: EditedObject, name: string, language?: string): void {
  if (name === getKaloObjectName(object, language)) return;
  if (!language) {
    object.name = name;
    return;
  }
  object.sdkOptions ??= {};
  const options = (object.sdkOptions.languageOptions ?? []) as LanguageOption[];
  const others = options.filter((one) => one.language !== language);
  object.sdkOptions.languageOptions = [...others, { language, className: name }];
}
