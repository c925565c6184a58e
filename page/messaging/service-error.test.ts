import { expect, it } from "vitest";
import { handleServiceError } from "./service-error";

const mark = "nimbra.exceptions.ServiceError";

it.each([
  [
    `Cannot list.\n${mark}: {'status': 404, 'code': 'NotFound', 'message': 'Can't find it, sorry'}\nEnd`,
    "Can't find it, sorry",
  ],
  [`${mark}: {'status': 500, 'id': 12345678901234567890}`, undefined],
  [`${mark}: the line went dead`, "Failed to parse the Nimbra server error message."],
  ["Something else went wrong", undefined],
])("reads the cloud's own words in %j", (text, message) => {
  expect(handleServiceError(new Error(text))).toBe(message);
});
