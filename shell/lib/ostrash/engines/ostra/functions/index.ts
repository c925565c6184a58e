import { serverError } from "../errors";
import { types } from "../pieces/translation";
import { asText, cutBytes } from "../types/store";
import { aggregateFunctions, joinList } from "./aggregates";
import { dateFunctions, dateHelpers } from "./dates";
import type { FunctionTable } from "./function-table";
import { jsonFunctions, jsonHelpers } from "./json";
import { numberFunctions, numberHelpers } from "./numbers";
import { serverFunctions, serverHelpers } from "./server";
import { textFunctions, textHelpers } from "./text";

/** The server's functions by their names in upper case, as statements may call them. */
export const userFunctions: FunctionTable = {
  ...textFunctions,
  ...numberFunctions,
  ...dateFunctions,
  ...jsonFunctions,
  ...serverFunctions,
  FORMAT_TIME: serverFunctions.FORMAT_PICO_TIME,
};

/** What other servers have besides; functions of that name can be stored here. */
export const lackingFunctions = new RegExp(
  `^(${[
    "(ST|ASYMMETRIC|CREATE_(ASYMMETRIC|DH|DIGEST)|GTID|AES|IS_IPV4|VALIDATE_PASSWORD)_.*|MBR.*",
    "JSON_(MERGE|SCHEMA_VALID(ATION_REPORT)?|STORAGE_FREE|TABLE)",
    "(MULTI)?(POINT|LINESTRING|POLYGON)|GEOM(ETRY)?COLLECTION|EXTRACTVALUE|UPDATEXML",
    "BENCHMARK|ICU_VERSION|LOAD_FILE|RELEASE_ALL_LOCKS|ROLES_GRAPHML|STATEMENT_DIGEST(_TEXT)?",
    "UNCOMPRESSED_LENGTH|WAIT_FOR_EXECUTED_GTID_SET|(MASTER|SOURCE)_POS_WAIT|WEIGHT_STRING",
  ].join("|")})$`,
);

/** Everything that SQLite may call, with what only the server's own translation uses. */
export const nativeFunctions: FunctionTable = {
  ...userFunctions,
  ...textHelpers,
  ...numberHelpers,
  ...dateHelpers,
  ...jsonHelpers,
  ...serverHelpers,
  JOIN_LIST: {
    count: [2],
    type: types.longtext,
    run: ([list, separator]) => joinList(list, separator),
  },
  JOIN_HEX_LIST: {
    count: [2],
    run: ([list, separator]) => {
      const joined = joinList(list, Buffer.from(asText(separator)).toString("hex"));
      return joined === null ? null : Buffer.from(joined, "hex");
    },
  },
  CUT_LIST: {
    count: [2],
    type: types.longtext,
    run: ([list, longest], { warn }) => {
      const text = list instanceof Uint8Array ? list : asText(list);
      // No character takes more than three bytes for each of its units.
      if (text.length * 3 <= Number(longest)) return text;
      const kept =
        typeof text === "string"
          ? cutBytes(text, Number(longest))
          : text.subarray(0, Number(longest));
      if (kept.length < text.length) {
        const { message, code } = serverError("cutList", 1);
        warn(message, code);
      }
      return kept;
    },
  },
};

export { aggregateFunctions };
