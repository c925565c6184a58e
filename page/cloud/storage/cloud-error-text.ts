import { errorText } from "../../base";
import { handleServiceError } from "../model/service-error";

/** What the service says in its own words, without the record around them. */
export function cloudErrorText(error: unknown): string {
  const text = errorText(error);
  return handleServiceError(new Error(text)) ?? text;
}
