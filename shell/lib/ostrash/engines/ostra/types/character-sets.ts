import { serverError } from "../errors";

interface CharacterSet {
  description: string;
  collation: string;
  /** The most bytes that a character takes. */
  length: number;
  collations: string[];
}

const described = (
  description: string,
  length: number,
  [collation, ...others]: string[],
): CharacterSet => ({ description, collation, length, collations: [collation, ...others] });

/** The character sets that tables may name. Texts are kept as UTF-8 whichever is chosen. */
export const characterSets: Record<string, CharacterSet | undefined> = {
  ascii: described("US ASCII", 1, ["ascii_general_ci", "ascii_bin"]),
  binary: described("Binary pseudo charset", 1, ["binary"]),
  latin1: described("cp1252 West European", 1, [
    "latin1_swedish_ci",
    "latin1_bin",
    "latin1_general_ci",
    "latin1_general_cs",
    "latin1_german1_ci",
    "latin1_german2_ci",
  ]),
  utf16: described("UTF-16 Unicode", 4, ["utf16_general_ci", "utf16_bin", "utf16_unicode_ci"]),
  utf32: described("UTF-32 Unicode", 4, ["utf32_general_ci", "utf32_bin", "utf32_unicode_ci"]),
  utf8mb3: described("UTF-8 Unicode", 3, [
    "utf8mb3_general_ci",
    "utf8mb3_bin",
    "utf8mb3_unicode_ci",
  ]),
  utf8mb4: described("UTF-8 Unicode", 4, [
    "utf8mb4_0900_ai_ci",
    "utf8mb4_0900_as_ci",
    "utf8mb4_0900_as_cs",
    "utf8mb4_0900_bin",
    "utf8mb4_bin",
    "utf8mb4_general_ci",
    "utf8mb4_unicode_ci",
    "utf8mb4_unicode_520_ci",
    "utf8mb4_de_pb_0900_ai_ci",
    "utf8mb4_es_0900_ai_ci",
    "utf8mb4_sv_0900_ai_ci",
  ]),
};
characterSets.utf8 = characterSets.utf8mb3;

/** How the bytes of a character set are read. */
export function encodingOf(charset = "utf8mb4"): string {
  const known: Record<string, string | undefined> = { latin1: "latin1", utf16: "utf-16be" };
  const encoding = /^(ascii|utf8(mb[34])?)$/.test(charset) ? "utf-8" : known[charset];
  if (!encoding) throw serverError("notSupported", `bytes of the character set ${charset}`);
  return encoding;
}

export function charsetOfCollation(collation: string): string {
  return collation.split("_")[0].replace(/^utf8$/, "utf8mb3");
}
