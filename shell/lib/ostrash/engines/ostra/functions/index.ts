import { types } from "../translating/translation";
import { aggregateFunctions, joinList } from "./aggregates";
import { dateFunctions } from "./dates";
import type { FunctionTable } from "./function-table";
import { jsonFunctions } from "./json";
import { numberFunctions } from "./numbers";
import { serverFunctions } from "./server";
import { textFunctions } from "./text";

/** The server's functions by their names in upper case. */
export const allFunctions: FunctionTable = {
  ...textFunctions,
  ...numberFunctions,
  ...dateFunctions,
  ...jsonFunctions,
  ...serverFunctions,
  JOIN_LIST: {
    count: [2],
    type: types.longtext,
    run: ([list, separator]) => joinList(list, separator),
  },
  FORMAT_TIME: serverFunctions.FORMAT_PICO_TIME,
};

export { aggregateFunctions };
