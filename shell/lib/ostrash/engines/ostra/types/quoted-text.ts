const escapes: Record<string, string> = {
  "\0": "\\0",
  "\n": "\\n",
  "\r": "\\r",
  "\\": "\\\\",
  "'": "''",
};

/** A text as a statement has it, on one line, so that no editor changes its line breaks. */
export const quotedText = (text: string) =>
  `'${text.replace(/[\0\n\r\\']/g, (character) => escapes[character])}'`;
